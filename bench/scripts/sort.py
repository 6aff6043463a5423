def main():
    seed, total = 42, 0
    for _ in range(5):
        numbers = []
        for _ in range(200000):
            seed = seed * 16807 % 2147483647
            numbers.append(seed)
        numbers.sort()
        total += numbers[999] % 1000
    print(total)

main()
