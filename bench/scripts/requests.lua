local lines = {}
for i = 1, 1000 do
  lines[i] = "server" .. i % 10 .. ";GET;/docs/page" .. i .. ".html;" .. (i % 5 == 0 and "missing" or "done") .. ";" .. i * 37
end
local length, total = 0, 0
for _ = 1, 300 do
  for _, s in ipairs(lines) do
    if not s:find("missing", 1, true) then
      s = s:gsub("/docs/", "/help/")
      local fields = {}
      for field in s:gmatch("[^;]+") do fields[#fields + 1] = field end
      length = length + #fields[3]
      total = total + tonumber(fields[5])
    end
  end
end
print(length .. " " .. total)
