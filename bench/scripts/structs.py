class Point:
    __slots__ = ("x", "y", "weight")

    def __init__(self, x, y, weight):
        self.x, self.y, self.weight = x, y, weight

def main():
    points = [Point(i, 2 * i, 1.5) for i in range(1, 1001)]
    total = 0
    for _ in range(2000):
        for i in range(1000):
            points[i].x += points[i].y
            total += points[i].x % 3
        for p in points:
            p.weight = p.weight * 0.5 + p.y
    print(f"{total} {points[6].weight:.17g}")

main()
