def main():
    inside = 0
    for y in range(300):
        for x in range(300):
            cr, ci = x / 150.0 - 1.5, y / 150.0 - 1.0
            zr, zi, n = 0.0, 0.0, 0
            while n < 200 and zr * zr + zi * zi < 4.0:
                t = zr * zr - zi * zi + cr
                zi = 2.0 * zr * zi + ci
                zr = t
                n += 1
            if n == 200:
                inside += 1
    print(inside)

main()
