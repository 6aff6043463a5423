class Node:
    __slots__ = ("key", "left", "right")

    def __init__(self, key):
        self.key, self.left, self.right = key, None, None

def insert(root, key):
    new = Node(key)
    if root is None:
        return new
    n = root
    while True:
        if key < n.key:
            if n.left is None:
                n.left = new
                return root
            n = n.left
        else:
            if n.right is None:
                n.right = new
                return root
            n = n.right

def remove(root, key):
    if root is None:
        return root
    if key < root.key:
        root.left = remove(root.left, key)
    elif key > root.key:
        root.right = remove(root.right, key)
    elif root.left is None:
        return root.right
    elif root.right is None:
        return root.left
    else:
        n = root.right
        while n.left is not None:
            n = n.left
        root.key = n.key
        root.right = remove(root.right, n.key)
    return root

def total(n, depth):
    if n is None:
        return 0
    return n.key * depth + total(n.left, depth + 1) + total(n.right, depth + 1)

def main():
    root, key = None, 1
    for _ in range(40000):
        key = key * 16807 % 2147483647
        root = insert(root, key)
    print(total(root, 1))
    key = 1
    for i in range(1, 40001):
        key = key * 16807 % 2147483647
        if i % 2 == 0:
            root = remove(root, key)
    print(total(root, 1))

main()
