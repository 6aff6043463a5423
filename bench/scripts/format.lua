local s, length = nil, 0
for i = 1, 500000 do
  s = string.format ("%s: %d of %d files", "Copying", i, 500000)
  s = s .. string.format (" (%.1f %%), error %08X", i / 5000.0, i)
  length = length + #s
end
print (length .. " " .. s)
