local fill = "some words,others,and,more of them,"
local s = fill:rep (50000000 // #fill + 1):sub (1, 50000000)
local ls = {}
for part in (s .. ","):gmatch ("([^,]*),") do
  ls[#ls + 1] = part
end
print (#ls)
s = table.concat (ls, ";")
print (#s)
