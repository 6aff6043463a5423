local function copyPoint (p) return { x = p.x, y = p.y, name = p.name } end
local function copy (l) return { from = copyPoint (l.from), to = copyPoint (l.to) } end
local u = { from = { x = 0, y = 0, name = "from" }, to = { x = 0, y = 0, name = "to" } }
local sum = 0
for i = 1, 300000 do
  local v = copy (u)
  v.from.x = v.from.x + i
  v.to.y = v.to.y + v.from.x
  sum = sum + v.to.y
  u = v
  if i % 100 == 0 then u.from.x = 0 u.to.y = 0 end
end
print (sum)
