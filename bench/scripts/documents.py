import json

def main():
    document = []
    for i in range(1, 40001):
        document.append({
            "id": i,
            "name": f"Entry {i}",
            "price": i / 4.0,
            "active": i % 3 == 0,
            "tags": ["red", "blue", i % 7],
            "owner": {"user": f"user{i % 500}"},
        })
    records, total, price = json.loads(json.dumps(document)), 0, 0.0
    for record in records:
        if record["active"]:
            total += record["id"] + len(record["name"])
        total += record["tags"][2] + len(record["owner"]["user"])
        price += record["price"]
    print(f"{len(records)} {total} {price:.17g}")

main()
