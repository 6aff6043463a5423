local function grow(depth, value)
  local n = {value = value}
  if depth > 0 then
    n.left = grow(depth - 1, 2 * value)
    n.right = grow(depth - 1, 2 * value + 1)
  end
  return n
end
local function total(n)
  if not n.left then return n.value end
  return n.value + total(n.left) - total(n.right)
end
local sum = 0
for i = 1, 1000 do sum = sum + total(grow(9, i)) end
print(sum)
