def main():
    s, length = "name;street;town;country;phone;mail;note", 0
    for _ in range(300000):
        fields = s.split(";")
        length += len(fields) + len(fields[2] + "," + fields[0])
    print(length)

main()
