local seed, sum = 42, 0
for i = 1, 5 do
  local list = {}
  for k = 1, 200000 do
    seed = seed * 16807 % 2147483647
    list[#list + 1] = seed
  end
  table.sort (list)
  sum = sum + list[1000] % 1000
end
print (sum)
