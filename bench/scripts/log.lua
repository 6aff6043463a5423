local log, names, levels, time = {}, { "INFO", "INFO", "INFO", "WARNING", "ERROR" }, { INFO = 0, WARNING = 0, ERROR = 0 }, 0
for i = 1, 1000 do
  log[i] = string.format ("2024-03-05 08:05:%02d %s server%d: request /docs/%d.html took %d ms", i % 60,
                          names[i % 5 + 1], i % 10, i, i % 250)
end
for i = 1, 300 do
  for _, line in ipairs (log) do
    local level, path, took = line:match ("^%S+ %S+ (%S+) %S+ %S+ (%S+) took (%d+) ms$")
    levels[level] = levels[level] + 1
    if took and path:sub (1, 6) == "/docs/" then time = time + tonumber (took) end
  end
end
print (levels.INFO .. " " .. levels.WARNING .. " " .. levels.ERROR .. " " .. time)
