def main():
    numbers, total = list(range(1, 1001)), 0
    for i in range(1, 30001):
        copy = numbers.copy()
        copy[i % 1000] = i
        total += copy[499] + len(copy)
    print(total)

main()
