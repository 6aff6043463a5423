local names, sorted, seed, length = {}, nil, 42, 0
for i = 1, 100000 do
  seed = seed * 16807 % 2147483647
  names[i] = "user" .. seed % 1000000 .. " of group " .. i % 100
end
for i = 1, 10 do
  sorted = {}
  for k, name in ipairs (names) do sorted[k] = name end
  table.sort (sorted)
  length = length + #sorted[i * 1000]
  names[i] = sorted[i]
end
print (length .. " " .. sorted[1] .. ", " .. sorted[100000])
