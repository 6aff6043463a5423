#include "script/extension/CwSListing.h"

#include "base/CuChars.h"
#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "script/catalogue/CwSSignature.h"
#include "script/extension/CwSExtensions.h"
#include "script/extension/CwScriptExtDll.h"
#include "script/value/CwSStructMan.h"

// A line that stands in the list as soon as something is below it.
class CwSListing::Node
{
public:
    Node (const Add& add, std::string text, Item parent) : add_ (add), text_ (std::move (text)), parent_ (parent) {}
    Node (std::string text, Node& parent) : add_ (parent.add_), text_ (std::move (text)), above_ (&parent) {}

    std::optional<Item> Get ()
    {
        if (item_)
            return item_;
        const std::optional<Item> parent = above_ ? above_->Get () : parent_;
        return item_ = parent ? add_ (text_, *parent) : std::nullopt;
    }

private:
    const Add& add_;
    std::string text_;
    Item parent_ = 0;
    Node* above_ = nullptr;
    std::optional<Item> item_;
};

bool CwSListing::ListFuncDecl (const CwSFuncDef& record, Item parent)
{
    if (record.flags & CwSFuncDef::Hidden)
        return true;
    const CwSSignature& signature = CwSSignature::Of (record);
    std::string text = "FUNCTION ";
    if (signature.receiver.Type () != CwSType::Void)
        (text += signature.receiver.GetName ()) += '.';
    (text += record.name) += " (";
    std::string_view separator;
    for (const CwSParam& parameter : signature.params)
        CuAppendFormat (text, "[*][*] AS [*][*]", std::exchange (separator, ", "),
                        parameter.name.empty () ? "x" : parameter.name, parameter.isMandatory ? "" : "OPTIONAL ",
                        parameter.type.GetName ());
    if (signature.isOpen)
        (text += separator) += "...";
    text += ')';
    if (signature.result.Type () != CwSType::Void)
        (text += " AS ") += signature.result.GetName ();
    return add_ (NormalizeTypeWordCase (std::move (text)), parent).has_value ();
}

bool CwSListing::ListVarDecl (std::string_view name, CwSTypeDesc type, Item parent)
{
    return add_ (NormalizeTypeWordCase (CuFormat ("DIM [*] AS [*]", name, type.GetName ())), parent).has_value ();
}

bool CwSListing::ListStructDecl (CwSTypeDesc type, Item parent)
{
    const auto node = add_ (NormalizeTypeWordCase (type.GetName ()), parent);
    if (!node)
        return false;
    for (const CwSMember& member : type.Detail ().members)
        if (!add_ (NormalizeTypeWordCase (CuFormat ("[*] AS [*]", member.name, member.type.GetName ())), *node))
            return false;
    return true;
}

bool CwSListing::ListDeclarations (const CwSExtensions& extensions, const CwSStructMan& structs, Item hostParent,
                                   Item libraryParent)
{
    const auto below = [] (Node& node, auto list)
    {
        const auto parent = node.Get ();
        return parent && list (*parent);
    };
    Node host (add_, "Program Velantis", hostParent), functions ("Functions", host), constants ("Constants", host);
    for (const CwScriptExt* const extension : extensions.Attached ())
    {
        for (const CwSFuncDef& record : extension->Functions ())
        {
            CwSSignature::Of (record, extension->Structs ());
            if (!(record.flags & CwSFuncDef::Hidden) &&
                !below (functions, [&] (Item parent) { return ListFuncDecl (record, parent); }))
                return false;
        }
        for (const CwSConstDef& record : extension->Constants ())
            if (!below (constants,
                        [&] (Item parent) { return ListVarDecl (record.name, record.value.Type (), parent); }))
                return false;
    }

    for (const auto& library : extensions.Libraries ())
    {
        if (!library->IsLoaded ())
        {
            if (!add_ (CuFormat ({"Die Bibliothek \"[*]\" konnte nicht geladen werden: [*]",
                                  "Couldn't load library \"[*]\": [*]"},
                                 library->Name (), CuSysError (library->Error (), "LoadLibrary")),
                       libraryParent))
                return false;
            continue;
        }
        Node node (add_, library->Name (), libraryParent), ownFunctions ("Functions", node),
            ownConstants ("Constants", node), ownStructs ("Structs", node);
        if (!node.Get ())
            return false;
        for (const CwSFuncDef& record : library->Functions ())
            if (!(record.flags & CwSFuncDef::Hidden) &&
                !below (ownFunctions, [&] (Item parent) { return ListFuncDecl (record, parent); }))
                return false;
        for (const CwSExtConstant& constant : library->Constants ())
            if (!below (ownConstants,
                        [&] (Item parent) { return ListVarDecl (constant.name, constant.type, parent); }))
                return false;
        for (const CwSStructMan::Record& record : structs.Structs ())
            if (CuStrIEqual (record.origin, library->Name ()) &&
                !below (ownStructs, [&] (Item parent) { return ListStructDecl (record.type, parent); }))
                return false;
    }
    return true;
}

std::string NormalizeTypeWordCase (std::string text)
{
    const auto isCapital = [&] (std::size_t i)
    { return i < text.size () && CuIsWordChar (text[i]) && CuToUpper (text[i]) == text[i]; };
    for (std::size_t i = 0; i < text.size (); ++i)
    {
        if (!CuIsWordChar (text[i]))
            continue;
        const bool isInCapitals = isCapital (i) && isCapital (i + 1);
        while (++i < text.size () && CuIsWordChar (text[i]))
            if (isInCapitals)
                text[i] = CuToLower (text[i]);
    }
    return text;
}
