// Reads an XML text into a tree of elements and texts.
//
// It is a small reader for markup that people write by hand: no schemas, no entities of one's own, but errors that show
// the line and the place. All texts of the tree are in the program's code page.
#pragma once

#include <cstddef>
#include <deque>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct CwXmlNode
{
    struct Attribute
    {
        std::string name, value;
    };

    int line = 0;
    bool followsBlank = false; // on its line; line ends and indents are only the author's layout
    std::string name;          // of an element; a text has none
    std::string text;
    std::vector<Attribute> attributes;
    std::vector<const CwXmlNode*> children;

    bool IsText () const noexcept { return name.empty (); }

    // Names count without regard to case. A missing attribute that is required is reported and sets `failed`, which is
    // never cleared, so that several can be read before it is looked at.
    const std::string* GetAttribute (std::string_view name) const;
    const std::string* GetRequiredAttribute (std::string_view name, bool& failed) const;
};

// Owns the nodes. They lie side by side, so that a deep tree ends without a deep recursion.
class CwXmlDoc
{
public:
    // The innermost open element; behind a successful reading, the root.
    const CwXmlNode* CurrentNode () const noexcept { return open_.empty () ? nullptr : open_.back (); }

    CwXmlNode& OpenElement (std::string_view name, int line);

    // The root stays open, so that it is the result.
    void CloseElement ();

    // Whether a blank stands before what comes next.
    void SetBlank (bool isThere) noexcept { isAfterBlank_ = isThere; }

    // Texts that follow each other become one. An empty one counts only when it is forced.
    bool AddText (std::string_view text, int line, bool force = false);

private:
    std::deque<CwXmlNode> nodes_;
    std::vector<CwXmlNode*> open_;
    bool isAfterBlank_ = false;
};

enum class CwXmlEmptyTexts : bool
{
    Drop,
    Keep // <a></a> has an empty text, <a/> has none
};

// False after reporting the first error. A text without a declaration is in UTF-8.
bool XmlReadDocument (std::string_view text, CwXmlDoc& document, CwXmlEmptyTexts emptyTexts = CwXmlEmptyTexts::Drop);

enum class CwXmlEmptyRoot : bool
{
    Refuse,
    Allow
};

// Which of the expected names the root has; nothing after a report.
std::optional<std::size_t> CwXmlCheckRoot (const CwXmlNode* root, std::initializer_list<std::string_view> expected,
                                           CwXmlEmptyRoot emptyRoot = CwXmlEmptyRoot::Refuse);
