class Item:
    __slots__ = ("value", "next")

    def __init__(self, value):
        self.value, self.next = value, None

class Queue:
    __slots__ = ("first", "last", "count")

    def __init__(self):
        self.first, self.last, self.count = None, None, 0

def put(q, value):
    n = Item(value)
    if q.count == 0:
        q.first = n
    else:
        q.last.next = n
    q.last = n
    q.count += 1

def take(q):
    n = q.first
    q.first = n.next
    q.count -= 1
    return n.value

def main():
    q = Queue()
    for i in range(1, 101):
        put(q, i)
    for i in range(1, 600001):
        put(q, (take(q) * 31 + i) % 1000003)
    total = 0
    while q.count > 0:
        total += take(q)
    print(total)

main()
