local s, found = "the quick brown fox jumps over the lazy dog", 0
for i = 1, 3000000 do
  if string.find (s, "lazy", 1, true) then found = found + 1 end
end
print (found)
