// Which system and languages this is, and whether it is among those that something is meant for.
#include "base/CuFail.h"
#include "platform/locale.h"
#include "platform/machine/machine.h"
#include "platform/system.h"
#include "platform/text.h"
#include "script/builtins/common.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "settings/CwReg.h"
#include "system/CuIdentity.h"
#include "system/CuOsSpec.h"
#include "system/CuOsVersion.h"
#include "system/CuPrivileges.h"
#include "system/CuSystemInfo.h"
#include "text/CuLanguageList.h"

#include <algorithm>
#include <iterator>

namespace
{
constexpr std::int64_t familySize = 1000;

// The names of the editions, by their numbers.
struct Edition
{
    std::uint32_t number;
    const char* name;
};

constexpr Edition editions[] = {{1, "Ultimate"},
                                {2, "Home Basic"},
                                {3, "Home Premium"},
                                {4, "Enterprise"},
                                {5, "Home Basic N"},
                                {6, "Business"},
                                {7, "Server Standard"},
                                {8, "Server Datacenter (full installation)"},
                                {9, "Windows Small Business Server"},
                                {10, "Server Enterprise (full installation)"},
                                {11, "Starter"},
                                {12, "Server Datacenter (core installation)"},
                                {13, "Server Standard (core installation)"},
                                {14, "Server Enterprise (core installation)"},
                                {15, "Server Enterprise for Itanium-based Systems"},
                                {16, "Business N"},
                                {17, "Web Server (full installation)"},
                                {18, "HPC Edition"},
                                {19, "Windows Storage Server 2008 R2 Essentials"},
                                {20, "Storage Server Express"},
                                {21, "Storage Server Standard"},
                                {22, "Storage Server Workgroup"},
                                {23, "Storage Server Enterprise"},
                                {24, "Windows Server 2008 for Windows Essential Server Solutions"},
                                {25, "Small Business Server Premium"},
                                {26, "Home Premium N"},
                                {27, "Enterprise N"},
                                {28, "Ultimate N"},
                                {29, "Web Server (core installation)"},
                                {30, "Windows Essential Business Server Management Server"},
                                {31, "Windows Essential Business Server Security Server"},
                                {32, "Windows Essential Business Server Messaging Server"},
                                {33, "Server Foundation"},
                                {34, "Windows Home Server 2011"},
                                {35, "Windows Server 2008 without Hyper-V for Windows Essential Server Solutions"},
                                {36, "Server Standard without Hyper-V"},
                                {37, "Server Datacenter without Hyper-V (full installation)"},
                                {38, "Server Enterprise without Hyper-V (full installation)"},
                                {39, "Server Datacenter without Hyper-V (core installation)"},
                                {40, "Server Standard without Hyper-V (core installation)"},
                                {41, "Server Enterprise without Hyper-V (core installation)"},
                                {42, "Microsoft Hyper-V Server"},
                                {43, "Storage Server Express (core installation)"},
                                {44, "Storage Server Standard (core installation)"},
                                {45, "Storage Server Workgroup (core installation)"},
                                {46, "Storage Server Enterprise (core installation)"},
                                {47, "Starter N"},
                                {48, "Pro"},
                                {49, "Pro N"},
                                {50, "Windows Small Business Server 2011 Essentials"},
                                {51, "Server For SB Solutions"},
                                {52, "Server Solutions Premium"},
                                {53, "Server Solutions Premium (core installation)"},
                                {55, "Server For SB Solutions EM"},
                                {56, "Windows MultiPoint Server"},
                                {59, "Windows Essential Server Solution Management"},
                                {60, "Windows Essential Server Solution Additional"},
                                {61, "Windows Essential Server Solution Management SVC"},
                                {62, "Windows Essential Server Solution Additional SVC"},
                                {63, "Small Business Server Premium (core installation)"},
                                {64, "Server Hyper Core V"},
                                {66, "Not supported"},
                                {67, "Not supported"},
                                {68, "Not supported"},
                                {69, "Not supported"},
                                {70, "Enterprise E"},
                                {71, "Not supported"},
                                {72, "Enterprise Evaluation"},
                                {76, "Windows MultiPoint Server Standard (full installation)"},
                                {77, "Windows MultiPoint Server Premium (full installation)"},
                                {79, "Server Standard (evaluation installation)"},
                                {80, "Server Datacenter (evaluation installation)"},
                                {84, "Enterprise N Evaluation"},
                                {95, "Storage Server Workgroup (evaluation installation)"},
                                {96, "Storage Server Standard (evaluation installation)"},
                                {98, "Home N"},
                                {99, "Home China"},
                                {100, "Home Single Language"},
                                {101, "Home"},
                                {103, "Professional with Media Center"},
                                {104, "Mobile"},
                                {121, "Education"},
                                {122, "Education N"},
                                {123, "IoT Core"},
                                {125, "Enterprise 2015 LTSB"},
                                {126, "Enterprise 2015 LTSB N"},
                                {129, "Enterprise 2015 LTSB Evaluation"},
                                {130, "Enterprise 2015 LTSB N Evaluation"},
                                {131, "IoT Core Commercial"},
                                {133, "Mobile Enterprise"},
                                {161, "Pro for Workstations"},
                                {162, "Pro for Workstations N"}};

std::span<const CwSValue> numbersOf (const CwSCall& call, std::size_t i)
{
    return std::as_const (call[i].Get<CwSList> ()).Values ();
}

// Systems as scripts have them: a range in each element, its first system in the low 16 bits and its last in the high
// ones. Before them can stand the mark and a set of architectures.
struct OsList
{
    int architectures = CuArchitecture::Any;
    bool namesArchitectures = false;
    std::vector<CuOsRange> ranges;
};

OsList osListOf (const CwSCall& call, std::size_t i)
{
    OsList list;
    std::span<const CwSValue> numbers = numbersOf (call, i);
    if (numbers.size () >= 3 && numbers[0].GetInteger () == CwSOsLangDlgArgs::architectureMark)
    {
        list.architectures = static_cast<int> (numbers[1].GetInteger ());
        list.namesArchitectures = true;
        numbers = numbers.subspan (2);
    }
    for (const CwSValue& number : numbers)
        list.ranges.push_back ({static_cast<std::uint16_t> (number.GetInteger ()),
                                static_cast<std::uint16_t> (number.GetInteger () >> 16)});
    return list;
}

CwSList& makeNumberList (CwSCall& call)
{
    return call.result.Create<CwSList> (CwSTypeDesc::InitList (CwSType::Integer));
}

// Of a language's number the lower 10 bits tell the language, the others the country.
std::int64_t partOf (int language, bool country)
{
    return country ? language >> 10 & 0x3F : language & 0x3FF;
}

CwSValue versionOf (const CuOsRecord& system)
{
    CwSValue version;
    version.SetVersion ({{system.major, system.minor, system.build, 0}});
    return version;
}
}

// ---- This system

bool Func_GetOs (CwSCall& call)
{
    const std::int64_t code = call.checkOnly ? 0 : CuOsInfo ().code;
    return call.Return (call.Bool (0) ? code : code - code % familySize);
}

bool Func_GetOsVer (CwSCall& call)
{
    if (!call.checkOnly)
        call.result = versionOf (CuOsInfo ());
    return true;
}

bool Func_GetOsServicePack (CwSCall& call)
{
    return call.Return (call.checkOnly ? std::string () : CuOsInfo ().servicePack);
}

bool Func_GetOsProductInfo (CwSCall& call)
{
    return call.Return (call.checkOnly ? 0 : static_cast<std::int64_t> (CuOsInfo ().productType));
}

bool Func_GetProcessorBits (CwSCall& call)
{
    return call.Return (call.checkOnly ? 0 : static_cast<std::int64_t> (CuOsInfo ().processorBits));
}

bool Func_GetExtendedOsVersion (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const CuOsRecord& system = CuOsInfo ();
    std::string product;
    {
        const CuMsgSuppress quiet;
        product =
            CwReg::GetString ("HKLM\\SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion", "ProductName").value_or ("");
    }
    call.result =
        CwSMakeStruct ("ccOsVersion", {versionOf (system), CwSValue::String (product),
                                       CwSValue::String (system.servicePack), CwSValue::Integer (system.releaseId)});
    return true;
}

bool Func_GetOsLang (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const int language = CuStuff::GetSystemLanguage ();
    return language ? call.Return (partOf (language, call.Bool (0)))
                    : CuFail (14668, {"Die aktuelle Windows-Sprache konnte nicht ermittelt werden.",
                                      "Couldn't determine the current Windows language."});
}

bool Func_GetGuiLang (CwSCall& call)
{
    return call.Return (call.checkOnly ? 0 : partOf (platform::uiLanguage (), call.Bool (0)));
}

bool Func_IsArmProcessor (CwSCall& call)
{
    return call.ReturnBool (!call.checkOnly && platform::systemTable ().isArm);
}

// A program of 32 bits on a system of 64.
bool Func_IsWow64 (CwSCall& call)
{
    const platform::SystemTable& system = platform::systemTable ();
    return call.ReturnBool (!call.checkOnly && system.is64Bit && system.programIs32Bit);
}

bool Func_IsUefiBios (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    if (!CuStuff::IsAdministrator ())
        return CuFail (
            14761, {"Die Funktion erfordert administrative Rechte.", "The function requires administrative rights."});
    return call.ReturnBool (platform::startsWithUefi ());
}

bool Func_IsValidCodePage (CwSCall& call)
{
    // The lowest numbers stand for what the system has chosen, and are no code pages.
    constexpr std::int64_t lowest = 37, highest = 65535;
    const auto number = call.UInt32 (0);
    if (!number)
        return false;
    return call.ReturnBool (!call.checkOnly && *number >= lowest && *number <= highest &&
                            platform::encodeText (u"a", static_cast<int> (*number)));
}

// ---- Systems and languages in general

bool Func_GetOsFamily (CwSCall& call)
{
    const auto code = call.Int32 (0);
    return code && call.Return (call.checkOnly ? 0 : *code - *code % familySize);
}

bool Func_GetOsName (CwSCall& call)
{
    const auto code = call.UInt32 (0), mode = code ? call.UInt32 (1, 1) : std::nullopt;
    if (!mode || call.checkOnly)
        return mode.has_value ();
    const auto system = static_cast<std::uint16_t> (*code);
    const CuOsRange range {system, system};
    return call.Return (
        CuStuff::FormatOsSpec ({&range, 1}, CuArchitecture::None, static_cast<CuOsSpecStyle> (*mode)));
}

bool Func_GetOsProductInfoName (CwSCall& call)
{
    const auto number = call.UInt32 (0, CuOsInfo ().productType);
    if (!number || call.checkOnly)
        return number.has_value ();
    const auto found = std::ranges::find (editions, *number, &Edition::number);
    return call.Return (std::string (found == std::end (editions) ? "An unknown product" : found->name));
}

bool Func_CheckOs (CwSCall& call)
{
    const auto code = call.UInt32 (1), bits = code ? call.UInt32 (2) : std::nullopt;
    if (!bits || call.checkOnly)
        return bits.has_value ();
    const OsList list = osListOf (call, 0);
    return call.ReturnBool (CuStuff::NumberInRanges (static_cast<std::uint16_t> (*code), static_cast<int> (*bits),
                                                     list.ranges, list.architectures));
}

bool Func_CheckLang (CwSCall& call)
{
    const auto language = call.UInt32 (1);
    if (!language || call.checkOnly)
        return language.has_value ();
    const std::span<const CwSValue> languages = numbersOf (call, 0);
    return call.ReturnBool (languages.empty () ||
                            std::ranges::any_of (languages, [&] (const CwSValue& one)
                                                 { return one.GetInteger () == (*language & 0x3FF); }));
}

bool Func_FormatOsString (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const OsList list = osListOf (call, 0);
    return call.Return (CuStuff::FormatOsSpec (list.ranges,
                                               list.namesArchitectures ? list.architectures : CuArchitecture::None,
                                               call.Bool (1) ? CuOsSpecStyle::Ranges : CuOsSpecStyle::Specification));
}

bool Func_FormatLangString (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    std::vector<int> languages;
    for (const CwSValue& language : numbersOf (call, 0))
        languages.push_back (static_cast<int> (language.GetInteger ()));
    return call.Return (CuStuff::FormatLanguageList (languages, call.Bool (1)));
}

bool Func_ParseLangString (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const auto languages = CuStuff::ParseLanguageList (call.Text (0));
    if (!languages)
        return false;
    CwSList& list = makeNumberList (call);
    for (const int language : *languages)
        list.Add (CwSValue::Integer (language));
    return true;
}

bool Func_ParseOsString (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    int architectures = CuArchitecture::Any;
    const auto ranges = CuStuff::ParseOsSpec (call.Text (0), &architectures);
    if (!ranges)
        return false;
    CwSList& list = makeNumberList (call);
    list.Add (CwSValue::Integer (CwSOsLangDlgArgs::architectureMark));
    list.Add (CwSValue::Integer (static_cast<std::uint32_t> (architectures)));
    for (const CuOsRange& range : *ranges)
        list.Add (CwSValue::Integer (range.first | static_cast<std::int64_t> (range.last) << 16));
    return true;
}
