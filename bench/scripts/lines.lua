local all, errors = os.tmpname(), os.tmpname()
local lines = {}
for i = 1, 200000 do
  lines[#lines + 1] = "2024-03-05 " .. (i % 7 == 0 and "ERROR" or "INFO") .. " server" .. i % 40 .. " request /docs/page" .. i .. ".html done"
end
local file = io.open(all, "wb")
for _, s in ipairs(lines) do file:write(s, "\r\n") end
file:close()
local found = {}
for s in io.lines(all) do
  s = s:gsub("\r$", "")
  if s:lower():find(" error ", 1, true) then found[#found + 1] = s end
end
file = io.open(errors, "wb")
for _, s in ipairs(found) do file:write(s, "\r\n") end
print(#found .. " " .. file:seek("end"))
file:close()
os.remove(all)
os.remove(errors)
