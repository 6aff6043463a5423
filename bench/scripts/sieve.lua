local function sieve ()
  local marked, found = {}, 0
  for i = 1, 2000000 do marked[i] = false end
  for i = 2, 2000000 do
    if not marked[i] then
      found = found + 1
      for j = i * i, 2000000, i do marked[j] = true end
    end
  end
  return found
end
local found = 0
for i = 1, 3 do found = found + sieve () end
print (found)
