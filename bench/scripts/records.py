def main():
    records = [{"name": f"user{i}", "age": i % 90, "active": i % 3 == 0} for i in range(1, 20001)]
    total = 0
    for k in range(10):
        for m in records:
            if m["active"]:
                total += m["age"] + len(m["name"])
            m["age"] = m["age"] + 1
    print(total)

main()
