/*
 * Turns file addresses and multi-line path lists entered in a line edit into plain program paths,
 * putting them back as one path or a quoted series.
 */
#include "ui/fields/CuFileAddress.h"

#include "platform/files/drives.h"
#include "platform/ui/oneLine.h"
#include "platform/ui/text.h"

#include <QLineEdit>
#include <QRegularExpression>
#include <QUrl>

void CuStuff::TakeFileAddresses (QLineEdit& edit)
{
    const auto take = [&edit] (const QString& text)
    {
        static const QRegularExpression files (QStringLiteral ("^(file://|/.*[\\r\\n]+/)")),
            between (QStringLiteral ("\\s+(?=file://)|[\\r\\n]+(?=/)"));
        if (!text.contains (files))
            return;
        QStringList paths;
        for (const QString& file : text.trimmed ().split (between))
        {
            const QUrl address (file);
            const QString path = address.isLocalFile () ? address.toLocalFile () : file;
            paths += platform::toQt (platform::programPath (path.toStdString ()));
        }
        platform::correct (edit,
                           paths.size () == 1 ? paths.front () : u'"' + paths.join (QStringLiteral ("\" \"")) + u'"');
    };
    // The signal textEdited follows edits by the user, not setText.
    QObject::connect (&edit, &QLineEdit::textEdited, &edit, take);
}
