def main():
    names, levels, time = ["INFO", "INFO", "INFO", "WARNING", "ERROR"], {"INFO": 0, "WARNING": 0, "ERROR": 0}, 0
    log = [
        f"2024-03-05 08:05:{i % 60:02d} {names[i % 5]} server{i % 10}: request /docs/{i}.html took {i % 250} ms"
        for i in range(1, 1001)
    ]
    for _ in range(300):
        for line in log:
            fields = line.split(" ")
            levels[fields[2]] += 1
            at = line.find(" took ")
            if at >= 0 and fields[5].startswith("/docs/"):
                time += int(line[at + 6 : -3])
    print(levels["INFO"], levels["WARNING"], levels["ERROR"], time)

main()
