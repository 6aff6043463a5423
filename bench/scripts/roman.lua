local letters = {"M", "CM", "D", "CD", "C", "XC", "L", "XL", "X", "IX", "V", "IV", "I"}
local numbers = {1000, 900, 500, 400, 100, 90, 50, 40, 10, 9, 5, 4, 1}

local function toRoman(n)
  local s = ""
  for i = 1, 13 do
    while n >= numbers[i] do
      s = s .. letters[i]
      n = n - numbers[i]
    end
  end
  return s
end

local valueOf = {I = 1, V = 5, X = 10, L = 50, C = 100, D = 500, M = 1000}

local function fromRoman(s)
  local sum, last = 0, 0
  for i = #s, 1, -1 do
    local v = valueOf[s:sub(i, i)]
    if v < last then sum = sum - v else sum = sum + v end
    last = v
  end
  return sum
end

local sum = 0
for run = 1, 50 do
  for n = 1, 3999 do sum = sum + fromRoman(toRoman(n)) end
end
print(sum)
