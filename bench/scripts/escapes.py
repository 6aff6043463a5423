import json

def main():
    text = "".join(
        f'Größe "A{i}" in C:\\Daten\\Übersicht\nStraße und Maße, äöü und normaler Text dahinter. ' for i in range(1, 41))
    texts = [text + str(i) for i in range(1, 3001)]
    length = 0
    for found in (json.loads(json.dumps(texts)), json.loads(json.dumps(texts, ensure_ascii=False).encode("utf-8"))):
        for each in found:
            length += len(each)
    print(length)

main()
