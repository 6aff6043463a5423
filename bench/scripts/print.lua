for i = 1, 500000 do print("line " .. i .. " of the report") end
