// Reads the text of a configuration file.
#pragma once

#include "base/CuFail.h"
#include "settings/CwCfgFile.h"

#include <string>
#include <string_view>

// The lines of a text: CR, LF and the two together, in either order, end one.
class CwCfgLines
{
public:
    explicit CwCfgLines (std::string_view text) noexcept : rest_ (text) {}

    bool Next ();
    std::string_view Line () const noexcept { return line_; }
    unsigned Number () const noexcept { return number_; } // from 1

private:
    std::string_view rest_, line_;
    unsigned number_ = 0;
};

inline constexpr std::string_view CwCfgMessageBlock = "[MessageText";

// The texts in two languages at the start of a file, up to the line "]".
class CwCfgMessageReader
{
public:
    CwCfgMessageReader (CwCfgLines& lines, CwCfgNodes<CwCfgMessage>& messages) : lines_ (lines), messages_ (messages)
    {
    }

    bool Read ();

private:
    bool ReadLine ();
    bool ReadBlockMark ();
    bool ReadMessage (bool isGerman);
    bool ReadId (std::string& id);
    bool ReadText (std::string& text);
    bool ReadQuoted (std::string& text);
    bool ReadQualifiers (std::uint32_t& qualifiers);

    bool NextLine (); // that is not empty

    CwCfgLines& lines_;
    CwCfgNodes<CwCfgMessage>& messages_;
    CwCfgMessage* last_ = nullptr;
    CwCfgMessage::Block next_ = CwCfgMessage::Block::None;
    std::string_view rest_; // of the line
};

// Only a GUID may have a "|" behind it.
bool CwCfgIsEntryName (std::string_view name);

class CwCfgReader
{
public:
    CwCfgReader (CwCfgFile& file, std::string_view text) : file_ (file), lines_ (text) {}

    bool Read ();

private:
    bool ReadLine ();
    bool ReadHeader (std::string_view line);
    bool ReadContent (std::string_view line);
    bool ReadListItem (std::string_view line);

    bool CheckSections () const;
    bool CheckSection (const CwCfgVersion& version, const CwCfgSection& section) const;
    bool ChooseVersion ();
    bool CheckVersions (const std::vector<std::string>& names, std::string_view chosen) const;

    bool Has (unsigned flag) const noexcept { return (file_.flags & flag) != 0; }

    CwCfgFile& file_;
    CwCfgLines lines_;
    CwCfgSection* section_ = nullptr;
    std::string comment_; // of what comes next
};
