#include "script/builtins/CwSStringParts.h"

#include "base/CuListText.h"
#include "base/CuMsgSink.h"
#include "base/CuStr.h"
#include "script/builtins/common.h"

#include <algorithm>

namespace
{
std::vector<std::string> partsOf (std::string_view text, char delimiter)
{
    std::vector<std::string> parts = CuSplit (text, delimiter);
    std::erase (parts, "");
    return parts;
}
}

std::string EditStringParts (std::string_view list, std::string_view parts, char delimiter, CwSPartsEdit edit)
{
    std::vector<std::string> result = partsOf (list, delimiter);
    const std::vector<std::string> edited = partsOf (parts, delimiter);
    for (const std::string& part : edited)
        if (const auto found =
                std::ranges::find_if (result, [&] (const std::string& known) { return CuStrIEqual (known, part); });
            found != result.end ())
            result.erase (found);
    if (edit != CwSPartsEdit::Remove)
        result.insert (edit == CwSPartsEdit::AddAtFront ? result.begin () : result.end (), edited.begin (),
                       edited.end ());

    std::string text;
    for (const std::string& part : result)
    {
        if (!text.empty ())
            text += delimiter;
        text += part;
    }
    return text;
}

bool Func_AddStringPart (CwSCall& call)
{
    constexpr std::int64_t top = 4, bottom = 8;
    const std::optional<std::int64_t> flags = call.UInt32 (2, bottom);
    return flags && call.Return (EditStringParts (call.Text (0), call.Text (1), CwSChar (call, 3, ';'),
                                                  *flags & top ? CwSPartsEdit::AddAtFront : CwSPartsEdit::AddAtEnd));
}

bool Func_RemoveStringPart (CwSCall& call)
{
    return call.Return (EditStringParts (call.Text (0), call.Text (1), CwSChar (call, 2, ';'), CwSPartsEdit::Remove));
}

// Empty parts count here.
bool Func_GetStringPart (CwSCall& call)
{
    const std::optional<std::int64_t> index = call.UInt32 (1);
    if (!index)
        return false;
    const char delimiter = CwSChar (call, 2, '|');
    std::string_view rest = call.Text (0);
    for (std::int64_t i = 1;; ++i)
    {
        const std::size_t end = rest.find (delimiter);
        if (i == *index)
        {
            call.result.SetString (rest.substr (0, end));
            return true;
        }
        if (end == std::string_view::npos || *index == 0)
            break;
        rest.remove_prefix (end + 1);
    }
    if (call.Has (3))
    {
        call.result = call[3];
        return true;
    }
    return CuFail (14736, {"[*] ist kein gültiger Index in den String.", "[*] is not a valid index into the string."},
                   *index);
}
