a = [[0] * 200 for _ in range(200)]

def main():
    total = 0
    for run in range(200):
        for i in range(200):
            a[i][0] = 1
            a[0][i] = 1
        for i in range(1, 200):
            for j in range(1, 200):
                a[i][j] = (a[i - 1][j] + a[i][j - 1]) % 1000003
        for i in range(200):
            total += a[i][i]
    print(total)

main()
