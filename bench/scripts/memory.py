def fib(m, n):
    if n < 2:
        return n
    if n in m:
        return m[n]
    m[n] = fib(m, n - 1) + fib(m, n - 2)
    return m[n]

def main():
    print(sum(fib({}, 75) % 1000 for _ in range(20000)))

main()
