// The keys of one variable, as its section in the definition has them.
//
// The first wrong one is reported with all that explains it, and what follows is taken for its default: one fault at a
// time is enough to mend.
#pragma once

#include "base/CuBlowFish.h"
#include "base/CuFail.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CwCfgFile;

class CwSetVarKeys
{
public:
    // Enciphers the passwords that have no key of their own; none: they are in the clear.
    struct PasswordKey
    {
        std::string text;
        CuEnvelope mode;
    };

    CwSetVarKeys (std::shared_ptr<CwCfgFile> config, std::string variable, PasswordKey passwordKey);

    const std::string& Variable () const noexcept { return variable_; }
    const std::string& Section () const noexcept { return section_; }
    const std::shared_ptr<CwCfgFile>& Config () const noexcept { return config_; }
    const PasswordKey& KeyForPasswords () const noexcept { return passwordKey_; }

    bool Exists () const;
    bool Has (std::string_view key) const;
    std::string Text (std::string_view key) const;
    std::string Shown (std::string_view key) const; // in the language of the program

    int Integer (std::string_view key, int otherwise = 0) const; // also where there is no number
    bool IsOn (std::string_view key, bool otherwise = false);

    // One of the choices, "A|B|C", whose numbers are those of the type. A key that must be there has no default.
    template <class Choice>
    Choice OneOf (std::string_view key, std::string_view choices, Choice otherwise = {})
    {
        return static_cast<Choice> (PlaceOf (key, choices, static_cast<int> (otherwise), false));
    }
    template <class Choice>
    Choice RequiredOneOf (std::string_view key, std::string_view choices)
    {
        return static_cast<Choice> (PlaceOf (key, choices, 0, true));
    }

    // Numbers and names of constants, joined with "+".
    std::optional<std::uint64_t> Flags (std::string_view key);

    // The message of the configuration file says what is missing.
    bool Require (std::string_view key);
    // With a message of our own; the text is that of the language.
    std::string RequireList (std::string_view key, int id);

    template <class... Arguments>
    bool Fail (int id, const CuPattern<Arguments...>& pattern, const Arguments&... arguments)
    {
        isValid_ = false;
        return CuFail (id, pattern, arguments...);
    }
    bool Invalid (std::string_view key, int id = 0);

    bool IsValid () const noexcept { return isValid_; }

    // The entries that nobody has asked for.
    std::vector<std::string> Unread () const;

private:
    int PlaceOf (std::string_view key, std::string_view choices, int otherwise, bool isRequired);

    std::shared_ptr<CwCfgFile> config_;
    std::string variable_, section_;
    PasswordKey passwordKey_;
    bool isValid_ = true;
    mutable std::vector<std::string_view> read_; // all of them are literals
};

// Whether an entry, of whatever language, belongs to one of the keys. Those that begin with # are remarks.
bool CwSetVarIsOneOf (std::string_view entry, std::span<const std::string_view> keys);

// Column numbers "1|3", counted from 0 afterwards.
std::vector<int> CwSetVarColumns (std::string_view text);
