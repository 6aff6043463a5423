class Point:
    __slots__ = ("x", "y", "name")

    def __init__(self, x, y, name):
        self.x, self.y, self.name = x, y, name

    def copy(self):
        return Point(self.x, self.y, self.name)

class Line:
    __slots__ = ("start", "end")

    def __init__(self, start, end):
        self.start, self.end = start, end

    def copy(self):
        return Line(self.start.copy(), self.end.copy())

def main():
    u, total = Line(Point(0, 0, "from"), Point(0, 0, "to")), 0
    for i in range(1, 300001):
        v = u.copy()
        v.start.x += i
        v.end.y += v.start.x
        total += v.end.y
        u = v
        if i % 100 == 0:
            u.start.x = u.end.y = 0
    print(total)

main()
