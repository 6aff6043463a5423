// Identifiers and passwords that nobody can guess, and texts that not everybody shall read.
#include "base/CuChars.h"
#include "base/CuListText.h"
#include "platform/random.h"
#include "script/builtins/common.h"
#include "settings/CuCrypt.h"
#include "settings/CuSettings.h"
#include "text/CuIdText.h"

#include <algorithm>

namespace
{
bool isPlain (unsigned char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
}

std::string usualSpecialChars ()
{
    std::string result;
    for (int code = 1; code < 256; ++code)
        if (const char c = static_cast<char> (code); CuIsNameChar (c) && !isPlain (code))
            result += c;
    return result;
}

// Numbers below a limit, each as likely as the others.
class Chance
{
public:
    unsigned below (unsigned limit)
    {
        while (true)
        {
            if (at_ == bytes_.size ())
            {
                bytes_ = platform::randomBytes (256);
                at_ = 0;
            }
            const unsigned value = static_cast<unsigned char> (bytes_[at_++]);
            if (value < 256 / limit * limit)
                return value % limit;
        }
    }

    char of (std::string_view characters) { return characters[below (static_cast<unsigned> (characters.size ()))]; }

private:
    std::string bytes_;
    std::size_t at_ = 0;
};
}

bool Func_CreateGuid (CwSCall& call)
{
    call.result.SetString (call.checkOnly ? "" : CuStuff::NewGuidString (call.Bool (0, true)));
    return true;
}

bool Func_CreatePassword (CwSCall& call)
{
    constexpr std::string_view digits = "0123456789",
                               letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    enum
    {
        Alpha,
        Digit,
        Alnum,
        All
    };
    constexpr std::int64_t longest = 65536;
    call.result.SetString ("");
    if (call.checkOnly)
        return true;
    const std::int64_t mode = static_cast<std::int32_t> (call.Integer (0));
    const std::int64_t length = static_cast<std::int32_t> (call.Integer (1, 16));
    if (mode < Alpha || mode > All)
        return CwSFailParameter ("iMode", mode);
    if (length < 0 || length > longest)
        return CwSFailParameter ("iLength", length);
    std::string special (call.Text (2).substr (0, 255));
    if (special.empty ())
        special = usualSpecialChars ();

    Chance chance;
    std::string password;
    while (static_cast<std::int64_t> (password.size ()) < length)
        if (mode == All && chance.below (3) != 0)
            password += chance.of (special);
        else if (mode == Digit || (mode != Alpha && chance.below (62) < 10))
            password += chance.of (digits);
        else
            password += chance.of (letters);
    call.result.SetString (password);
    return true;
}

bool Func_Encrypt (CwSCall& call)
{
    enum
    {
        TextKey,
        EncryptKey,
        AccountKey,
        OwnKey
    };
    call.result.SetString ("");
    const auto mode = call.Int32 (1, AccountKey);
    if (!mode || call.checkOnly)
        return mode.has_value ();
    if (*mode == OwnKey && !call.Has (2))
        return CuFail (14744, {"Bitte geben Sie in diesem Modus einen String mit dem Schlüssel an.",
                               "Please enter a string containing the key when using this mode."});
    if (*mode < TextKey || *mode > OwnKey)
        return CuFail (14745, {"Unbekannter Verschlüsselungsmodus.", "Unknown encryption mode."});
    const std::string key = *mode == OwnKey       ? std::string (call.Text (2))
                            : *mode == TextKey    ? CuBuiltinKey (CuKey::Text)
                            : *mode == EncryptKey ? CuBuiltinKey (CuKey::Encrypt)
                                                  : CuBuiltinKey (CuKey::Account);
    call.result.SetString (
        CuCrypt::EncryptString (call.Text (0), key, call.Bool (3, true) ? CuEnvelope::With : CuEnvelope::Without));
    return true;
}

bool Func_Decrypt (CwSCall& call)
{
    call.result.SetString ("");
    if (call.checkOnly)
        return true;
    const auto text = CuCrypt::DecryptString (call.Text (0), call.Text (1));
    return text ? call.Return (text)
                : CuFail (13302, {"Fehler beim Entschlüsseln von \"[*]\".", "Decryption error with key \"[*]\"."},
                          call.Text (0)); // the enciphered text
}

// What the administration service takes as the account of its caller.
bool Func_AdmServiceKey (CwSCall& call)
{
    call.result.SetString ("");
    if (!call.checkOnly)
        call.result.SetString (
            CuCrypt::EncryptString (CuJoinEscaped ({call.Text (1), call.Text (2), call.Text (0)}, '|', '\\'),
                                    CuBuiltinKey (CuKey::Service), CuEnvelope::With));
    return true;
}
