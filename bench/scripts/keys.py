def main():
    m, mf, n, total = {}, {}, 1, 0
    for i in range(300000):
        n = (n * 16807) % 2147483647
        k = (n % 5000) * 1000003
        if k in m:
            m[k] += 1
        else:
            m[k] = 1
        f = (n % 1000) / 8
        if f in mf:
            mf[f] += 1
        else:
            mf[f] = 1
    for i, v in m.items():
        if v > 60:
            total += v
    for f, v in mf.items():
        if f > 60:
            total += v
    print(len(m), len(mf), total)

main()
