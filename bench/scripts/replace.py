def main():
    fill = "The user name is entered here, and the password below it. "
    s = (fill * (50000000 // len(fill) + 1))[:50000000]
    print(len(s.replace("password", "code")))
    print(len(s.replace(",", " -")))
    print(len(s.replace("computer", "machine")))

main()
