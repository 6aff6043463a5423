def main():
    s, found = "the quick brown fox jumps over the lazy dog", 0
    for _ in range(3000000):
        if s.find("lazy") >= 0:
            found += 1
    print(found)

main()
