def larger(a, b):
    if a > b:
        return a
    return b


def main():
    a, b, c, n = 0, 1.5, "left", 0
    for i in range(1, 3000001):
        a = a * 3 + i
        if a > 1000000:
            a = a % 1000
        b += 0.25
        if larger(a, 500) == 500:
            n += 1
        if c == "right":
            n += 1
    print(a, b, n)


main()
