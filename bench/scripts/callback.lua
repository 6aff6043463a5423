local function backwards (a, b) return a > b end
local seed, list = 42, {}
for k = 1, 200000 do
  seed = (seed * 1103515245 + 12345) % 2147483648
  list[#list + 1] = seed
end
table.sort (list, backwards)
print (list[1000])
