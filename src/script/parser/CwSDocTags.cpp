#include "script/parser/CwSDocTags.h"

#include "base/CuStr.h"

#include <algorithm>

namespace
{
using enum CwSDocText;
using Body = CwSDocBody;
using Tag = CwSDocTag;

// In the order of CwSDocTag.
constexpr CwSDocRule rules[] = {
    {"", Tag::None},
    {"#Function", Tag::Function},
    {"#Struct", Tag::Struct},
    {"#Const", Tag::Const, Forbidden, false, Body::Plain},
    {"#ConstRange", Tag::ConstRange, Forbidden, false, Body::Plain},
    {"#Dim", Tag::Dim, Forbidden, false, Body::Plain},
    {"#DimRange", Tag::DimRange, Forbidden, false, Body::Plain},
    {"#Concept", Tag::Concept},
    {"#Parameter", Tag::Parameter, Required},
    {"#Default", Tag::Default},
    {"#Result", Tag::Result},
    {"#Example", Tag::Example, Optional, true, Body::Example},
    {"#Header", Tag::Header, Required, true},
    {"#SeeAlso", Tag::SeeAlso, Optional, true},
    {"#Element", Tag::Element, Required},
    {"#Category", Tag::Category, Required, false, Body::None},
    {"#Keywords", Tag::Keywords, Forbidden, false, Body::Keywords},
    {"#FileDescription", Tag::FileDescription, Forbidden, false, Body::Plain},
    {"#FileVersion", Tag::FileVersion, Forbidden, false, Body::Plain},
    {"#Title", Tag::Title, Required, false, Body::None},
    {"#Details", Tag::Details, Forbidden, false, Body::Plain},
    {"#Author", Tag::Author, Required, false, Body::None},
    {"#Company", Tag::Company, Required, false, Body::None},
    {"#Date", Tag::Date, Required, false, Body::None},
    {"#Version", Tag::Version, Required, false, Body::None},
};

struct BlockEnd
{
    std::string_view name;
    Tag tag;
};
constexpr BlockEnd ends[] = {
    {"#EndFunction", Tag::Function},
    {"#EndStruct", Tag::Struct},
    {"#EndConst", Tag::Const},
    {"#EndDim", Tag::Dim},
    {"#EndConcept", Tag::Concept},
    {"#EndFileDescription", Tag::FileDescription},
    {"#EndFileVersion", Tag::FileVersion},
};

bool beginsBlock (Tag tag)
{
    return (tag >= Tag::Function && tag <= Tag::Concept) || tag == Tag::FileDescription || tag == Tag::FileVersion;
}

template <class Table>
Tag take (const Table& table, std::string_view& line) noexcept
{
    for (const auto& row : table)
        if (!row.name.empty () && CwSTakeTagWord (line, row.name))
            return row.tag;
    return Tag::None;
}
}

const CwSDocRule& CwSDocRuleOf (CwSDocTag tag) noexcept
{
    return rules[static_cast<int> (tag)];
}

std::string_view DocEndTagName (CwSDocTag tag) noexcept
{
    if (tag == Tag::ConstRange)
        tag = Tag::Const;
    else if (tag == Tag::DimRange)
        tag = Tag::Dim;
    const auto* const end = std::ranges::find (ends, tag, &BlockEnd::tag);
    return end == std::end (ends) ? std::string_view () : end->name;
}

CwSDocTag CwSTakeDocTag (std::string_view& line) noexcept
{
    return take (rules, line);
}

CwSDocTag CwSTakeDocBegin (std::string_view& line) noexcept
{
    std::string_view rest = line;
    const Tag tag = take (rules, rest);
    if (!beginsBlock (tag))
        return Tag::None;
    line = rest;
    return tag;
}

CwSDocTag CwSTakeDocEnd (std::string_view& line) noexcept
{
    return take (ends, line);
}

bool CwSTakeTagWord (std::string_view& line, std::string_view word) noexcept
{
    if (!CuStartsWith (line, word) || (line.size () > word.size () && CuIsWordChar (line[word.size ()])))
        return false;
    line.remove_prefix (word.size ());
    return true;
}

std::optional<std::string> GetDocTagText (CwSDoc documentation, CwSDocTag tag)
{
    const auto entry = std::ranges::find (documentation, tag, &CwSDocEntry::tag);
    if (entry == documentation.end ())
        return std::nullopt;
    std::string text (entry->text);
    if (text.empty ())
    {
        for (const CwSDocRow& row : entry->rows)
            if (row.kind == CwSDocRowKind::Text)
                (text += row.text) += '\n';
        if (!text.empty ())
            text.pop_back ();
    }
    return text.empty () ? std::nullopt : std::optional (std::move (text));
}
