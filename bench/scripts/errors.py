def check(i):
    if i % 2 == 0:
        raise ValueError("even")
    return i

def main():
    odd = even = 0
    for i in range(1, 1000001):
        try:
            odd += check(i) % 2
        except ValueError:
            even += 1
    print(odd, even)

main()
