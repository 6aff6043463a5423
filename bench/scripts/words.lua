local words = { "the", "quick", "brown", "fox", "jumps", "over", "lazy", "dog", "and", "runs", "away" }
local counts = {}
for i = 1, 200000 do
  for _, word in ipairs (words) do
    if counts[word] then counts[word] = counts[word] + 1 else counts[word] = 1 end
  end
end
local n = 0
for _ in pairs (counts) do n = n + 1 end
print (counts.fox .. " " .. n)
