def main():
    table = []
    for i in range(256):
        c = i
        for k in range(8):
            c = (c >> 1) ^ 0xEDB88320 if c & 1 else c >> 1
        table.append(c)
    s = b"The quick brown fox jumps over the lazy dog" * 1000
    for run in range(60):
        c = 0xFFFFFFFF
        for byte in s:
            c = (c >> 8) ^ table[(c ^ byte) & 255]
    print("%08X" % (c ^ 0xFFFFFFFF))

main()
