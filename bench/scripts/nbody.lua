local bodies = {}
for i = 1, 5 do
  bodies[i] = { x = 1.5 * i, y = 0.5 + i, z = 0.25 - 0.5 * i, vx = 0.0, vy = 0.1, vz = 0.0, mass = 1.0 / i }
end
local sqrt = math.sqrt
for t = 1, 40000 do
  for i = 1, 5 do
    local a = bodies[i]
    for j = i + 1, 5 do
      local b = bodies[j]
      local dx, dy, dz = a.x - b.x, a.y - b.y, a.z - b.z
      local d2 = dx * dx + dy * dy + dz * dz
      local mag = 0.001 / (d2 * sqrt (d2))
      a.vx = a.vx - dx * b.mass * mag
      a.vy = a.vy - dy * b.mass * mag
      a.vz = a.vz - dz * b.mass * mag
      b.vx = b.vx + dx * a.mass * mag
      b.vy = b.vy + dy * a.mass * mag
      b.vz = b.vz + dz * a.mass * mag
    end
  end
  for _, a in ipairs (bodies) do
    a.x = a.x + 0.001 * a.vx
    a.y = a.y + 0.001 * a.vy
    a.z = a.z + 0.001 * a.vz
  end
end
local e = 0.0
for _, a in ipairs (bodies) do
  e = e + a.mass * (a.vx * a.vx + a.vy * a.vy + a.vz * a.vz)
end
print (math.floor (e * 1000000))
