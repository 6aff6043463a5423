def main():
    text = "it was the best of times, it was the worst of times, it was the age of wisdom"
    m = {}
    for n in range(8000):
        for c in text:
            if c in m:
                m[c] += 1
            else:
                m[c] = 1
    print(m["e"], m[" "], len(m))

main()
