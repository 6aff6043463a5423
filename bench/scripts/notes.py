import os, tempfile
def write(path, lines):
    with open(path + "~", "w", encoding="cp1252", newline="\r\n") as file:
        file.writelines(line + "\n" for line in lines)
    os.replace(path + "~", path)
def append(path, line):
    with open(path, "a", encoding="cp1252", newline="\r\n") as file:
        file.write(line + "\n")
def read(path):
    with open(path, encoding="cp1252") as file:
        return file.read().splitlines()
with tempfile.TemporaryDirectory() as directory:
    log = directory + "/all.log"
    lines = ["first", "second", "third"]
    for i in range(1, 1001):
        path = f"{directory}/note{i}.txt"
        write(path, lines)
        append(log, path)
        write(path, lines)
        append(log, "changed")
        lines[2] = f"note {i}"
    count = 0
    for i in range(1, 1001):
        path = f"{directory}/note{i}.txt"
        for r in range(3):
            count += len(read(path))
        os.remove(path)
    for i in range(1, 5001):
        append(log, f"line {i}")
    print(count, len(read(log)))
