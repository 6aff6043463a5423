// BINARY: a block of bytes that values share.
#pragma once

#include "script/value/CwSValue.h"

#include <optional>
#include <string>

class CwSBinary : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::Binary;

    CwSBinary () = default;
    explicit CwSBinary (std::string data) noexcept : data_ (std::move (data)) {}

    std::string& Data () noexcept { return data_; }
    const std::string& Data () const noexcept { return data_; }

    CwSRefVar* MakeCopy () const override { return new CwSBinary (data_); }
    std::optional<int> CompareTo (const CwSRefVar& other) const override;
    std::optional<std::string> GetText () const override; // "0a,ff"

private:
    std::string data_;
};
