def root(x):
    r = x / 2
    while True:
        old = r
        r = (r + x / r) / 2
        if abs(r - old) <= 0.000001:
            return r

f = 0.0
for i in range(1, 300001):
    f += root(i)
print("%.3f" % f)
