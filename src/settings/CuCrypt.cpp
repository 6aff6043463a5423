/*
 * Enciphers bytes or text into letters and turns such letters back, with CuBlowFish in between.
 * One group of functions takes the key as it is; the other takes a key that is itself enciphered,
 * makes it plain with plainKeyOf and then calls the first group. Only the second group gives
 * messages here, while the first just returns nothing on failure.
 */
#include "settings/CuCrypt.h"

#include "base/CuBytePrint.h"
#include "base/CuFail.h"
#include "platform/text.h"
#include "settings/CuSettings.h"

namespace
{
// The marker in front of the letters tells that there is an envelope, and whether a UTF-16 text is in it.
struct Deciphered
{
    std::string bytes;
    bool wide;
};

std::optional<Deciphered> decipher (std::string_view letters, std::string_view key)
{
    const auto packed = CuLettersToBytes (letters);
    if (!packed)
        return std::nullopt;
    // What counts is whether there is a marker, not its value: a marker of false still means an
    // envelope, only without UTF-16 text.
    const CuEnvelope envelope = packed->marker ? CuEnvelope::With : CuEnvelope::Without;
    auto bytes = CuBlowFish (key).Unpack (packed->bytes, envelope);
    if (!bytes)
        return std::nullopt;
    return Deciphered {std::move (*bytes), packed->marker.value_or (false)};
}

// Ends at the first zero character, or with the data.
std::u16string wideTextOf (std::string_view bytes)
{
    std::u16string text;
    // Both bytes of a pair must be zero to end the text, since a plain Latin letter has one zero
    // byte in UTF-16. A single byte left at the end is ignored.
    for (std::size_t i = 0; i + 1 < bytes.size () && (bytes[i] || bytes[i + 1]); i += 2)
        text += static_cast<char16_t> (bytes[i] | bytes[i + 1] << 8);
    return text;
}

// An empty key stands for the built-in one. Any other must have been enciphered as text with the
// built-in key, otherwise there is no result.
std::optional<std::string> plainKeyOf (std::string_view encipheredKey)
{
    const std::string ownKey = CuBuiltinKey (CuKey::Text);
    return encipheredKey.empty () ? ownKey : CuCrypt::DecryptString (encipheredKey, ownKey);
}

constexpr CuText EncryptionFailed {"Fehler beim Verschlüsseln mit \"[*]\".", "Encryption error with key \"[*]\"."};
constexpr CuText DecryptionFailed {"Fehler beim Entschlüsseln von \"[*]\".", "Decryption error with key \"[*]\"."};

// EncryptBuffer and EncryptString have the same signature, so either can be passed. The message is
// given only if the key cannot be made plain.
std::optional<std::string> encryptedWith (std::string_view encipheredKey, std::string_view data, CuEnvelope envelope,
                                          decltype (CuCrypt::EncryptBuffer) encrypt)
{
    const auto key = plainKeyOf (encipheredKey);
    if (key)
        return encrypt (data, *key, envelope);
    CuFail (13301, EncryptionFailed, encipheredKey);
    return std::nullopt;
}

std::optional<std::string> decryptedWith (std::string_view encipheredKey, std::string_view letters,
                                          decltype (CuCrypt::DecryptString) decrypt)
{
    // An unusable key and unreadable letters end in the same message.
    if (const auto key = plainKeyOf (encipheredKey))
        if (auto result = decrypt (letters, *key))
            return result;
    CuFail (13302, DecryptionFailed, letters);
    return std::nullopt;
}
}

// The text's closing NUL is enciphered too: the reader ends the text there.
std::string CuCrypt::EncryptString (std::string_view text, std::string_view key, CuEnvelope envelope)
{
    // The NUL is appended to a copy, which lives until the call is over.
    return EncryptBuffer (std::string (text) += '\0', key, envelope);
}

std::string CuCrypt::EncryptBuffer (std::string_view bytes, std::string_view key, CuEnvelope envelope)
{
    // False marks an envelope around bytes that are not UTF-16, which is how decipher reads it;
    // without an envelope there is no marker.
    const auto marker = envelope == CuEnvelope::With ? std::optional (false) : std::nullopt;
    return CuBytesToLetters (CuBlowFish (key).Pack (bytes, envelope), marker);
}

std::optional<std::string> CuCrypt::DecryptString (std::string_view letters, std::string_view key)
{
    auto plain = decipher (letters, key);
    if (!plain)
        return std::nullopt;
    if (plain->wide)
        return platform::fromUtf16 (wideTextOf (plain->bytes));
    // Drops the closing NUL and what follows it. If there is none, find returns its largest value
    // and the minimum keeps the whole text.
    plain->bytes.resize (std::min (plain->bytes.find ('\0'), plain->bytes.size ()));
    // A member of a local object is not moved by itself on return, so this avoids a copy.
    return std::move (plain->bytes);
}

std::optional<std::string> CuCrypt::DecryptToBuffer (std::string_view letters, std::string_view key)
{
    // Zero bytes are kept and the mark for UTF-16 is ignored, so such a text comes back as its raw
    // bytes.
    auto plain = decipher (letters, key);
    return plain ? std::optional (std::move (plain->bytes)) : std::nullopt;
}

std::optional<std::string> CuCrypt::Encrypt (std::string_view encipheredKey, std::string_view bytes,
                                             CuEnvelope envelope)
{
    // No NUL is added to the bytes; Decrypt is the counterpart.
    return encryptedWith (encipheredKey, bytes, envelope, EncryptBuffer);
}

std::optional<std::string> CuCrypt::EncryptText (std::string_view encipheredKey, std::string_view text,
                                                 CuEnvelope envelope)
{
    // To be read with DecryptText; Decrypt would leave the closing NUL in the result.
    return encryptedWith (encipheredKey, text, envelope, EncryptString);
}

std::optional<std::string> CuCrypt::Decrypt (std::string_view encipheredKey, std::string_view letters)
{
    return decryptedWith (encipheredKey, letters, DecryptToBuffer);
}

std::optional<std::string> CuCrypt::DecryptText (std::string_view encipheredKey, std::string_view letters)
{
    return decryptedWith (encipheredKey, letters, DecryptString);
}
