/*
 * Builds the program's own structure types from a table of short texts, and finds types by name.
 * The table is read once, at the first need, into records that stay as they are; types declared
 * later are kept by each CwSStructMan itself. FindStruct asks these first and the shared records
 * after them, while Structs lists the shared ones in front.
 */
#include "script/value/CwSStructMan.h"

#include "base/CuStr.h"

#include <algorithm>

namespace
{
struct BuiltinStruct
{
    std::string_view name;
    std::string_view members; // pairs of type code and name
};

// A structure that is a member of another must stand above it, as ccUserSpec does above ccProcess.
// Words are parted by exactly one blank, so a text that goes on in the next literal ends with one.
constexpr BuiltinStruct builtinStructs[] {
    {"ccQtzInfo",
     "V vVersion V vDataVersion S sFile S sProgram V vProgramVersion B bZrpService B bZrpFile Ta3S tsDlls "
     "B bWin64 B bUnicode S sPhysicalFile LiS lsAllModule"},
    {"ccQtkInfo", "I iVersion I iBuild I iConfigVersion S sGuid B bMachineMode B bUserMode B bInstall B bUninstall "
                  "S sFilePath B bInstallMachine B bUninstallMachine B bInstallUser B bUninstallUser S sCategory "
                  "S sTitle S sCompany S sAuthor S sLang"},
    {"ccSystemFont", "I iHeight I iWidth I iEscape I iOrientation I iWeight I iItalic I iUnderline I iStrikeOut "
                     "I iCharSet I iOutPrecision I iClipPrecision I iQuality I iPitchAndFamily S sName"},
    {"ccContainerType", "I iBaseType S sBaseStructName I iValueType S sValueStructName I iDim1 I iDim2 I iDim3"},
    {"ccFileInfo", "I iSize D dDate T tTime D dDateCreate T tTimeCreate D dDateAccess T tTimeAccess"},
    {"ccFinishParam", "I iType S sTitle S sText B bCancel I iDelay I iMode"},
    {"ccLink", "S sDescription S sArguments S sIconFile I iIconIndex S sTarget I iShowCmd S sWorkDir S sExtNormal "
               "S sExtEdit S sExtAddressBar S sExtParsing"},
    {"ccSplitPath", "S sDrive S sPath S sName"},
    {"ccFFind", "S sName I iSize D dDate T tTime D dDateCreate T tTimeCreate D dDateAccess T tTimeAccess B bIsDir"},
    {"ccRFind", "S sName I iType A aValue S sPlaceHolder"},
    {"ccExtendedFileInfo", "S sFileDescription S sCompanyName S sComments S sLegalCopyright S sLegalTrademarks "
                           "S sFileVersion S sInternalName S sOriginalFilename S sProductName S sProductVersion "
                           "S sPrivateBuild S sSpecialBuild V vFileVersionNum V vProductVersionNum B bHasModuleId "
                           "I iModuleId1 I iModuleId2"},
    {"ccDirSize", "I iNumFiles I iNumDirs I iNumDenied I iTotal I iLargest I iSmallest"},
    {"ccEvent", "I iType I iId Dt dtTime"},
    {"ccScreenSaver", "B bActive B bRunning I iTimeout"},
    {"ccTreeResult", "I iCount S sText I iIndex"},
    {"ccMenuLine", "S sDisplay S sInternal I iFlags"},
    {"ccDataVar", "S sValue B bNull S sExtended"},
    {"ccNetworkResource", "S sLocal S sRemote S sComment S sProvider I iScope I iType I iDisplayType I iUsage"},
    {"ccServiceStatus",
     "I iServiceType I iCurrentState I iControlsAccepted I iWin32ExitCode I iServiceSpecificExitCode "
     "I iCheckPoint I iWaitHint I iProcessId I iServiceFlags"},
    {"ccHostName", "S sName LiS lsAlias I iType LiIp lipIp LiIp6 lip6Ip6"},
    {"ccShareInfo", "S sPath I iType S sRemark I iMaxUse I iCurrentUse"},
    {"ccWorkdays", "D dStart D dEnd F fDays LiS lsHolidays"},
    {"ccPublicHoliday", "I iId S sName I iType I iFederalStates I iEasterOffset I iDay I iMonth I iWorktime"},
    {"ccUserSpec", "S sDomain S sUser S sSid"},
    {"ccProcess", "S sFile UccUserSpec.0 uUser I iPid"},
    {"ccSplitCmdLine", "S sCmd S sParam B bExists"},
    {"ccTreeDelta", "I iOld I iNew LiS lsAttributes"},
    {"ccHttpUrl", "B bHttps S sServer I iPort S sPath S sExtra"},
    {"ccTeskNamedValue", "S sCurrentStr MaSS mssAllStr S sValue"},
    {"ccIntScriptRes", "LiS lsOutput MaSS mssResult MaSA msaResult"},
    {"ccDialogButtons", "Ar5S arsOk S sClear S sDefault S sHelp Ar5S arsCancel"},
    {"ccRegExpTokenId", "I iId S sExp B bCaseSensi"},
    {"ccRegExpToken", "I iId S sText"},
    {"ccSelectedFont", "S sFaceName I iPointSize I iHeight I iWeight I iWidth B bItalic B bUnderline B bStrikeout "
                       "I iColor"},
    {"ccOsVersion", "V vProductVersion S sProductName S sServicePack I iReleaseId"},
    {"ccTimeSlot", "LiI liWeekdays T tStart T tEnd"},
    {"ccDatetimeSlot", "D dDate T tStart T tEnd"},
    {"ccSidName", "S sName S sDomain I iType"},
    {"ccDatetime8601", "I iFlags Dt dtVal S sRemainder I iPYear I iPMonth I iPDay I iPHour I iPMin I iPSec"}};

std::string_view takeWord (std::string_view& text)
{
    const std::string_view word = text.substr (0, text.find (' '));
    text.remove_prefix (std::min (text.size (), word.size () + 1));
    return word;
}

// Made when the first one is needed; the engines of a process share them.
const std::vector<CwSStructMan::Record>& builtinRecords ()
{
    // The language runs this once even if several threads arrive together, and as the vector is
    // const, references to its records stay valid.
    static const std::vector<CwSStructMan::Record> records = []
    {
        std::vector<CwSStructMan::Record> made;
        for (auto [name, text] : builtinStructs)
        {
            std::vector<CwSMember> members;
            while (!text.empty ())
            {
                // The code stands before the name in the text but after it in CwSMember, so it is
                // taken in a step of its own.
                const std::string_view code = takeWord (text);
                // A code that cannot be read makes value() throw, and from Builtin, which is
                // noexcept, this ends the program: a new entry in the table needs valid codes.
                members.push_back ({takeWord (text), CwSTypeDesc::InitFromCode (code).value ()});
                // The type made from the code is exchanged for the finished one of that name,
                // which the order of the table has put into made before.
                if (const CwSTypeDetail& type = members.back ().type.Detail (); type.type == CwSType::Struct)
                    members.back ().type =
                        std::ranges::find (made, type.name,
                                           [] (const auto& record) { return record.type.Detail ().name; })
                            ->type;
            }
            made.push_back ({{}, CwSTypeDesc::InitStruct (name, members)});
        }
        return made;
    }();
    return records;
}
}

// The name must be one of the table, in the same case, since the match is used without a test.
// Names that may be unknown or written in another case go to FindStruct.
CwSTypeDesc CwSStructMan::Builtin (std::string_view name) noexcept
{
    const auto& records = builtinRecords ();
    return std::ranges::find (records, name, [] (const Record& record) { return record.type.Detail ().name; })->type;
}

std::optional<CwSTypeDesc> CwSStructMan::FindStruct (std::string_view name) const
{
    if (const auto added = newest_.find (name); added != newest_.end ())
        return added->second;
    const auto& records = builtinRecords ();
    const auto found = std::ranges::find_if (records, [&] (const Record& record)
                                             { return CuStrIEqual (record.type.Detail ().name, name); });
    return found == records.end () ? std::nullopt : std::optional (found->type);
}

void CwSStructMan::AddStruct (CwSTypeDesc type, std::string_view origin)
{
    added_.push_back ({std::string (origin), type});
    // The keys are views of the names inside the types, so these must live as long as the map.
    // When a name comes again, insert_or_assign changes the type but keeps the key, which still
    // points to the name of the first one.
    newest_.insert_or_assign (type.Detail ().name, type);
}

std::vector<CwSStructMan::Record> CwSStructMan::Structs () const
{
    // Hidden types are listed as well: of several with one name, the last is the one that
    // FindStruct gives.
    std::vector<Record> all = builtinRecords ();
    all.insert (all.end (), added_.begin (), added_.end ());
    return all;
}
