for i in range(1, 500001):
    print(f"line {i} of the report")
