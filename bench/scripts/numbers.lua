local whole, broken = 0, 0.0
for i = 1, 1000000 do
  whole = whole + tonumber (tostring (i * 37))
  broken = broken + tonumber (tostring (i / 8.0))
end
print (whole)
print (string.format ("%.3f", broken))
