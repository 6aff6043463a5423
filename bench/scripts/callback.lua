local function backwards (a, b) return a > b end
local seed, list = 42, {}
for k = 1, 200000 do
  seed = seed * 16807 % 2147483647
  list[#list + 1] = seed
end
table.sort (list, backwards)
print (list[1000])
