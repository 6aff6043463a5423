def main():
    whole, broken = 0, 0.0
    for i in range(1, 1000001):
        whole += int(str(i * 37))
        broken += float(str(i / 8.0))
    print(whole)
    print("%.3f" % broken)

main()
