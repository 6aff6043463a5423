local s, length = "name;street;town;country;phone;mail;note", 0
for i = 1, 300000 do
  local fields = {}
  for field in string.gmatch (s, "[^;]+") do fields[#fields + 1] = field end
  length = length + #fields + #(fields[3] .. "," .. fields[1])
end
print (length)
