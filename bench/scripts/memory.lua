local function fib (m, n)
  if n < 2 then return n end
  if m[n] then return m[n] end
  local r = fib (m, n - 1) + fib (m, n - 2)
  m[n] = r
  return r
end

local sum = 0
for i = 1, 20000 do sum = sum + fib ({}, 75) % 1000 end
print (string.format ("%d", sum))
