// BINFILE: values in the order in which they were added, to be written into a file and read back with their types.
//
// Every item is kept as it is stored: the code of its type and its text. It becomes a value again when somebody asks
// for it. Files may come from anybody, so nothing in them is believed.
#pragma once

#include "script/value/CwSValue.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class CwSBinFile : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::BinFile;

    bool Add (CwSValue value); // false after a message for a value without a text
    void Clear () noexcept;
    std::int64_t GetCount () const noexcept { return std::ssize (items_); }

    // Positions count from 0. Both give false after a message.
    bool GetItem (std::int64_t position, CwSValue& value) const;
    bool GetNextItem (CwSValue& value) { return GetItem (next_++, value); }

    // Without a key, the program's own one enciphers the file. A file that cannot be read leaves no items.
    bool ReadFile (std::string_view path, std::string_view key);
    bool WriteFile (std::string_view path, std::string_view key) const;

private:
    struct Item
    {
        std::string type, text;
    };

    bool ReadItems (std::string_view data, std::uint32_t version);

    std::vector<Item> items_;
    std::int64_t next_ = 0;
};
