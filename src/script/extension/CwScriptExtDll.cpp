#include "script/extension/CwScriptExtDll.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuFileInfo.h"
#include "platform/text.h"
#include "script/extension/CwSExtType.h"
#include "script/value/CwSStructMan.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>

namespace
{
constexpr int loadId = 14704;

template <class Function>
Function* find (const platform::Library& library, std::string_view name)
{
    return reinterpret_cast<Function*> (library.find (name));
}

const QtzExtInfo* infoOf (const platform::Library& library, std::string_view path)
{
    const auto getInfo = find<QtzGetInfoFunction> (library, "QtzGetInfo");
    const QtzExtInfo* const info = getInfo ? getInfo () : nullptr;
    if (!info)
    {
        CuFail (loadId,
                {"Die Datei \"[*]\" ist keine gültige QTZ-Erweiterungs-DLL.",
                 "File \"[*]\" is not a valid QTZ extension DLL."},
                path);
        return nullptr;
    }
    if (info->size < offsetof (QtzExtInfo, flags) || info->magic != QtzExtInfo::Magic)
    {
        CuFail (loadId,
                {"Die QTZ-Erweiterungs-DLL \"[*]\" ist veraltet; bitte ersetzen Sie sie durch eine neuere Version.",
                 "QTZ extension DLL \"[*]\" is outdated; please replace it by a newer version."},
                path);
        return nullptr;
    }
    return CuStuff::CheckFileVersion (path, info->version, 2, 5, 14732) ? info : nullptr;
}

bool has (const QtzExtInfo& info, std::uint32_t flag)
{
    return info.version >= 4 && info.size >= sizeof (QtzExtInfo) && (info.flags & flag);
}

// Parameters that a call may leave out stand behind the others.
bool checkParameters (const char* function, std::string_view signature, const CwSStructMan& structs)
{
    for (bool hadOptional = false; !signature.empty () && signature != ".";)
    {
        const std::string_view rest = signature;
        const std::optional<CwSParam> parameter = ParseSignatureParam (signature, &structs);
        if (!parameter || (parameter->isMandatory && hadOptional))
            return CuFail (14601,
                           {"Ungültige Parameterdefinition in der Funktion \"[*]\" bei \"[*]\".",
                            "Invalid parameter definition in function \"[*]\" at \"[*]\" ."},
                           function, rest);
        hadOptional |= !parameter->isMandatory;
    }
    return true;
}

// The text of a block that the library has made.
std::optional<std::string> takeText (void* block, bool isWide)
{
    if (!block)
        return std::nullopt;
    std::string text = isWide ? platform::fromUtf16 (static_cast<const char16_t*> (block))
                              : std::string (static_cast<const char*> (block));
    std::free (block);
    return text;
}
}

CwScriptExtDll::CwScriptExtDll (std::string_view path, platform::ErrorCode error)
    : name_ (CuStuff::SplitDirFile (path).file), path_ (path), error_ (error)
{
}

CwScriptExtDll::~CwScriptExtDll ()
{
    if (!library_)
        return;
    if (const auto detach = find<QtzCallFunction> (*library_, "QtzPreDetach"))
    {
        QtzCallInfo info {.size = sizeof (QtzCallInfo)};
        detach (&info);
    }
}

std::unique_ptr<CwScriptExtDll> CwScriptExtDll::Read (std::string_view path,
                                                      std::shared_ptr<platform::Library> library,
                                                      CwSStructMan& structs)
{
    const QtzExtInfo* const info = infoOf (*library, path);
    if (!info)
        return nullptr;
    auto dll = std::make_unique<CwScriptExtDll> (path, platform::error::none);
    if (dll->Import (*info, structs))
    {
        dll->library_ = std::move (library);
        for (CwSExtFunction& function : dll->functions_)
            function.library = dll->library_.get ();
        return dll;
    }
    CuFail (0,
            {"Die QTZ-Erweiterungs-DLL \"[*]\" kann nicht verwendet werden.",
             "QTZ extension DLL \"[*]\" cannot be used."},
            path);
    return nullptr;
}

bool CwScriptExtDll::Import (const QtzExtInfo& info, CwSStructMan& structs)
{
    if (info.version >= 4 && !has (info, QtzExtInfo::Is64Bit))
        return CuFail (loadId,
                       {"Eine DLL mit 32-Bit-Architektur kann nicht von einem 64-Bit-Programm geladen werden.",
                        "A DLL with 32 bit architecture cannot be loaded by a 64 bit program."});
    hasWideTexts_ = has (info, QtzExtInfo::WideTexts);
    if (!std::ranges::all_of (std::span (info.structs, info.structCount),
                              [&] (const QtzExtStruct& record) { return ReadStruct (record); }) ||
        !AddStructs (structs))
        return false;
    switch (info.version)
    {
    case 2: return ReadRecords<CwSExtTypeV2> (info, structs);
    case 3: return ReadRecords<CwSExtTypeV3> (info, structs);
    default: return ReadRecords<CwSExtTypeV4> (info, structs);
    }
}

// Type codes, each with a name in quotes behind it.
bool CwScriptExtDll::ReadStruct (const QtzExtStruct& record)
{
    std::vector<CwSMember> members;
    for (std::string_view text = record.members; !text.empty ();)
    {
        const auto type = CwSTypeDesc::ParseCode (text);
        const std::size_t end = text.find ('\'', 1);
        if (!type || !text.starts_with ('\'') || end == text.npos || end == 1)
            return CuFail (
                loadId,
                {"Das Element #[*] der Struktur \"[*]\" ist ungültig.", "Element #[*] of struct \"[*]\" is invalid."},
                members.size () + 1, record.name);
        members.push_back ({text.substr (1, end - 1), *type});
        text.remove_prefix (end + 1);
    }
    if (members.empty ())
        return CuFail (
            loadId,
            {"Die Struktur \"[*]\" enthält keine Elemente.", "Struct \"[*]\" is does not contain any element."},
            record.name);
    structs_.push_back (CwSTypeDesc::InitStruct (record.name, members));
    return true;
}

bool CwScriptExtDll::AddStructs (CwSStructMan& structs) const
{
    for (CwSTypeDesc type : structs_)
    {
        if (!type.Resolve (structs))
            return false;
        const auto known = structs.FindStruct (type.Detail ().name);
        if (!known)
            structs.AddStruct (type, name_);
        else if (!CuStrIEqual (known->GetCode (), type.GetCode ()))
            return CuFail (loadId,
                           {"Die Struktur \"[*]\" ist bereits mit anderem Inhalt deklariert",
                            "Struct \"[*]\" is already declared with different content"},
                           type.Detail ().name);
    }
    return true;
}

template <class Type>
bool CwScriptExtDll::ReadRecords (const QtzExtInfo& info, const CwSStructMan& structs)
{
    functions_ = std::vector<CwSExtFunction> (info.functionCount);
    for (std::uint32_t i = 0; i < info.functionCount; ++i)
    {
        const auto& record = static_cast<const QtzExtFunction<Type>*> (info.functions)[i];
        CwSExtFunction& function = functions_[i];
        const auto result = InitFromExtDesc (record.result, structs);
        if (!result)
            return CuFail (
                0, {"Ungültiger Rückgabewert der Funktion \"[*]\".", "Invalid return value of function \"[*]\"."},
                record.name);
        function.name = record.name;
        function.result = function.receiver = "Vo"; // the signature below says it
        function.signature = record.signature ? record.signature : "";
        // None is allowed where scripts may not use the system, whatever it says of itself.
        function.flags = (record.flags & ~CwSFuncDef::Unrestricted) | CwSFuncDef::InLibrary;
        function.exportName = record.exportName ? record.exportName : record.name;
        function.encoding = has (info, QtzExtInfo::HasEncoding) ? info.encoding : nullptr;
        function.ownSignature.result = *result;
        if (!checkParameters (function.name, function.signature, structs) ||
            !function.ownSignature.ReadParams (function.signature, &structs))
            return false;
        function.compiled = &function.ownSignature;
    }
    functionIndex_ = CwSNameIndex<CwSExtFunction> (functions_);

    constants_ = std::vector<CwSExtConstant> (info.constantCount);
    for (std::uint32_t i = 0; i < info.constantCount; ++i)
    {
        const auto& record = static_cast<const QtzExtConstant<Type>*> (info.constants)[i];
        const auto type = InitFromExtDesc (record.type, structs);
        if (!type)
            return CuFail (0,
                           {"Ungültiger Datentyp der Konstanten \"[*]\".", "Invalid data type of constant \"[*]\"."},
                           record.name);
        constants_[i] = {record.name, *type, record.getter ? record.getter : record.name, {}};
    }
    constantIndex_ = CwSNameIndex<CwSExtConstant> (constants_);
    return true;
}

const CwSValue* CwScriptExtDll::GetValue (const CwSExtConstant& constant) const
{
    if (constant.value)
        return &*constant.value;
    const std::string getter = std::string (constant.getter) + (hasWideTexts_ ? "W" : "");
    const auto get = find<QtzConstantFunction> (*library_, getter);
    if (!get)
    {
        CuFail (14713,
                {"Der Wert der Konstanten \"[*]\" kann nicht ermittelt werden, da die QTZ-Erweiterungs-DLL keine "
                 "Funktion "
                 "mit dem Namen \"[*]\" exportiert.",
                 "Value of constant \"[*]\" cannot be retrieved, as the QTZ extension DLL does not export a function "
                 "with name \"[*]\"."},
                constant.name, getter);
        return nullptr;
    }
    const auto text = takeText (get (constant.name), hasWideTexts_);
    CwSValue value = text ? CwSValue::String (*text) : CwSValue ();
    if (!CwSValue::ConvertToType (ConvParseText, value, constant.type))
        return nullptr;
    return &constant.value.emplace (std::move (value));
}
