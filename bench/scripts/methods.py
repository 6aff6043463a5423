def main():
    numbers, total = [], 0
    for _ in range(20):
        for i in range(1, 100001):
            numbers.append(i)
        while len(numbers) > 0:
            total += numbers[len(numbers) - 1]
            numbers.pop(len(numbers) - 1)
    print(total)

main()
