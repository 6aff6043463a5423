def main():
    m, total = {}, 0
    for i in range(1, 20001):
        m["key" + str(i)] = i
    for i in range(20):
        for s in m:
            total += m[s]
            m[s] += 1
    for s in list(m):
        if m[s] % 2 == 0:
            del m[s]
    for s in m:
        total += m[s]
    print(total, len(m))

main()
