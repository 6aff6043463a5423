#include "platform/ui/text.h"

#include "platform/names.h"
#include "platform/text.h"

#include <QTextDocument>

namespace platform
{
QString toQt (std::string_view text)
{
    const std::u16string units = toUtf16 (text);
    return QString (reinterpret_cast<const QChar*> (units.data ()), static_cast<qsizetype> (units.size ()));
}

std::string fromQt (QStringView text)
{
    return fromUtf16 ({text.utf16 (), static_cast<std::size_t> (text.size ())});
}

std::string plainTextOf (const QTextDocument& document)
{
    QString text = document.toRawText ();
    for (const QChar lineEnd : {u'\x2028', u'\x2029', u'\xFDD0', u'\xFDD1'}) // the last two around what is in tables
        text.replace (lineEnd, u'\n');
    return fromQt (text);
}

std::string readable (std::string_view text)
{
    return fromHostText (toHostText (text));
}
}
