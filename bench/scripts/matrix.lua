local function fill (size, scale)
  local rows = {}
  for i = 1, size do
    local row = {}
    for k = 1, size do row[k] = (i - k) * (i + k) * scale end
    rows[i] = row
  end
  return rows
end

local a, b, c = fill (120, 0.5), fill (120, 0.25), fill (120, 0)
for i = 1, 120 do
  for k = 1, 120 do
    for j = 1, 120 do
      c[i][k] = c[i][k] + a[i][j] * b[j][k]
    end
  end
end
print (string.format ("%.17g", c[60][60]))
