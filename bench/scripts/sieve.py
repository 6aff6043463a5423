def sieve():
    marked = [False] * 2000001
    found = 0
    for i in range(2, 2000001):
        if not marked[i]:
            found += 1
            for j in range(i * i, 2000001, i):
                marked[j] = True
    return found

print(sum(sieve() for _ in range(3)))
