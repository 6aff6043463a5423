local a = {}
for i = 1, 200 do a[i] = {} end
local sum = 0
for run = 1, 200 do
  for i = 1, 200 do
    a[i][1] = 1
    a[1][i] = 1
  end
  for i = 2, 200 do
    for j = 2, 200 do
      a[i][j] = (a[i - 1][j] + a[i][j - 1]) % 1000003
    end
  end
  for i = 1, 200 do sum = sum + a[i][i] end
end
print(sum)
