local text = "it was the best of times, it was the worst of times, it was the age of wisdom"
local m = {}
for n = 1, 8000 do
  for i = 1, #text do
    local c = text:sub (i, i)
    if m[c] then m[c] = m[c] + 1 else m[c] = 1 end
  end
end
local n = 0
for _ in pairs (m) do n = n + 1 end
print (m.e .. " " .. m[" "] .. " " .. n)
