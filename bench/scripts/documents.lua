-- Lua has no JSON of its own: its users take a small module like this one.
local escapes = { ['"'] = '\\"', ['\\'] = '\\\\', ['\n'] = '\\n', ['\r'] = '\\r', ['\t'] = '\\t' }
local function escape (c) return escapes[c] or string.format ("\\u%04x", c:byte ()) end

local function encode (value, out)
  local kind = type (value)
  if kind == "string" then
    out[#out + 1] = '"' .. value:gsub ('[%c"\\]', escape) .. '"'
  elseif kind ~= "table" then
    out[#out + 1] = tostring (value)
  elseif value[1] ~= nil then
    out[#out + 1] = "["
    for i, element in ipairs (value) do
      if i > 1 then out[#out + 1] = "," end
      encode (element, out)
    end
    out[#out + 1] = "]"
  else
    local separator = "{"
    for name, member in pairs (value) do
      out[#out + 1] = separator
      encode (name, out)
      out[#out + 1] = ":"
      encode (member, out)
      separator = ","
    end
    out[#out + 1] = "}"
  end
end

local unescapes = { b = "\b", f = "\f", n = "\n", r = "\r", t = "\t" }
local constants = { ["true"] = true, ["false"] = false }

local function decodeString (text, at)
  local close = text:find ('["\\]', at + 1)
  while text:byte (close) == 92 do close = text:find ('["\\]', close + 2) end
  local found = text:sub (at + 1, close - 1)
  if found:find ("\\", 1, true) then
    found = found:gsub ("\\u(%x%x%x%x)", function (code) return string.char (tonumber (code, 16)) end)
    found = found:gsub ("\\(.)", function (c) return unescapes[c] or c end)
  end
  return found, close + 1
end

local function decode (text, at)
  at = text:find ("%S", at)
  local first = text:byte (at)
  if first == 34 then return decodeString (text, at) end
  if first == 91 or first == 123 then
    local result, isArray = {}, first == 91
    local close = isArray and 93 or 125
    at = text:find ("%S", at + 1)
    while text:byte (at) ~= close do
      local key = #result + 1
      if not isArray then
        key, at = decodeString (text, at)
        at = text:find (":", at, true) + 1
      end
      result[key], at = decode (text, at)
      at = text:find ("%S", at)
      if text:byte (at) == 44 then at = text:find ("%S", at + 1) end
    end
    return result, at + 1
  end
  local word, behind = text:match ("^([%w.+-]+)()", at)
  if constants[word] ~= nil then return constants[word], behind end
  return tonumber (word), behind
end

local document = {}
for i = 1, 40000 do
  document[i] = {
    id = i,
    name = "Entry " .. i,
    price = i / 4.0,
    active = i % 3 == 0,
    tags = { "red", "blue", i % 7 },
    owner = { user = "user" .. i % 500 }
  }
end
local out = {}
encode (document, out)
local records, sum, price = decode (table.concat (out), 1), 0, 0.0
for _, record in ipairs (records) do
  if record.active then sum = sum + record.id + #record.name end
  sum = sum + record.tags[3] + #record.owner.user
  price = price + record.price
end
print (string.format ("%d %d %.17g", #records, sum, price))
