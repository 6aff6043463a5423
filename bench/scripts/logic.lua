local function majority(a, b, c)
  return (a and b) or (a and c) or (b and c)
end

local count = 0
for i = 1, 4000000 do
  local a = i % 2 == 0
  local b = i % 3 == 0 or i % 5 == 0
  local c = not a and not b
  local same = a == b
  if majority(a, b, same) then count = count + 1 end
  if c and not same then count = count + 3 end
  if c or same then count = count + 5 end
end
print(count)
