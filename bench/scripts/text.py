def main():
    pieces, others = [], []
    for i in range(1, 3000001):
        pieces.append(f"item {i}, ")
        others.append("x")
    s, t = "".join(pieces), "".join(others)
    print(sum(s == t for _ in range(3)))

main()
