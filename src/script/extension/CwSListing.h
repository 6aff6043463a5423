// Lists the functions, constants and structures that scripts can use, as declarations for people.
#pragma once

#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSTypeDesc.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

class CwSExtensions;
class CwSStructMan;

class CwSListing
{
public:
    using Item = std::int64_t;

    // Takes a line below another one and gives its handle; nothing ends the listing.
    using Add = std::function<std::optional<Item> (std::string_view text, Item parent)>;

    explicit CwSListing (Add add) : add_ (std::move (add)) {}

    bool ListFuncDecl (const CwSFuncDef& record, Item parent); // leaves hidden ones out
    bool ListVarDecl (std::string_view name, CwSTypeDesc type, Item parent);
    bool ListStructDecl (CwSTypeDesc type, Item parent);

    // What the host adds, and what extension libraries do.
    bool ListDeclarations (const CwSExtensions& extensions, const CwSStructMan& structs, Item hostParent,
                           Item libraryParent);

private:
    class Node;

    Add add_;
};

// Words in capitals get small letters behind the first one: "LIST OF STRING" is "List Of String".
std::string NormalizeTypeWordCase (std::string text);
