#include "platform/ui/text.h"

#include "platform/names.h"
#include "platform/text.h"

namespace platform
{
QString toQt (std::string_view text)
{
    QString result;
    result.reserve (static_cast<qsizetype> (text.size ()));
    while (!text.empty ())
    {
        const auto encoded = readEncodedUnit (text);
        const bool isEncoded = encoded && !byteOf (*encoded); // what has a byte would come back as that
        result += QChar (isEncoded ? *encoded : unicodeOf (text[0]));
        text.remove_prefix (isEncoded ? encodedLength : 1);
    }
    return result;
}

std::string fromQt (QStringView text)
{
    std::string result;
    result.reserve (static_cast<std::size_t> (text.size ()));
    for (const QChar character : text)
        appendCharacter (result, character.unicode ());
    return result;
}

std::string readable (std::string_view text)
{
    return fromHostText (toHostText (text));
}
}
