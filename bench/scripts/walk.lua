local m, sum = {}, 0
for i = 1, 20000 do m["key" .. i] = i end
for i = 1, 20 do
  for s, v in pairs (m) do
    sum = sum + v
    m[s] = v + 1
  end
end
for s, v in pairs (m) do if v % 2 == 0 then m[s] = nil end end
local n = 0
for s, v in pairs (m) do sum, n = sum + v, n + 1 end
print (sum .. " " .. n)
