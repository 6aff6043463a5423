def main():
    length = 0
    for i in range(1, 500001):
        s = "{}: {} of {} files".format("Copying", i, 500000)
        s += f" ({i / 5000.0:.1f} %), error {i:08X}"
        length += len(s)
    print(length, s)

main()
