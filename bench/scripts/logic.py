def majority(a, b, c):
    return (a and b) or (a and c) or (b and c)

def main():
    count = 0
    for i in range(1, 4000001):
        a = i % 2 == 0
        b = i % 3 == 0 or i % 5 == 0
        c = not a and not b
        same = a == b
        if majority(a, b, same):
            count += 1
        if c and not same:
            count += 3
        if c or same:
            count += 5
    print(count)

main()
