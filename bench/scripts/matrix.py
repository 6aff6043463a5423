def fill(size, scale):
    return [[(i - k) * (i + k) * scale for k in range(1, size + 1)] for i in range(1, size + 1)]

def main():
    a, b, c = fill(120, 0.5), fill(120, 0.25), fill(120, 0)
    for i in range(120):
        for k in range(120):
            for j in range(120):
                c[i][k] += a[i][j] * b[j][k]
    print(f"{c[59][59]:.17g}")

main()
