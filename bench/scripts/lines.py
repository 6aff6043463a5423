import os, tempfile
with tempfile.TemporaryDirectory() as directory:
    lines = []
    for i in range(1, 200001):
        lines.append(f"2024-03-05 {'ERROR' if i % 7 == 0 else 'INFO'} server{i % 40} request /docs/page{i}.html done")
    with open(directory + "/all.log", "w", newline="\r\n") as file:
        file.writelines(s + "\n" for s in lines)
    errors = []
    with open(directory + "/all.log") as file:
        for s in file:
            s = s.rstrip("\n")
            if " error " in s.lower():
                errors.append(s)
    with open(directory + "/errors.log", "w", newline="\r\n") as file:
        file.writelines(s + "\n" for s in errors)
    print(len(errors), os.path.getsize(directory + "/errors.log"))
