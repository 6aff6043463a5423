#include "script/builtins/text/CwSStringParts.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "script/builtins/common.h"

#include <algorithm>
#include <unordered_map>

namespace
{
std::vector<std::string_view> partsOf (std::string_view text, std::string_view delimiter)
{
    std::vector<std::string_view> parts;
    while (!text.empty ())
    {
        const std::string_view part = text.substr (0, CuStrStr (text, delimiter));
        if (!part.empty ())
            parts.push_back (part);
        text.remove_prefix (std::min (part.size () + delimiter.size (), text.size ()));
    }
    return parts;
}
}

std::string EditStringParts (std::string_view list, std::string_view parts, std::string_view delimiter,
                             CwSPartsEdit edit)
{
    std::vector<std::string_view> result = partsOf (list, delimiter);
    const std::vector<std::string_view> edited = partsOf (parts, delimiter);

    // Each part takes the first of its equals with it.
    std::unordered_map<std::string_view, std::size_t, CuNameHash, CuNameEqual> left;
    for (const std::string_view part : edited)
        ++left[part];
    std::erase_if (result,
                   [&] (std::string_view known)
                   {
                       const auto found = left.find (known);
                       if (found == left.end () || found->second == 0)
                           return false;
                       --found->second;
                       return true;
                   });
    if (edit != CwSPartsEdit::Remove)
        result.insert (edit == CwSPartsEdit::AddAtFront ? result.begin () : result.end (), edited.begin (),
                       edited.end ());

    std::string text;
    for (const std::string_view part : result)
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
    return flags && call.Return (EditStringParts (call.Text (0), call.Text (1), CwSCharText (call, 3, ";"),
                                                  *flags & top ? CwSPartsEdit::AddAtFront : CwSPartsEdit::AddAtEnd));
}

bool Func_RemoveStringPart (CwSCall& call)
{
    return call.Return (
        EditStringParts (call.Text (0), call.Text (1), CwSCharText (call, 2, ";"), CwSPartsEdit::Remove));
}

// Empty parts count here.
bool Func_GetStringPart (CwSCall& call)
{
    const std::optional<std::int64_t> index = call.UInt32 (1);
    if (!index)
        return false;
    const std::string_view delimiter = CwSCharText (call, 2, "|");
    std::string_view rest = call.Text (0);
    for (std::int64_t i = 1;; ++i)
    {
        const std::size_t end = CuStrStr (rest, delimiter);
        if (i == *index)
        {
            call.result.SetString (rest.substr (0, end));
            return true;
        }
        if (end == std::string_view::npos || *index == 0)
            break;
        rest.remove_prefix (end + delimiter.size ());
    }
    if (call.Has (3))
    {
        call.result = call[3];
        return true;
    }
    return CuFail (14736, {"[*] ist kein gültiger Index in den String.", "[*] is not a valid index into the string."},
                   *index);
}
