// Texts on their way to the toolkit and back: 8-bit in code page 1252 here, Unicode there. What the code page lacks is
// written as in names of files (see names.h), so that whatever is shown or typed comes back as it was.
#pragma once

#include <QString>

#include <string>
#include <string_view>

class QTextDocument;

namespace platform
{
QString toQt (std::string_view text);
std::string fromQt (QStringView text);

// The letters of a document as they are; the toolkit itself would make blanks of no-break spaces.
std::string plainTextOf (const QTextDocument& document);

// For texts that people only read: file names in them look as the host has them, not as the program has to write them.
std::string readable (std::string_view text);
}
