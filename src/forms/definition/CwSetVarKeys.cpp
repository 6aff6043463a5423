#include "forms/definition/CwSetVarKeys.h"

#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "script/engine/CwSNumericConstant.h"
#include "settings/CwCfgFile.h"

#include <algorithm>

CwSetVarKeys::CwSetVarKeys (std::shared_ptr<CwCfgFile> config, std::string variable, PasswordKey passwordKey)
    : config_ (std::move (config)),
      variable_ (std::move (variable)),
      section_ ("Data|" + variable_),
      passwordKey_ (std::move (passwordKey))
{
}

bool CwSetVarKeys::Exists () const
{
    return config_->HasSection (section_);
}

bool CwSetVarKeys::Has (std::string_view key) const
{
    read_.push_back (key);
    return config_->HasEntry (section_, key);
}

std::string CwSetVarKeys::Text (std::string_view key) const
{
    read_.push_back (key);
    return config_->GetValue (section_, key);
}

std::string CwSetVarKeys::Shown (std::string_view key) const
{
    read_.push_back (key);
    return config_->GetValueLang (CuGetLanguage (), section_, key);
}

int CwSetVarKeys::Integer (std::string_view key, int otherwise) const
{
    const std::string text = Shown (key);
    if (!text.empty () && text.find_first_of ("0123456789") == std::string::npos)
        read_.pop_back (); // words say nothing here
    return text.empty () ? otherwise : static_cast<int> (CuStrToSInt64 (text));
}

bool CwSetVarKeys::IsOn (std::string_view key, bool otherwise)
{
    return PlaceOf (key, "N|Y", otherwise, false) == 1;
}

int CwSetVarKeys::PlaceOf (std::string_view key, std::string_view choices, int otherwise, bool isRequired)
{
    read_.push_back (key);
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
    if (text.empty () && isValid_)
        Fail (id,
              {"Die Variable \"[*]\" hat keine anzuzeigenden Werte (die Datei enthält in der Sektion [[*]] keinen "
               "Eintrag \"[*]\").",
               "Missing data list for variable \"[*]\" (the section [[*]] contains no entry \"[*]\")."},
              variable_, section_, key);
    return text;
}

bool CwSetVarKeys::Invalid (std::string_view key, int id)
{
    if (isValid_ && CuThreadContext::Get ().details.Peek ().empty ())
        CuFail (0, "\"[*]\"", Text (key)); // where nothing says what is wrong with it
    return Fail (id,
                 {"Der Eintrag \"[2]\" der Sektion [[1]] hat einen ungültigen Wert:",
                  "Entry \"[2]\" in section [[1]] has an invalid value:"},
                 section_, key);
}

std::vector<std::string> CwSetVarKeys::Unread () const
{
    std::vector<std::string> unread = config_->EntryNames (section_);
    std::erase_if (unread, [this] (const std::string& entry) { return CwSetVarIsOneOf (entry, read_); });
    return unread;
}

bool CwSetVarIsOneOf (std::string_view entry, std::span<const std::string_view> keys)
{
    const std::string_view plain = entry.substr (0, entry.rfind ('.')); // "Title.DE" is a title
    return entry.starts_with ('#') ||
           std::ranges::any_of (keys, [&] (std::string_view key)
                                { return CuStrIEqual (key, entry) || CuStrIEqual (key, plain); });
}

std::vector<int> CwSetVarColumns (std::string_view text)
{
    std::vector<int> columns;
    for (const std::string& item : CuSplit (text, '|'))
        if (const auto column = CuStrToSInt64 (item); column > 0)
            columns.push_back (static_cast<int> (column) - 1);
    return columns;
}
