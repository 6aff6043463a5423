#include "forms/definition/CwSetVarKeys.h"

#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "script/engine/CwSNumericConstant.h"
#include "settings/CwCfgFile.h"

CwSetVarKeys::CwSetVarKeys (std::shared_ptr<CwCfgFile> config, std::string variable)
    : config_ (std::move (config)), variable_ (std::move (variable)), section_ ("Data|" + variable_)
{
}

bool CwSetVarKeys::Exists () const
{
    return config_->HasSection (section_);
}

bool CwSetVarKeys::Has (std::string_view key) const
{
    return config_->HasEntry (section_, key);
}

std::string CwSetVarKeys::Text (std::string_view key) const
{
    return config_->GetValue (section_, key);
}

std::string CwSetVarKeys::Shown (std::string_view key) const
{
    return config_->GetValueLang (CuGetLanguage (), section_, key);
}

int CwSetVarKeys::Integer (std::string_view key, int otherwise) const
{
    const std::string text = Shown (key);
    return text.empty () ? otherwise : static_cast<int> (CuStrToSInt64 (text));
}

bool CwSetVarKeys::IsOn (std::string_view key, bool otherwise)
{
    return PlaceOf (key, "N|Y", otherwise, false) == 1;
}

int CwSetVarKeys::PlaceOf (std::string_view key, std::string_view choices, int otherwise, bool isRequired)
{
    int place = otherwise;
    if (isValid_ && !config_->GetEntryOneOf (section_, key, choices, place, otherwise, isRequired))
        isValid_ = false;
    return isValid_ ? place : otherwise;
}

std::optional<std::uint64_t> CwSetVarKeys::Flags (std::string_view key)
{
    const auto flags = GetNumericConstant (Text (key));
    if (flags)
        return static_cast<std::uint64_t> (*flags);
    Invalid (key);
    return {};
}

bool CwSetVarKeys::Require (std::string_view key)
{
    if (!config_->GetEntryChecked (section_, key, CuGetLanguage ()))
        isValid_ = false;
    return isValid_;
}

std::string CwSetVarKeys::RequireList (std::string_view key, int id)
{
    std::string text = Shown (key);
    if (text.empty ())
        Fail (id,
              {"Die Variable \"[*]\" hat keine anzuzeigenden Werte (die Datei enthält in der Sektion [[*]] keinen "
               "Eintrag \"[*]\").",
               "Missing data list for variable \"[*]\" (the section [[*]] contains no entry \"[*]\")."},
              variable_, section_, key);
    return text;
}

bool CwSetVarKeys::Invalid (std::string_view key, int id)
{
    return Fail (id,
                 {"Der Eintrag \"[2]\" der Sektion [[1]] hat einen ungültigen Wert:",
                  "Entry \"[2]\" in section [[1]] has an invalid value:"},
                 section_, key);
}

std::vector<int> CwSetVarColumns (std::string_view text)
{
    std::vector<int> columns;
    for (const std::string& item : CuSplit (text, '|'))
        if (const auto column = CuStrToSInt64 (item); column > 0)
            columns.push_back (static_cast<int> (column) - 1);
    return columns;
}
