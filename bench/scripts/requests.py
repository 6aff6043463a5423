def main():
    lines = [
        f"server{i % 10};GET;/docs/page{i}.html;{'missing' if i % 5 == 0 else 'done'};{i * 37}" for i in range(1, 1001)
    ]
    length = total = 0
    for _ in range(300):
        for s in lines:
            if s.find("missing") < 0:
                s = s.replace("/docs/", "/help/")
                fields = s.split(";")
                length += len(fields[2])
                total += int(fields[4])
    print(length, total)

main()
