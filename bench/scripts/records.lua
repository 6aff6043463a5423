local records, sum = {}, 0
for i = 1, 20000 do records[i] = { name = "user" .. i, age = i % 90, active = i % 3 == 0 } end
for k = 1, 10 do
  for _, m in ipairs (records) do
    if m.active then sum = sum + m.age + #m.name end
    m.age = m.age + 1
  end
end
print (sum)
