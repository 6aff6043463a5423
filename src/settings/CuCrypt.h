// Enciphered texts that can stand in scripts, registry values and configuration files: the cipher's bytes, written as
// letters.
//
// The outer operations (Encrypt, Decrypt) take keys that are such texts themselves, enciphered with the program's own
// key; without a key they use the program's own. The inner ones take plain keys and report nothing.
#pragma once

#include "base/CuBlowFish.h"

namespace CuCrypt
{
std::string EncryptString (std::string_view text, std::string_view key, CuEnvelope envelope);
std::string EncryptBuffer (std::string_view bytes, std::string_view key, CuEnvelope envelope);

// Nothing for a wrong key or what is no enciphered text.
std::optional<std::string> DecryptString (std::string_view letters, std::string_view key);

// Gives the bytes with what the cipher leaves behind them: the caller knows how many are his.
std::optional<std::string> DecryptToBuffer (std::string_view letters, std::string_view key);

std::optional<std::string> Encrypt (std::string_view encipheredKey, std::string_view bytes, CuEnvelope envelope);
std::optional<std::string> EncryptText (std::string_view encipheredKey, std::string_view text, CuEnvelope envelope);
std::optional<std::string> Decrypt (std::string_view encipheredKey, std::string_view letters);
std::optional<std::string> DecryptText (std::string_view encipheredKey, std::string_view letters);
}
