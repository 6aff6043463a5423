// The one cipher of the system: Blowfish, with an envelope around it.
//
// Enciphered blocks lie in files and go to peers, so every oddity is fixed: the tables of the key schedule start from
// byte-reversed words, and the halves of a block are little-endian. The envelope, which most callers ask for, puts
// random bytes in front, so that the same text looks different each time, and a mark behind, by which a wrong key is
// noticed. It does not notice changed data: whoever needs that adds a checksum.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

enum class CuEnvelope : bool
{
    Without,
    With
};

class CuBlowFish
{
public:
    CuBlowFish () = default;
    explicit CuBlowFish (std::string_view key) { SetKey (key); }

    // Costs as much as enciphering 4 KB: set the key once for many blocks.
    void SetKey (std::string_view key);

    // The enciphered bytes, filled up to a multiple of 8.
    std::string Pack (std::string_view data, CuEnvelope envelope) const;

    // The plain bytes, or nothing for a wrong key or damaged data. How many there were is not recorded: behind them
    // stand the bytes that filled up the last block, in an envelope at least three zeros first. So a caller cuts to
    // the length that it knows, or a text at its end.
    std::optional<std::string> Unpack (std::string_view data, CuEnvelope envelope) const;

private:
    void EncryptBlock (std::uint32_t& left, std::uint32_t& right) const noexcept;

    std::array<std::uint32_t, 18> p_ {};
    std::array<std::array<std::uint32_t, 256>, 4> s_ {};
};
