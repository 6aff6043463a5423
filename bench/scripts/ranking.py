def main():
    names, seed, length = [], 42, 0
    for i in range(1, 100001):
        seed = seed * 16807 % 2147483647
        names.append(f"user{seed % 1000000} of group {i % 100}")
    for i in range(1, 11):
        ranked = sorted(names)
        length += len(ranked[i * 1000 - 1])
        names[i - 1] = ranked[i - 1]
    print(f"{length} {ranked[0]}, {ranked[99999]}")

main()
