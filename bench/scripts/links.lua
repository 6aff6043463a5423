local function grow (depth, value)
  local n = { value = value }
  if depth > 0 then
    n.left = grow (depth - 1, 2 * value)
    n.left.parent = n
    n.right = grow (depth - 1, 2 * value + 1)
    n.right.parent = n
  end
  return n
end

local sum = 0
for i = 1, 10 do
  local root = grow (15, 1)
  for k = 1, 10000 do
    local n = root
    while n.left do
      if (k + n.value) % 3 == 0 then n = n.left else n = n.right end
    end
    while n.parent do
      sum = sum + n.value
      n = n.parent
    end
  end
end
print (sum)
