local function check (i)
  if i % 2 == 0 then error ("even") end
  return i
end
local odd, even = 0, 0
for i = 1, 1000000 do
  local ok, value = pcall (check, i)
  if ok then odd = odd + value % 2 else even = even + 1 end
end
print (odd .. " " .. even)
