// The tags of documentation blocks, and what may stand behind and below each.
#pragma once

#include "script/parser/CwSSyntaxTree.h"

#include <optional>
#include <string>
#include <string_view>

// What the lines below a tag are.
enum class CwSDocBody : std::uint8_t
{
    Rich,     // paragraphs, tables, lists and notes
    Plain,    // paragraphs
    Example,  // code, line by line
    Keywords, // one on each line
    None      // the tag is a single line; what follows belongs to the tag before it
};

enum class CwSDocText : std::uint8_t
{
    Forbidden,
    Optional,
    Required
};

struct CwSDocRule
{
    std::string_view name;
    CwSDocTag tag;
    CwSDocText text = CwSDocText::Forbidden; // behind the tag, on its line
    bool hasLevel = false;                   // the text may begin with "1|" to "5|"
    CwSDocBody body = CwSDocBody::Rich;
};

const CwSDocRule& CwSDocRuleOf (CwSDocTag tag) noexcept;
inline std::string_view DocTagName (CwSDocTag tag) noexcept
{
    return CwSDocRuleOf (tag).name;
}

// What a block says behind its first tag of this kind, or else in the lines below it. Nothing where it says nothing.
std::optional<std::string> GetDocTagText (CwSDoc documentation, CwSDocTag tag);

// The tag that ends a block of this kind; empty for a tag that begins none.
std::string_view DocEndTagName (CwSDocTag tag) noexcept;

// Takes a tag from the front of a line; None, and the line stays, where no tag stands.
CwSDocTag CwSTakeDocTag (std::string_view& line) noexcept;

// The same for the tags that begin and end a block. "#EndConst" ends a Const, and a ConstRange as well.
CwSDocTag CwSTakeDocBegin (std::string_view& line) noexcept;
CwSDocTag CwSTakeDocEnd (std::string_view& line) noexcept;

// Takes "#" and the given word, if they stand at the front and no longer word does.
bool CwSTakeTagWord (std::string_view& line, std::string_view word) noexcept;

// Notes in a rich body: a tag with a title, and a paragraph.
struct CwSDocNote
{
    std::string_view name;
    CwSDocRowKind kind;
};
inline constexpr CwSDocNote CwSDocNotes[] = {{"#Note", CwSDocRowKind::Note},
                                             {"#Info", CwSDocRowKind::Info},
                                             {"#Warning", CwSDocRowKind::Warning},
                                             {"#Error", CwSDocRowKind::Error},
                                             {"#Tip", CwSDocRowKind::Tip}};
