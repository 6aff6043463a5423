// The version that Windows programs and libraries carry inside.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuFileInfo.h"
#include "files/CuPath.h"
#include "files/CuVersionResource.h"

namespace
{
// Four numbers of 16 bits.
CwSValue versionOf (std::uint64_t number)
{
    CwSValue value;
    value.SetVersion ({{number >> 48, number >> 32 & 0xFFFF, number >> 16 & 0xFFFF, number & 0xFFFF}});
    return value;
}

bool returnVersion (CwSCall& call, CuVersion4 CuStuff::FileVersion::*part)
{
    const std::string path = CwSPath (call, 0);
    if (call.checkOnly)
        return true;
    const auto version = CuStuff::GetFileVersion (path);
    if (version)
    {
        const auto& parts = ((*version).*part).parts;
        call.result.SetVersion ({{parts[0], parts[1], parts[2], parts[3]}});
    }
    return version.has_value ();
}

// The language in front of its code page, as the resource names its texts.
std::string idOf (const CuVersionResource::Translation& translation)
{
    constexpr CuSpec fourDigits = {4, CuSpec::Hexadecimal | CuSpec::ZeroFill};
    return CuFormat ("[*][*]", fourDigits, translation.language, fourDigits, translation.codePage);
}

// Nothing after a message, also where there are no translations.
std::optional<CuVersionResource> load (const std::string& path, int messageId)
{
    auto version = CuVersionResource::Load (path);
    if (version && !version->translations.empty ())
        return version;
    if (CuPathExists (path))
        platform::fail (platform::error::resourceTypeNotFound);
    CuFail (messageId,
            {"Fehler beim Abfragen erweiterter Informationen der Datei \"[*]\": [*]",
             "Couldn't retrieve extended information on file \"[*]\": [*]"},
            path, CuSysError ());
    return std::nullopt;
}
}

bool Func_GetFileVersion (CwSCall& call)
{
    return returnVersion (call, &CuStuff::FileVersion::file);
}

bool Func_GetProductVersion (CwSCall& call)
{
    return returnVersion (call, &CuStuff::FileVersion::product);
}

bool Func_GetFileInfoLangIds (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    CwSList& list = call.result.Create<CwSMultiSz> ();
    const auto version = call.checkOnly ? std::nullopt : load (path, 14683);
    if (version)
        for (const CuVersionResource::Translation& translation : version->translations)
            list.AddString (idOf (translation));
    return version || call.checkOnly;
}

bool Func_GetExtendedFileInfo (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    call.result = CwSMakeStruct ("ccExtendedFileInfo");
    const auto version = call.checkOnly ? std::nullopt : load (path, 14682);
    if (!version)
        return call.checkOnly;
    auto& info = call.result.Get<CwSStruct> ();
    info.SetMember ("vFileVersionNum", versionOf (version->fileVersion));
    info.SetMember ("vProductVersionNum", versionOf (version->productVersion));

    const std::string id = call.Text (1).empty () ? idOf (version->translations[0]) : std::string (call.Text (1));
    if (std::ranges::none_of (version->translations,
                              [&] (const auto& each) { return CuStrIEqual (idOf (each), id); }))
    {
        CuFail (0,
                {"Die Datei enthält keine Texte für die Sprache [*]",
                 "File contains no localized text for language id [*]"},
                id);
        return CuFail (14682,
                       {"Fehler beim Abfragen erweiterter Informationen der Datei \"[*]\": [*]",
                        "Couldn't retrieve extended information on file \"[*]\": [*]"},
                       path, CuSysError (platform::error::resourceTypeNotFound, ""));
    }
    if (const CuNameValueList* const texts = version->texts.Find (id))
        for (const char* const name :
             {"FileDescription", "CompanyName", "Comments", "LegalCopyright", "LegalTrademarks", "FileVersion",
              "InternalName", "OriginalFilename", "ProductName", "ProductVersion", "PrivateBuild", "SpecialBuild"})
            info.SetMember (std::string ("s") + name, CwSValue::String (texts->Get (name).value_or ("")));
    return true;
}
