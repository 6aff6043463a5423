local inside = 0
for y = 0, 299 do
  for x = 0, 299 do
    local cr, ci = x / 150.0 - 1.5, y / 150.0 - 1.0
    local zr, zi, n = 0.0, 0.0, 0
    while n < 200 and zr * zr + zi * zi < 4.0 do
      local t = zr * zr - zi * zi + cr
      zi = 2.0 * zr * zi + ci
      zr = t
      n = n + 1
    end
    if n == 200 then inside = inside + 1 end
  end
end
print (inside)
