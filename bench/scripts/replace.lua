local fill = "The user name is entered here, and the password below it. "
local s = fill:rep (math.floor (50000000 / #fill) + 1):sub (1, 50000000)
print (#(s:gsub ("password", "code")))
print (#(s:gsub (",", " -")))
print (#(s:gsub ("computer", "machine")))
