local function put (q, value)
  local n = { value = value }
  if q.count == 0 then q.first = n else q.last.next = n end
  q.last = n
  q.count = q.count + 1
end
local function take (q)
  local n = q.first
  q.first = n.next
  q.count = q.count - 1
  return n.value
end
local q = { count = 0 }
for i = 1, 100 do put (q, i) end
for i = 1, 600000 do put (q, (take (q) * 31 + i) % 1000003) end
local sum = 0
while q.count > 0 do sum = sum + take (q) end
print (sum)
