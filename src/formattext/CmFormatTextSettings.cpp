#include "formattext/CmFormatTextSettings.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "settings/CwReg.h"

#include <cstdint>
#include <optional>

namespace
{
constexpr int smallestWidth = 400, fewestCharacters = 40;

// Reads or writes the values of one key, each by one line.
class Values
{
public:
    Values (std::string_view ownerKey, bool isWriting)
        : key_ (CuFormat ("[*][*]",
                          ownerKey.empty () ? "HKCU\\Software\\Morvane\\QTZ\\FormatText" : std::string (ownerKey),
                          CuPathPiece {"Settings"})),
          isWriting_ (isWriting)
    {
    }

    template <class Type>
    void Exchange (const std::string& name, Type& value, int smallest, int largest)
    {
        if (isWriting_)
        {
            CwReg::SetUInt32 (key_, name, static_cast<std::uint32_t> (value));
            return;
        }
        const std::optional<std::uint32_t> stored = CwReg::GetUInt32 (key_, name);
        if (stored && static_cast<std::int32_t> (*stored) >= smallest &&
            static_cast<std::int32_t> (*stored) <= largest)
            value = static_cast<Type> (*stored);
    }

    void Exchange (const std::string& name, CmFormatTextSettings::Margin& margin)
    {
        Exchange (name, margin.value, 0, INT32_MAX);
        Exchange (name + "Unit", margin.isPercent, 0, 1);
    }

private:
    const std::string key_;
    const bool isWriting_;
};

void exchange (CmFormatTextSettings& settings, Values values)
{
    const CuMsgSuppress quiet;
    values.Exchange ("PrintMarginLeft", settings.left);
    values.Exchange ("PrintMarginRight", settings.right);
    values.Exchange ("PrintMarginTop", settings.top);
    values.Exchange ("PrintMarginBottom", settings.bottom);
    values.Exchange ("PrintType", settings.isBlackAndWhite, 0, 1);
    values.Exchange ("PrintUseMargin", settings.usesMargins, INT32_MIN, INT32_MAX);
    values.Exchange ("ClipboardFont", settings.hasFixedFont, 0, 1);
    values.Exchange ("ClipboardOut", settings.lineBreaks, 0, 3);
    values.Exchange ("ClipboardPixel", settings.pixels, smallestWidth, INT32_MAX);
    values.Exchange ("ClipboardChars", settings.characters, fewestCharacters, INT32_MAX);
}
}

void CmFormatTextSettings::Load (std::string_view ownerKey)
{
    exchange (*this, Values (ownerKey, false));
}

void CmFormatTextSettings::Save (std::string_view ownerKey) const
{
    CmFormatTextSettings copy = *this;
    exchange (copy, Values (ownerKey, true));
}
