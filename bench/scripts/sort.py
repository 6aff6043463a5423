def main():
    seed, total = 42, 0
    for _ in range(5):
        numbers = []
        for _ in range(200000):
            seed = (seed * 1103515245 + 12345) % 2147483648
            numbers.append(seed)
        numbers.sort()
        total += numbers[999] % 1000
    print(total)

main()
