class Node:
    __slots__ = ("value", "left", "right", "parent")

    def __init__(self, value):
        self.value, self.left, self.right, self.parent = value, None, None, None

def grow(depth, value):
    n = Node(value)
    if depth > 0:
        n.left = grow(depth - 1, 2 * value)
        n.left.parent = n
        n.right = grow(depth - 1, 2 * value + 1)
        n.right.parent = n
    return n

def main():
    total = 0
    for _ in range(10):
        root = grow(15, 1)
        for k in range(1, 10001):
            n = root
            while n.left:
                n = n.left if (k + n.value) % 3 == 0 else n.right
            while n.parent:
                total += n.value
                n = n.parent
    print(total)

main()
