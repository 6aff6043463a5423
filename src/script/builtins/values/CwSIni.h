// INIFILE: a configuration file in memory, as scripts read, change and write it.
#pragma once

#include "script/value/CwSList.h"
#include "settings/CwCfgFile.h"

class CwSIni : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::Ini;

    CwCfgFile& File () noexcept { return file_; }

    // One text for each line of the file. Reading replaces everything. What would be read back as something else, such
    // as a value with a line break, is refused with a message, here and in the texts.
    bool ToList (CwSList& lines) const;
    bool FromList (const CwSList& lines);

    std::optional<std::string> PlainString () const;
    std::optional<std::string> GetText () const override; // the lines as a LIST OF STRING has them

private:
    // Writing names the versions that the file has, which nobody sees otherwise.
    mutable CwCfgFile file_;
};
