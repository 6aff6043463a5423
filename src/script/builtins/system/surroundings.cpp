// What a script finds around it: the environment, the user and his folders, the machine's memory.
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "platform/files/userFolders.h"
#include "platform/machine/machine.h"
#include "script/builtins/common.h"
#include "system/CuIdentity.h"
#include "system/CwUserContext.h"
#include "text/CuIdText.h"

#include <algorithm>
#include <iterator>

namespace
{
using platform::Folder;

struct KnownFolder
{
    std::string_view id;
    Folder folder;
};

// Folders that are missing here have no counterpart on this host.
constexpr KnownFolder knownFolders[] = {{"{724EF170-A42D-4FEF-9F26-B60E846FBA4F}", Folder::AdminTools},
                                        {"{9E52AB10-F80D-49DF-ACB8-4330F5687855}", Folder::CdBurning},
                                        {"{D0384E7D-BAC3-4797-8F14-CBA229B392B5}", Folder::CommonAdminTools},
                                        {"{0139D44E-6AFE-49F2-8690-3DAFCAE6FFB8}", Folder::CommonPrograms},
                                        {"{A4115719-D62E-491D-AA7C-E74B8BE3B067}", Folder::CommonStartMenu},
                                        {"{82A5EA35-D9CD-47C5-9629-E15D2F714E6E}", Folder::CommonStartup},
                                        {"{B94237E7-57AC-4347-9151-B08C6C32D1F7}", Folder::CommonTemplates},
                                        {"{2B0F765D-C0E9-4171-908E-08A611B84FF6}", Folder::Cookies},
                                        {"{B4BFCC3A-DB2C-424C-B029-7FE99A87C641}", Folder::DesktopDirectory},
                                        {"{FDD39AD0-238F-46AF-ADB4-6C85480369C7}", Folder::Documents},
                                        {"{1777F761-68AD-4D8A-87BD-30B759FA33DD}", Folder::Favorites},
                                        {"{FD228CB7-AE11-4AE3-864C-16F3910AB8FE}", Folder::Fonts},
                                        {"{D9DC8A3B-B784-432E-A781-5A1130A75963}", Folder::History},
                                        {"{352481E8-33BE-4251-BA85-6007CAEDCF9D}", Folder::InternetCache},
                                        {"{F1B32785-6FBA-4FCF-9D55-7B8E7F157091}", Folder::LocalAppData},
                                        {"{4BD8D571-6D19-48D3-BE97-422220080E43}", Folder::Music},
                                        {"{C5ABBF53-E17F-4121-8900-86626FC2C973}", Folder::NetworkShortcuts},
                                        {"{33E28130-4E1E-4676-835A-98395C3BC3BB}", Folder::Pictures},
                                        {"{9274BD8D-CFD1-41C3-B35E-B13F55A758F4}", Folder::PrinterShortcuts},
                                        {"{5E6C858F-0E22-4760-9AFE-EA3317B67173}", Folder::Profile},
                                        {"{62AB5D82-FDC1-4DC3-A9DD-070D1D495D97}", Folder::CommonAppData},
                                        {"{905E63B6-C1BF-494E-B29C-65B732D3D21A}", Folder::ProgramFiles},
                                        {"{F7F1ED05-9F6D-47A2-AAAE-29D317C6F066}", Folder::CommonFiles},
                                        {"{DE974D24-D9C6-4D3E-BF91-F4455120B917}", Folder::CommonFiles32Bit},
                                        {"{7C5A40EF-A0FB-4BFC-874A-C0F2E0B9FA8E}", Folder::ProgramFiles32Bit},
                                        {"{A77F5D77-2E2B-44C3-A6A2-ABA601054A51}", Folder::Programs},
                                        {"{C4AA340D-F20F-4863-AFEF-F87EF2E6BA25}", Folder::CommonDesktop},
                                        {"{ED4824AF-DCE4-45A8-81E2-FC7965083634}", Folder::CommonDocuments},
                                        {"{3214FAB5-9757-4298-BB61-92A9DEAA44FF}", Folder::CommonMusic},
                                        {"{B6EBFB86-6907-413C-9AF7-4FC2ABF07CC5}", Folder::CommonPictures},
                                        {"{2400183A-6185-49FB-A2D8-4A392A602BA3}", Folder::CommonVideos},
                                        {"{AE50C081-EBD2-438A-8655-8A092E34987A}", Folder::Recent},
                                        {"{3EB685DB-65F9-4CF6-A03A-E3EF65729F3D}", Folder::AppData},
                                        {"{8983036C-27C0-404B-8F08-102D10DCFD74}", Folder::SendTo},
                                        {"{625B53C3-AB48-4EC1-BA1F-A1EF4146FC19}", Folder::StartMenu},
                                        {"{B97D20BB-F46A-4C97-BA10-5E3608430854}", Folder::Startup},
                                        {"{1AC14E77-02E7-4E5D-B744-2EB1AE5198B7}", Folder::System},
                                        {"{D65231B0-B2F1-4857-A4CE-A8E7C6EA7D27}", Folder::System32Bit},
                                        {"{A63293E8-664E-48DB-A079-DF759E0509F7}", Folder::Templates},
                                        {"{0762D272-C50A-4BB0-A382-697DCD729B80}", Folder::Profiles},
                                        {"{18989B1D-99B5-455B-841C-AB7C74E4DDFC}", Folder::Videos},
                                        {"{F38BF404-1D43-42F2-9305-67DE0B28FC23}", Folder::Windows}};

std::optional<std::string> folderOf (std::string_view id, bool ofNewUsers)
{
    if (id == "{374DE290-123F-4565-9164-39C4925E467B}" && !ofNewUsers)
        return platform::downloadsFolder ();
    if (id == "{DFDF76A2-C82A-4D63-906A-5644AC457385}") // those for all users lie in there
    {
        const std::string documents = platform::specialFolder (Folder::CommonDocuments).value_or ("");
        return documents.substr (0, documents.rfind ('\\'));
    }
    const auto known = std::ranges::find (knownFolders, id, &KnownFolder::id);
    const Folder folder = known == std::end (knownFolders) ? Folder::Internet : known->folder; // that is none here
    return ofNewUsers ? platform::folderOfNewUsers (folder) : platform::specialFolder (folder);
}

// By the numbers that scripts know. The address space is that of the program.
std::uint64_t memoryFigure (std::int64_t type)
{
    constexpr std::uint64_t addresses = std::uint64_t (1) << 47;
    const platform::MemoryInfo memory = platform::memoryInfo ();
    const std::uint64_t total = memory.total.value_or (0), available = memory.available.value_or (0);
    switch (type)
    {
    case 0: return total ? 100 - available * 100 / total : 0;
    case 1: return total;
    case 2: return available;
    case 3: return total + memory.swapTotal.value_or (0); // what programs can have in all
    case 4: return available + memory.swapFree.value_or (0);
    case 5: return addresses;
    case 6: return addresses - memory.ownAddresses.value_or (0);
    default: return 0;
    }
}
}

bool Func_GetEnv (CwSCall& call)
{
    return call.Return (call.checkOnly ? std::string () : CwUserContext::GetEnv (call.Text (0)).value_or (""));
}

bool Func_GetUserInfo (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const platform::Account account = CuStuff::GetUserAndDomain ();
    switch (call.Integer (0))
    {
    case 1: return call.Return (account.name);
    case 2: return call.Return (account.domain);
    case 3: return call.Return (account.sid);
    default: return CwSFailParameter ("iType", call.Integer (0));
    }
}

bool Func_GetMemoryStatus (CwSCall& call)
{
    const auto type = call.UInt32 (0);
    return type && call.Return (call.checkOnly ? 0 : static_cast<std::int64_t> (memoryFigure (*type)));
}

// A folder need not be there yet: `create` makes it.
bool Func_GetKnownFolderPath (CwSCall& call)
{
    constexpr std::int64_t create = 0x8000;
    const auto flags = call.UInt32 (1);
    if (!flags || call.checkOnly)
        return flags.has_value ();
    const auto id = CuStuff::StringToGuid (call.Text (0));
    if (!id)
        return false;
    const auto path = folderOf (CuStuff::GuidToString (*id, true), call.Has (2) && call.Text (2).empty ());
    if (!path)
        return CuFail (14761,
                       {"Fehler beim Ermitteln von Informationen über den Ordner: [*]",
                        "Could not retrieve information about the known folder: [*]"},
                       CuSysError ("SHGetKnownFolderPath"));
    return (!(*flags & create) || CuDrive::CreateDirectory (*path)) && call.Return (*path);
}
