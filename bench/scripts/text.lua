local pieces, others = {}, {}
for i = 1, 3000000 do
  pieces[#pieces + 1] = "item " .. i .. ", "
  others[#others + 1] = "x"
end
local s, t, same = table.concat (pieces), table.concat (others), 0
for i = 1, 3 do
  if s == t then same = same + 1 end
end
print (same)
