local list, sum = {}, 0
for k = 1, 20 do
  for i = 1, 100000 do
    table.insert (list, i)
  end
  while #list > 0 do
    sum = sum + list[#list]
    table.remove (list, #list)
  end
end
print (sum)
