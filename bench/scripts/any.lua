local function larger(a, b)
  if a > b then return a end
  return b
end

local a, b, c, n = 0, 1.5, "left", 0
for i = 1, 3000000 do
  a = a * 3 + i
  if a > 1000000 then a = a % 1000 end
  b = b + 0.25
  if larger(a, 500) == 500 then n = n + 1 end
  if c == "right" then n = n + 1 end
end
print(a .. " " .. b .. " " .. n)
