from functools import cmp_to_key

def backwards(a, b):
    return 1 if a < b else -1 if a > b else 0

def main():
    seed, numbers = 42, []
    for _ in range(200000):
        seed = seed * 16807 % 2147483647
        numbers.append(seed)
    numbers.sort(key=cmp_to_key(backwards))
    print(numbers[999])

main()
