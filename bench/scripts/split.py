def main():
    fill = "some words,others,and,more of them,"
    s = (fill * (50000000 // len(fill) + 1))[:50000000]
    ls = s.split(",")
    print(len(ls))
    s = ";".join(ls)
    print(len(s))

main()
