// Trees as texts: one for people, two in the manner of XML, and the compact one that can be read back.
#include "script/value/CwSTree.h"

#include "base/CuBytePrint.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "base/CuStrBuf.h"

#include <algorithm>
#include <memory>

namespace
{
// Writes trees as text and reads the compact form back. All output goes through one walk in
// document order, which calls back when it enters and leaves a node; the writers differ only in
// what they do there. The compact form encloses the attributes and the children of each node in
// braces, so the reader needs no more than a stack of open parents. Neither direction recurses, so
// the depth of a tree does not use up the call stack.
constexpr auto top = CwSTreeNodes::top;
using Place = CwSTreeNodes::Place;
using Attribute = CwSTreeNodes::Attribute;

// Calls `enter` for a node, or for all roots, in document order, and `leave` for each when all below it are done. What
// is below a node is left out when `enter` says so.
template <class Enter, class Leave>
void walk (const CwSTreeNodes& nodes, Place start, Enter enter, Leave leave)
{
    std::size_t depth = 0;
    // With the top level as start, all roots are walked one after the other, and an empty tree
    // ends the loop at once. Any other start is entered itself, but not its siblings.
    for (Place place = start == top ? nodes.First (top) : start; place != top;)
    {
        // `First` is asked only after `enter` agreed. It also makes a child that is only held as a
        // text or number, so the callbacks see it as a node.
        if (enter (place, depth) && nodes.First (place))
        {
            place = nodes.First (place);
            ++depth;
            continue;
        }
        // Climbs until there is a next sibling. For a root `a` with the only child `b`, this
        // leaves `b` at depth 1 and then `a` at depth 0. Nodes that were not descended into are
        // left too.
        while (true)
        {
            leave (place, depth);
            // Must come before the siblings, or a walk over one branch would go on into the next.
            if (place == start)
                return;
            if (const Place next = nodes[place].next)
            {
                place = next;
                break;
            }
            place = nodes[place].parent;
            // Roots have depth 0, so the walk has to end before the depth is reduced; it is
            // unsigned and would wrap around.
            if (place == top)
                return;
            --depth;
        }
    }
}

class Writer
{
public:
    Writer (const CwSTreeNodes& nodes, std::size_t indent) noexcept : nodes_ (nodes), indent_ (indent) {}

    // One line for each node, with texts in quotes and names without, so that they can be told
    // apart: `a (x = "1" y = "2")`.
    std::string Text (Place start)
    {
        walk (
            nodes_, start,
            [&] (Place place, std::size_t depth)
            {
                const CwSTreeNodes::Node& node = nodes_[place];
                Indent (depth);
                if (node.IsText ())
                    Quoted (node.text.View ());
                else
                    out_.Append (node.text.View ());
                for (const Attribute* each = node.attributes; each; each = each->next)
                {
                    out_.Append (each == node.attributes ? " (" : " ");
                    out_.Append (each->name.View ());
                    out_.Append (" = ");
                    Quoted (each->value.View ());
                }
                out_.Append (node.attributes ? ")\n" : "\n");
                return true;
            },
            [] (Place, std::size_t) {});
        // Each node ended its line itself, so the last line break is one too many.
        out_.TrimRight ();
        return out_.Detach ();
    }

    std::string Xml (Place start, bool escape)
    {
        escape_ = escape;
        walk (
            nodes_, start, [&] (Place place, std::size_t depth) { return OpenTag (place, depth); },
            [&] (Place place, std::size_t depth)
            {
                // OpenTag has already closed an element that fits on one line, and a text has no
                // tag. Both come here as well, because the walk leaves every node it entered.
                if (!IsOnOneLine (place))
                    CloseTag (place, depth);
            });
        return out_.Detach ();
    }

private:
    // Whoever reads a text does not follow it further to the right, but a very deep tree, or an indentation that a
    // script got wrong, must not fill the memory.
    void Indent (std::size_t depth)
    {
        // The depth is limited before it is multiplied, the product once more: depth 600 with an
        // indentation of 20 would be 12000 blanks and gets 10000.
        out_.AppendFill (std::min<std::size_t> (std::min<std::size_t> (depth, 1000) * indent_, 10'000), ' ');
    }
    void Quoted (std::string_view text)
    {
        out_.AppendChar ('"');
        out_.Append (text);
        out_.AppendChar ('"');
    }

    // True without children, or with a single text. OpenTag and the callback for leaving must
    // decide by this same rule, or closing tags would be missing or doubled.
    bool IsOnOneLine (Place place) const noexcept
    {
        const Place child = nodes_.First (place);
        return !child || (nodes_[child].IsText () && !nodes_[child].next);
    }
    void Value (std::string_view text) { escape_ ? out_.AppendHtml (text, false) : out_.Append (text); }
    // The line break comes before a line, not after it, so the result does not end with one.
    void StartLine (std::size_t depth)
    {
        if (!out_.IsEmpty ())
            out_.AppendChar ('\n');
        Indent (depth);
    }

    // Returns true only where the children get lines of their own and the walk has to descend.
    // Otherwise the whole node is written here: `<a />` or `<a>text</a>`.
    bool OpenTag (Place place, std::size_t depth)
    {
        const CwSTreeNodes::Node& node = nodes_[place];
        const Place first = nodes_.First (place);
        StartLine (depth);
        if (node.IsText ())
        {
            Value (node.text.View ());
            return false;
        }
        out_.AppendChar ('<');
        out_.Append (node.text.View ());
        for (const Attribute* each = node.attributes; each; each = each->next)
        {
            out_.AppendChar (' ');
            out_.Append (each->name.View ());
            out_.Append ("=\"");
            Value (each->value.View ());
            out_.AppendChar ('"');
        }
        out_.Append (first ? ">" : " />");
        if (!IsOnOneLine (place))
            return true;
        if (first)
        {
            // The only child is written as part of its parent's line, so the walk must not visit
            // it again; the result below sees to that.
            Value (nodes_[first].text.View ());
            EndTag (place);
        }
        return false;
    }

    void CloseTag (Place place, std::size_t depth)
    {
        StartLine (depth);
        EndTag (place);
    }

    void EndTag (Place place)
    {
        out_.Append ("</");
        out_.Append (nodes_[place].text.View ());
        out_.AppendChar ('>');
    }

    const CwSTreeNodes& nodes_;
    std::size_t indent_;
    bool escape_ = false;
    CuStrVar out_;
};

void appendCompact (std::string& out, std::string_view text)
{
    constexpr std::string_view digits = "0123456789abcdef";
    out += '"';
    for (const char c : text)
        if (c == '"' || c == '\\')
            (out += '\\') += c;
        else if (c > 0 && c < 0x10)
            (out += "\\0") += digits[static_cast<unsigned char> (c)];
        else
            out += c;
    out += '"';
}

// nodes      = "{" { ( "N" | "T" ) quoted attributes nodes } "}"
// attributes = "{" { quoted quoted } "}"
class Reader
{
public:
    Reader (std::string_view text, CwSTree& tree) noexcept : text_ (text), tree_ (tree) {}

    bool Read ()
    {
        // An empty text is a valid tree without nodes, just like `{}`.
        if (text_.empty ())
            return true;
        if (!Take ('{'))
            return false;
        // The innermost open node is at the end; handle 0 is the level above the roots. In
        // `{N"a"{}{T"b"{}{}}}` the stack grows to 0, a, b, and the last three braces empty it
        // again.
        std::vector<CwSTree::Handle> parents {0};
        while (!parents.empty ())
        {
            if (Take ('}'))
            {
                parents.pop_back ();
                continue;
            }
            const std::optional<CwSTree::Handle> node = ReadNode (parents.back ());
            if (!node || !Take ('{'))
                return false;
            parents.push_back (*node);
        }
        // Anything behind the brace that closes the roots makes the text invalid.
        return text_.empty ();
    }

private:
    bool Take (char c) noexcept
    {
        if (!text_.starts_with (c))
            return false;
        text_.remove_prefix (1);
        return true;
    }

    std::optional<CwSTree::Handle> ReadNode (CwSTree::Handle parent)
    {
        const bool isElement = Take ('N');
        if ((!isElement && !Take ('T')) || !ReadQuoted (first_))
            return std::nullopt;
        // The node must be inserted before its attributes are read, since they use the same buffer
        // for their names.
        const std::optional<CwSTree::Handle> node = isElement ? tree_.InsertNode (first_, std::nullopt, parent)
                                                              : tree_.InsertNode (std::nullopt, first_, parent);
        if (!node || !Take ('{'))
            return std::nullopt;
        // Most compact nodes without attributes end here, with no need to build a map for them.
        if (Take ('}'))
            return node;
        CwSPair attributes;
        while (!Take ('}'))
        {
            if (!ReadQuoted (first_) || !ReadQuoted (second_))
                return std::nullopt;
            attributes.SetString (first_, second_);
        }
        return tree_.SetAttrs (*node, attributes) ? node : std::nullopt;
    }

    bool ReadQuoted (std::string& result)
    {
        result.clear ();
        if (!Take ('"'))
            return false;
        while (!text_.empty () && text_[0] != '"')
        {
            std::size_t used = 1;
            char c = text_[0];
            // Has to be tested before the hex code. A backslash followed by `09` is written as
            // `\\09`; this takes the pair as one backslash and leaves `09` as plain digits. An
            // escaped quotation mark is consumed here too, so the loop does not see it as the end.
            if (c == '\\' && text_.size () > 1 && (text_[1] == '"' || text_[1] == '\\'))
                c = text_[used++];
            else if (const auto code = c == '\\' ? CuReadHexByte (text_.substr (1)) : std::nullopt)
            {
                c = *code;
                used = 3;
            }
            if (c != 0) // which no text can hold
                result += c;
            text_.remove_prefix (used);
        }
        // Fails when the text ended before its closing quotation mark.
        return Take ('"');
    }

    // What is still to be read; everything that was accepted is cut off at the front.
    std::string_view text_;
    CwSTree& tree_;
    std::string first_, second_;
};
}

std::optional<std::string> CwSTree::PlainString (Handle start, std::size_t indent, Format format) const
{
    const std::optional<Place> place = GetNode (start);
    if (!place)
        return std::nullopt;
    Writer writer (nodes_, indent);
    // Both XML formats take the same way; only Format::Xml has texts and attribute values escaped.
    return format == Format::Text ? writer.Text (*place) : writer.Xml (*place, format == Format::Xml);
}

std::optional<std::string> CwSTree::GetText () const
{
    std::string text = "{";
    walk (
        nodes_, top,
        [&] (Place place, std::size_t)
        {
            const CwSTreeNodes::Node& node = nodes_[place];
            text += node.IsText () ? 'T' : 'N';
            appendCompact (text, node.text.View ());
            text += '{';
            for (const Attribute* each = node.attributes; each; each = each->next)
            {
                appendCompact (text, each->name.View ());
                appendCompact (text, each->value.View ());
            }
            // Closes the attributes and opens the children; the brace that ends them is written
            // when the walk leaves the node. Each node thus has both pairs, even when they are
            // empty, as the reader demands.
            text += "}{";
            return true;
        },
        [&] (Place, std::size_t) { text += '}'; });
    return text + '}';
}

// The caller owns the returned tree. An invalid text gives a null pointer, and what was built up
// to the error is deleted with the unique_ptr.
CwSTree* CwSTree::ParseTreeValue (std::string_view text)
{
    auto tree = std::make_unique<CwSTree> ();
    bool valid = false;
    {
        // Lives only in this block, while the tree is read. The single message below must come
        // after its end, so that the caller gets one report on the whole value.
        const CuMsgSuppress quiet;
        valid = Reader (text, *tree).Read ();
    }
    if (valid)
        return tree.release ();
    CuFail (15914, {"Ungültiger Baum-Wert \"[*]\"", "Invalid tree value \"[*]\""}, text);
    return nullptr;
}
