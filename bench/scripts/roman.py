letters = ["M", "CM", "D", "CD", "C", "XC", "L", "XL", "X", "IX", "V", "IV", "I"]
numbers = [1000, 900, 500, 400, 100, 90, 50, 40, 10, 9, 5, 4, 1]

def to_roman(n):
    s = ""
    for i in range(13):
        while n >= numbers[i]:
            s += letters[i]
            n -= numbers[i]
    return s

value_of = {"I": 1, "V": 5, "X": 10, "L": 50, "C": 100, "D": 500, "M": 1000}

def from_roman(s):
    total = last = 0
    for c in reversed(s):
        v = value_of[c]
        if v < last:
            total -= v
        else:
            total += v
        last = v
    return total

total = 0
for run in range(50):
    for n in range(1, 4000):
        total += from_roman(to_roman(n))
print(total)
