// Finding nodes, and making the nodes of a path.
#include "script/value/CwSTree.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuFileMask.h"
#include "text/CuRegex.h"
#include "text/CuSplitPath.h"

namespace
{
// Finds nodes by name, attribute and text, and follows or creates the nodes along a path. For a
// search, four Criterion objects are compiled once, before the walk, and then tested on the nodes
// below the given parent. A regular expression that fails while matching sets a flag shared by all
// tests, which ends the search without a result. The number of hits is checked last. For a path,
// the text is first split into names by the rules of its type; then each step takes the first
// child of that name or inserts one, which is the parent for the next step.
constexpr auto top = CwSTreeNodes::top;
using OptionalText = std::optional<std::string_view>;

// One of the texts that are looked for, and how it is compared.
class Criterion
{
public:
    // Each criterion has its own bits for "pattern" and "contains", while case and regular
    // expression syntax hold for all four together. Where both of its own bits are set, the
    // pattern wins, because Matches asks for it first.
    Criterion (const OptionalText& wanted, unsigned flags, unsigned patternFlag, unsigned containsFlag) noexcept
        : wanted_ (wanted),
          isPattern_ (flags & patternFlag),
          contains_ (flags & containsFlag),
          caseSensitive_ (flags & CwSTree::FindCaseSensitive),
          isRegex_ (flags & (CwSTree::FindRegExpAtl | CwSTree::FindRegExpEcma))
    {
    }

    // Case-sensitive patterns need the choice of a syntax too; without one, this is what reports it.
    bool Compile (unsigned flags)
    {
        // Plain comparisons and wildcards that ignore case need no preparation. Matches uses the
        // compiled expression without asking whether there is one, so this has to succeed first.
        if (!isPattern_ || !(isRegex_ || caseSensitive_))
            return true;
        const unsigned syntax = (flags & CwSTree::FindRegExpAtl ? CuRegex::Atl : 0u) |
                                (flags & CwSTree::FindRegExpEcma ? CuRegex::Ecma : 0u) |
                                (caseSensitive_ ? CuRegex::CaseSensitive : 0u);
        return regex_.Compile (wanted_.value_or (""), syntax);
    }

    bool IsGiven () const noexcept { return wanted_.has_value (); }

    // A failed match is added to `failed` and never clears it, so one flag can serve many calls
    // and the caller needs to look at it only once per node.
    bool Matches (const OptionalText& subject, bool& failed) const
    {
        // Patterns and case-sensitive comparisons see a missing text as an empty one. The two
        // comparisons at the end, which ignore case, still tell them apart by looking at the
        // optionals.
        const std::string_view text = subject.value_or (""), wanted = wanted_.value_or ("");
        if (isPattern_ && isRegex_)
        {
            bool matched = false;
            failed |= !regex_.Match (text, matched);
            return matched;
        }
        if (isPattern_)
            return CuWildcardMatch (wanted, text, caseSensitive_);
        if (caseSensitive_)
            return contains_ ? CuStrStr (text, wanted) != std::string_view::npos : text == wanted;
        if (contains_)
            return subject && wanted_ && CuStrIStr (text, wanted) != std::string_view::npos;
        // A wanted "" fits an empty text but not a missing one, and a wanted "none" fits only a
        // missing one.
        return subject.has_value () == wanted_.has_value () && CuStrIEqual (text, wanted);
    }

private:
    OptionalText wanted_;
    bool isPattern_, contains_, caseSensitive_, isRegex_;
    CuRegex regex_;
};

// Keeps "no text" apart from an empty text. The view may point into the Text itself, where a short
// one lies, so it is valid only as long as that Text stays in place.
OptionalText given (const CwSTreeNodes::Text& text) noexcept
{
    return text ? OptionalText (text.View ()) : std::nullopt;
}

// With -1 for "as many as you like", every number would do.
bool checkCount (std::size_t count, const CwSTree::Criteria& criteria)
{
    constexpr int id = 15955;
    bool ok = true;
    // A missing limit is not checked. If the limits contradict each other, both messages can come:
    // with at least 5, at most 2 and 3 found, this one and the one for too many.
    if (criteria.fewest && count < *criteria.fewest)
    {
        const std::uint32_t fewest = *criteria.fewest;
        if (fewest == 1)
            ok = CuFail (id, {"Erwarte mindestens ein Element, gefunden wurde aber keines.",
                              "Expecting at least one element, but found none."});
        else if (count == 0)
            ok = CuFail (id,
                         {"Erwarte mindestens [*] Elemente, gefunden wurde aber keines.",
                          "Expecting at least [*] elements, but found none."},
                         fewest);
        else if (count == 1)
            ok = CuFail (id,
                         {"Erwarte mindestens [*] Elemente, gefunden wurde aber nur eines.",
                          "Expecting at least [*] elements, but found only one."},
                         fewest);
        else
            ok = CuFail (id,
                         {"Erwarte mindestens [*] Elemente, gefunden wurden aber nur [*].",
                          "Expecting at least [*] elements, but found only [*]."},
                         fewest, count);
    }
    if (!criteria.most || count <= *criteria.most)
        return ok;
    if (*criteria.most == 1)
        return CuFail (id,
                       {"Erwarte höchstens ein Element, gefunden wurden aber [*].",
                        "Expecting not more than one element, but found [*]."},
                       count);
    return CuFail (id,
                   {"Erwarte höchstens [*] Elemente, gefunden wurden aber [*].",
                    "Expecting not more than [*] elements, but found [*]."},
                   *criteria.most, count);
}

std::vector<std::string> splitFilePath (std::string_view path)
{
    CuStuff::PathParts split = CuStuff::SplitPathFile (path);
    std::vector<std::string> parts;
    std::string_view directory = split.directory;
    // The backslash after a drive letter belongs to the root: drive `C:`, directory `\a\b\` and
    // name `c.txt` become `C:\`, `a`, `b` and `c.txt`. Without that backslash the first part stays
    // `C:`, so paths relative to the current directory of a drive get another root. A drive
    // without a colon is not changed.
    if (directory.starts_with ('\\'))
    {
        directory.remove_prefix (1);
        if (split.drive.size () >= 2 && split.drive[1] == ':')
            split.drive += '\\';
    }
    while (directory.ends_with ('\\'))
        directory.remove_suffix (1);
    if (!split.drive.empty ())
        parts.push_back (split.drive);
    // For a file directly in the root nothing is left of the directory here, and it must not add a
    // part.
    if (!directory.empty ())
        std::ranges::move (CuSplit (directory, '\\'), std::back_inserter (parts));
    if (!split.name.empty ())
        parts.push_back (split.name);
    return parts;
}

std::vector<std::string> splitKeyPath (std::string_view path)
{
    std::vector<std::string> parts;
    // A computer name stays one part with its two backslashes: `\\srv\a\b` has its end at 5 and
    // gives `\\srv`, `a` and `b`. With `end > 2` the name must have at least one letter.
    if (path.starts_with ("\\\\"))
        if (const std::size_t end = path.find ('\\', 2); end != std::string_view::npos && end > 2)
        {
            parts.emplace_back (path.substr (0, end));
            path.remove_prefix (end + 1);
        }
    if (!path.empty ())
        std::ranges::move (CuSplit (path, '\\'), std::back_inserter (parts));
    return parts;
}

std::vector<std::string> splitTreePath (std::string_view path, CwSTree::PathType type)
{
    switch (type)
    {
    case CwSTree::PathType::File: return splitFilePath (path);
    case CwSTree::PathType::Registry: return splitKeyPath (path);
    default: return CuSplitEscaped (path, '|', '\\');
    }
}
}

std::optional<std::vector<CwSTree::Handle>> CwSTree::Find (Handle parent, const Criteria& criteria) const
{
    const unsigned flags = criteria.flags;
    Criterion element (criteria.element, flags, FindPatternElemName, FindContainsElemName);
    Criterion attribute (criteria.attribute, flags, FindPatternAttrName, FindContainsAttrName);
    Criterion value (criteria.value, flags, FindPatternAttrVal, FindContainsAttrVal);
    Criterion text (criteria.text, flags, FindPatternText, FindContainsText);
    const std::optional<Place> above = GetNode (parent);
    // The value is compiled even when it is not given, since it is also compared then, as soon as
    // an attribute is found. The others are skipped without a wanted text, and so are their
    // patterns.
    if (!above || (element.IsGiven () && !element.Compile (flags)) ||
        (attribute.IsGiven () && !attribute.Compile (flags)) || !value.Compile (flags) ||
        (text.IsGiven () && !text.Compile (flags)))
        return std::nullopt;

    bool failed = false;
    const auto hasAttribute = [&] (const CwSTreeNodes::Node& node)
    {
        for (const CwSTreeNodes::Attribute* each = node.attributes; each; each = each->next)
            if (attribute.Matches (given (each->name), failed))
                return value.Matches (given (each->value), failed); // only the first one counts
        return false;
    };
    // The tests are linked by "and". An element name that is given is compared with "none" for a
    // text node, so a pattern that fits the empty text can find text nodes too.
    const auto fits = [&] (Place place)
    {
        const CwSTreeNodes::Node& node = nodes_[place];
        if (element.IsGiven () && !element.Matches (node.IsText () ? std::nullopt : given (node.text), failed))
            return false;
        if (attribute.IsGiven () && !hasAttribute (node))
            return false;
        if (!text.IsGiven ())
            return true;
        // Asking for the first child also makes one that the element so far only holds as a text
        // or number, so such elements are found like others.
        const Place first = nodes_.First (place);
        // Without a child this is the top level, which is a node as well, so it can be looked up
        // before the check. Only the first child counts: an element that begins with another
        // element does not fit, whatever texts follow.
        const CwSTreeNodes::Node& child = nodes_[first];
        return first != top && child.IsText () && text.Matches (given (child.text), failed);
    };

    std::vector<Handle> found;
    // The parent itself is not tested. Without FindRecursive only its children are visited; with
    // it, all below in document order, which is then the order of the result.
    for (Place place = nodes_.First (*above); place != top;
         place = flags & FindRecursive ? nodes_.Next (place, *above) : nodes_[place].next)
    {
        const bool isFound = fits (place);
        // Asked before the hit is stored: a failed expression gives no result at all, not the hits
        // found so far.
        if (failed)
            return std::nullopt;
        if (isFound)
            found.push_back (nodes_.HandleOf (place));
    }
    return checkCount (found.size (), criteria) ? std::optional (std::move (found)) : std::nullopt;
}

std::optional<std::vector<CwSTree::Handle>> CwSTree::InsertPath (std::string_view path, PathType pathType,
                                                                 Handle parent, const CwSMap* innerAttributes,
                                                                 const CwSMap* lastAttributes, bool testOnly)
{
    // Where the path has no parts, the loop does not run: the result is an empty list, and the
    // parent is not looked up.
    const std::vector<std::string> parts = splitTreePath (path, pathType);
    std::vector<Handle> handles;
    for (const std::string& part : parts)
    {
        // An empty part stands for a node named with a single blank, both in the search and for a
        // new node.
        const std::string_view name = part.empty () ? " " : std::string_view (part);
        const std::optional<Place> above = GetNode (parent);
        if (!above)
            return std::nullopt;
        // Place 0 means "none", so the place itself is the condition. Case does not matter here,
        // and of several children with that name the first is taken.
        if (const Place place = nodes_.FindNamed (*above, name).first)
            parent = nodes_.HandleOf (place);
        else if (testOnly)
            break;
        else
        {
            const std::optional<Handle> node = InsertNode (name, std::nullopt, parent);
            // Compares addresses, not names, so that in a path like `a|a` only the second part
            // counts as the last. Nodes that existed before keep their attributes; only new ones
            // get any.
            const CwSMap* const attributes = &part == &parts.back () ? lastAttributes : innerAttributes;
            // Nodes inserted by earlier steps stay in the tree when a later one fails.
            if (!node || (attributes && !SetAttrs (*node, *attributes)))
                return std::nullopt;
            parent = *node;
        }
        handles.push_back (parent);
    }
    return handles;
}
