local bit = require 'bit'
local band, bxor, rshift = bit.band, bit.bxor, bit.rshift
local crcTable = {}
for i = 0, 255 do
  local c = i
  for k = 1, 8 do
    if band(c, 1) == 1 then c = bxor(rshift(c, 1), 0xEDB88320) else c = rshift(c, 1) end
  end
  crcTable[i] = c
end
local s = string.rep("The quick brown fox jumps over the lazy dog", 1000)
local c
for run = 1, 60 do
  c = 0xFFFFFFFF
  for i = 1, #s do
    c = bxor(rshift(c, 8), crcTable[band(bxor(c, s:byte(i)), 255)])
  end
end
print(bit.tohex(bxor(c, 0xFFFFFFFF)):upper())
