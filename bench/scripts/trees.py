class Node:
    __slots__ = "value", "left", "right"


def grow(depth, value):
    n = Node()
    n.value = value
    n.left = grow(depth - 1, 2 * value) if depth > 0 else None
    n.right = grow(depth - 1, 2 * value + 1) if depth > 0 else None
    return n


def total(n):
    if n.left is None:
        return n.value
    return n.value + total(n.left) - total(n.right)


print(sum(total(grow(9, i)) for i in range(1, 1001)))
