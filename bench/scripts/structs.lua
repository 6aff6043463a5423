local points, sum = {}, 0
for i = 1, 1000 do
  points[#points + 1] = { x = i, y = 2 * i, weight = 1.5 }
end
for k = 1, 2000 do
  for i = 1, 1000 do
    points[i].x = points[i].x + points[i].y
    sum = sum + points[i].x % 3
  end
  for _, p in ipairs (points) do
    p.weight = p.weight * 0.5 + p.y
  end
end
print (string.format ("%d %.17g", sum, points[7].weight))
