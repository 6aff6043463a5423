local function root(x)
  local r, old = x / 2, nil
  repeat
    old = r
    r = (r + x / r) / 2
  until math.abs(r - old) <= 0.000001
  return r
end

local f = 0
for i = 1, 300000 do f = f + root(i) end
print(string.format("%.3f", f))
