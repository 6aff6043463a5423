def main():
    total = 0
    for i in range(1, 3001):
        for j in range(1, 5001):
            total += (i * j) % 7
    print(total)

main()
