// Reads JSON straight into the nodes of a tree; how they stand for the values is said at CwSTree::JsonParse.
//
// value   = object | array | string | number | "true" | "false" | "null"
// object  = "{" [ string ":" value { "," string ":" value } [ "," ] ] "}"
// array   = "[" [ value { "," value } [ "," ] ] "]"
//
// More is accepted than the grammar of JSON has: the words in any case, control characters in strings, a comma before a
// closing bracket, leading zeros. Whole numbers that take more than 64 bits are read as FLOAT.
#pragma once

#include "base/CuText.h"
#include "script/value/CwSTreeNodes.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

class CwSValueScanner
{
public:
    // Nodes without anything in them yet.
    explicit CwSValueScanner (CwSTreeNodes& nodes) : nodes_ (nodes), elementName_ (nodes.StoreName ("elem")) {}

    // False after a message with the line and the column. Without a value in it, the text makes an empty element.
    bool ParseDocument (std::string_view text);

private:
    using Place = CwSTreeNodes::Place;

    using Type = CwSTreeNodes::JsonType;

    struct Location
    {
        std::size_t line, column;
    };

    void SkipWhite () noexcept;
    bool Take (char c) noexcept;
    Location Here () const noexcept;
    std::string Excerpt () const;
    bool Fail (const CuText& reason);
    bool FailSince (const Location& start, const CuText& reason);

    bool ScanToken (Place element); // reads a value into the element
    bool ScanNested (Place element, Type type);
    bool ScanMemberName (CwSTreeNodes::Text& name);
    bool ScanNumber (Place element);
    bool ScanWord (Place element);
    bool ParseString (std::string_view& text); // good until the next one
    bool ParseEscapes (const Location& start);
    bool ParseEscape (char c);

    CwSTreeNodes& nodes_;
    CwSTreeNodes::Text elementName_;

    const char* at_ = nullptr;
    const char* end_ = nullptr;
    const char* lineStart_ = nullptr;
    std::size_t line_ = 1;
    std::string unescaped_;
};
