import math

class Body:
    __slots__ = ("x", "y", "z", "vx", "vy", "vz", "mass")

def main():
    bodies = []
    for i in range(1, 6):
        n = Body()
        n.x, n.y, n.z = 1.5 * i, 0.5 + i, 0.25 - 0.5 * i
        n.vx, n.vy, n.vz, n.mass = 0.0, 0.1, 0.0, 1.0 / i
        bodies.append(n)
    for _ in range(40000):
        for i in range(5):
            a = bodies[i]
            for j in range(i + 1, 5):
                b = bodies[j]
                dx, dy, dz = a.x - b.x, a.y - b.y, a.z - b.z
                d2 = dx * dx + dy * dy + dz * dz
                mag = 0.001 / (d2 * math.sqrt(d2))
                a.vx -= dx * b.mass * mag
                a.vy -= dy * b.mass * mag
                a.vz -= dz * b.mass * mag
                b.vx += dx * a.mass * mag
                b.vy += dy * a.mass * mag
                b.vz += dz * a.mass * mag
        for a in bodies:
            a.x += 0.001 * a.vx
            a.y += 0.001 * a.vy
            a.z += 0.001 * a.vz
    print(math.floor(sum(a.mass * (a.vx * a.vx + a.vy * a.vy + a.vz * a.vz) for a in bodies) * 1000000))

main()
