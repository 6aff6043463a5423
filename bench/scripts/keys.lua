local m, mf, n, sum = {}, {}, 1, 0
for i = 1, 300000 do
  n = (n * 16807) % 2147483647
  local k = (n % 5000) * 1000003
  if m[k] then m[k] = m[k] + 1 else m[k] = 1 end
  local f = (n % 1000) / 8
  if mf[f] then mf[f] = mf[f] + 1 else mf[f] = 1 end
end
local a, b = 0, 0
for i, v in pairs (m) do a = a + 1 if v > 60 then sum = sum + v end end
for f, v in pairs (mf) do b = b + 1 if f > 60 then sum = sum + v end end
print (a .. " " .. b .. " " .. sum)
