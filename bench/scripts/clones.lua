local unpack, list, sum = unpack or table.unpack, {}, 0
for i = 1, 1000 do list[i] = i end
for i = 1, 30000 do
  local copy = { unpack (list) }
  copy[i % 1000 + 1] = i
  sum = sum + copy[500] + #copy
end
print (sum)
