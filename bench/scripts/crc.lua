local crcTable = {}
for i = 0, 255 do
  local c = i
  for k = 1, 8 do
    if c & 1 == 1 then c = (c >> 1) ~ 0xEDB88320 else c = c >> 1 end
  end
  crcTable[i] = c
end
local s = string.rep("The quick brown fox jumps over the lazy dog", 1000)
local c
for run = 1, 60 do
  c = 0xFFFFFFFF
  for i = 1, #s do
    c = (c >> 8) ~ crcTable[(c ~ s:byte(i)) & 255]
  end
end
print(string.format("%08X", c ~ 0xFFFFFFFF))
