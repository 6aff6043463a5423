import os, shutil, tempfile
with tempfile.TemporaryDirectory() as directory:
    for i in range(1000):
        if i % 20 == 0:
            os.makedirs(f"{directory}/from/part{i // 20}")
        with open(f"{directory}/from/part{i // 20}/file{i}.txt", "a", newline="\r\n") as file:
            file.write(f"line {i}\n")
    os.mkdir(directory + "/to")
    files = [os.path.join(place, name) for place, _, names in os.walk(directory + "/from") for name in names]
    for i, path in enumerate(files):
        shutil.copy2(path, f"{directory}/to/copy{i + 1}.txt")
    missing = size = 0
    for i in range(5):
        for path in files:
            if not os.path.isfile(path + ".bak"):
                missing += 1
            size += os.path.getsize(path)
    print(len(files), missing, size)
