local function insert (root, key)
  local new = { key = key }
  if not root then return new end
  local n = root
  while true do
    if key < n.key then
      if not n.left then
        n.left = new
        return root
      end
      n = n.left
    else
      if not n.right then
        n.right = new
        return root
      end
      n = n.right
    end
  end
end

local function remove (root, key)
  if not root then return root end
  if key < root.key then
    root.left = remove (root.left, key)
  elseif key > root.key then
    root.right = remove (root.right, key)
  elseif not root.left then
    return root.right
  elseif not root.right then
    return root.left
  else
    local n = root.right
    while n.left do n = n.left end
    root.key = n.key
    root.right = remove (root.right, n.key)
  end
  return root
end

local function total (n, depth)
  if not n then return 0 end
  return n.key * depth + total (n.left, depth + 1) + total (n.right, depth + 1)
end

local root
local key = 1
for i = 1, 40000 do
  key = key * 16807 % 2147483647
  root = insert (root, key)
end
print (string.format ("%.0f", total (root, 1)))
key = 1
for i = 1, 40000 do
  key = key * 16807 % 2147483647
  if i % 2 == 0 then root = remove (root, key) end
end
print (string.format ("%.0f", total (root, 1)))
