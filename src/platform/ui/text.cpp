#include "platform/ui/text.h"

#include "platform/text.h"

namespace platform
{
QString toQt (std::string_view text)
{
    QString result (static_cast<qsizetype> (text.size ()), Qt::Uninitialized);
    for (qsizetype i = 0; const char c : text)
        result[i++] = QChar (unicodeOf (c));
    return result;
}

std::string fromQt (QStringView text)
{
    return fromUtf16 ({text.utf16 (), static_cast<std::size_t> (text.size ())});
}
}
