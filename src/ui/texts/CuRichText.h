// The rich text of editors: RTF in and out, as far as the user can see it there. Pictures and other objects are left
// out.
#pragma once

#include <string>
#include <string_view>

class QTextCursor;
class QTextDocument;
class QTextEdit;

namespace CuStuff
{
enum RichTextFlag : unsigned
{
    PlainText = 1,
    AtEnd = 2,
    InPlaceOfAll = 4
};

// In place of the selection, unless a flag says otherwise. False after a message for RTF that cannot be read.
bool SetRichText (QTextEdit& edit, std::string_view text, unsigned flags = 0);

// Lines end with a line feed.
std::string GetRichText (const QTextDocument& document, bool isPlain = false);
std::string GetRichText (const QTextCursor& selection, bool isPlain = false);

// One step of indentation: 360 twips, a quarter of an inch.
inline constexpr int RichTextIndent = 24;
}
