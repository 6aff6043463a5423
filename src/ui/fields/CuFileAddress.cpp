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
        static const QRegularExpression between (QStringLiteral ("\\s+(?=file://)"));
        if (!text.startsWith (QStringLiteral ("file://")))
            return;
        QStringList paths;
        for (const QString& address : text.trimmed ().split (between))
            paths += platform::toQt (platform::programPath (QUrl (address).toLocalFile ().toStdString ()));
        platform::correct (edit,
                           paths.size () == 1 ? paths.front () : u'"' + paths.join (QStringLiteral ("\" \"")) + u'"');
    };
    QObject::connect (&edit, &QLineEdit::textEdited, &edit, take);
}
