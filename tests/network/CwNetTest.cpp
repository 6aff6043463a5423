/*
 * Checks the conversion of IP addresses, host lookup, network drives, shares, accounts and domain
 * queries. The drive and share tests put a recording host in place of the machine, so a mount
 * becomes a line in its call list, and that list is compared with the expected one. Connected
 * letters are kept in files below the directory that VELANTIS_HOME names, which therefore has to
 * be set. Errors are read by taking the pending messages, so those of earlier calls must be taken
 * or cleared first.
 */
#include "network/CwNet.h"

#include "messages.h"
#include "network/CwUaf.h"
#include "platform/files/drives.h"
#include "platform/users/accounts.h"
#include "system/CwImp.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

using Calls = std::vector<std::string>;

TEST (Addresses, thereAndBack)
{
    CuMsgSink::ClearError ();
    // Each valid text must come back unchanged, so the cases are written in the form that the
    // conversion itself produces. In fe80::1:0:0:5 the double colon stands for three zero groups,
    // eight less the five written; the shorter run of two zeros is spelled out.
    struct
    {
        const char* text;
        bool isV4, isV6;
    } const cases[] {
        {"0.0.0.0", true, false}, {"192.168.0.255", true, false},
        {"::1", false, true},     {"fe80::1:0:0:5", false, true},
        {"1.2.3", false, false},  {"1.2.3.256", false, false},
        {"", false, false},       {"1::2::3", false, false},
    };
    for (const auto& one : cases)
    {
        const auto bytes = CwNet::TextToIPv4 (one.text);
        const auto groups = CwNet::TextToIPv6 (one.text);
        EXPECT_EQ (bytes ? CwNet::IPv4ToText (*bytes) : "", one.isV4 ? one.text : "") << one.text;
        EXPECT_EQ (groups ? CwNet::IPv6ToText (*groups) : "", one.isV6 ? one.text : "") << one.text;
    }
    EXPECT_EQ (CwNet::TextToIPv6 ("::1"), (platform::Ipv6Groups {0, 0, 0, 0, 0, 0, 0, 1}));
    takeMessages ();
    CwNet::TextToIPv4 ("x");
    EXPECT_TRUE (takeMessages ().starts_with ("Could not convert the IPv4 address \"x\": "));
}

TEST (ResolveHost, knowsThisComputer)
{
    CuMsgSink::ClearError ();
    const auto byName = CwNet::ResolveHost ("localhost", CwNet::Lookup::Name);
    ASSERT_TRUE (byName) << takeMessages ();
    EXPECT_EQ (byName->name, "localhost");
    EXPECT_EQ (std::ranges::count (byName->ipv4, "127.0.0.1"), 1);
    EXPECT_EQ (std::ranges::count (byName->ipv6, "::1"), 0);

    const auto byAddress = CwNet::ResolveHost ("127.0.0.1", CwNet::Lookup::Ipv4);
    ASSERT_TRUE (byAddress) << takeMessages ();
    EXPECT_EQ (byAddress->kind, CwHostInfo::Kind::Ipv4);
    EXPECT_FALSE (byAddress->name.empty ());
    EXPECT_NE (byAddress->name, "127.0.0.1");
    EXPECT_EQ (byAddress->ipv4, Calls {"127.0.0.1"});

    EXPECT_FALSE (CwNet::ResolveHost ("no such.invalid", CwNet::Lookup::Name));
    EXPECT_TRUE (takeMessages ().starts_with ("Couldn't resolve the host name \"no such.invalid\": "));
}

class Drives : public testing::Test
{
protected:
    Drives () { CuMsgSink::ClearError (); }

    // Takes the letter exactly as it is listed, X: and not x:\, and gives an empty text for one
    // that is not listed.
    static std::string remoteOf (std::string_view letter)
    {
        for (const CwNetResource& resource : CwNet::EnumResources ())
            if (resource.local == letter)
                return resource.remote;
        return "";
    }

    // Has to come before the override, which is given this object: members are destroyed in
    // reverse order, so the override ends first.
    platform::RecordingHost host;
    const platform::HostOverride inPlaceOfTheMachine {host};
};

TEST_F (Drives, areConnectedListedAndDisconnected)
{
    const platform::NetworkAccount anna {"OFFICE", "anna", "secret"};
    ASSERT_TRUE (CwNet::ConnectDrive ("X:", true, "\\\\srv\\data\\dir", anna, false)) << takeMessages ();
    // Without a user name the domain and password are left out, and the mount names no account. A
    // domain written in front of the user, as in the next call, is split off.
    ASSERT_TRUE (CwNet::ConnectDrive ("", true, "\\\\srv\\tools", {"OFFICE", "", "secret"}, false));
    ASSERT_TRUE (CwNet::ConnectDrive ("", true, "\\\\srv\\more", {"", "OFFICE\\anna", "secret"}, false));
    EXPECT_EQ (remoteOf ("X:"), "\\\\srv\\data\\dir");
    EXPECT_EQ (CwNet::GetDriveConnection ("x:\\"), "\\\\srv\\data\\dir");
    EXPECT_EQ (CwNet::GetDriveConnection ("Z:\\"), "");
    EXPECT_EQ (CwNet::GetDriveConnection ("\\\\any\\path"), "\\\\any\\path");

    bool hardError = true;
    // The flag holds the opposite of the expected value before each call, so the call must write
    // it. A letter in use is not a hard error, a malformed path is, and neither attempt reaches
    // the host.
    EXPECT_FALSE (CwNet::ConnectDrive ("X:", true, "\\\\srv\\more", {}, false, &hardError));
    EXPECT_FALSE (hardError);
    EXPECT_FALSE (CwNet::ConnectDrive ("Y:", true, "\\\\srv\\..\\x", {}, false, &hardError));
    EXPECT_TRUE (hardError);
    EXPECT_EQ (takeMessages ().find ("secret"), std::string::npos);

    // What has another letter stays, and what somebody else has mounted: the program has no directory for that.
    const std::string directory = std::getenv ("VELANTIS_HOME") + std::string ("/network/srv/theirs");
    for (const char* const remote : {"\\\\srv\\data", "\\\\srv\\theirs"})
    {
        // On the first pass X: still uses the share srv/data, so V: goes without an unmount. On
        // the second the missing directory has the same effect. Where there is no directory to
        // begin with, remove just returns false.
        ASSERT_TRUE (CwNet::ConnectDrive ("V:", true, remote, {}, false));
        std::filesystem::remove (directory);
        EXPECT_TRUE (CwNet::DisconnectDrive ("V:", false, false)) << takeMessages ();
    }
    EXPECT_TRUE (CwNet::DisconnectDrive ("X:", false, false)) << takeMessages ();
    EXPECT_EQ (remoteOf ("X:"), "");
    EXPECT_FALSE (CwNet::DisconnectDrive ("X:", false, false));
    EXPECT_TRUE (CwNet::DisconnectDrive ("\\\\srv\\tools", false, true));
    // Five mounts and two unmounts: a mount covers the share only, so the first line lacks \dir,
    // and srv/data is unmounted once its last letter has gone.
    EXPECT_EQ (host.calls,
               (Calls {"mountShare \\\\srv\\data for OFFICE/anna", "mountShare \\\\srv\\tools",
                       "mountShare \\\\srv\\more for OFFICE/anna", "mountShare \\\\srv\\data",
                       "mountShare \\\\srv\\theirs", "unmountShare srv/data", "unmountShare srv/tools force"}));
}

TEST_F (Drives, stayWhileFilesAreOpen)
{
    ASSERT_TRUE (CwNet::ConnectDrive ("V:", true, "\\\\srv\\data", {}, false));
    host.answer = 2401;
    EXPECT_FALSE (CwNet::DisconnectDrive ("V:", false, false));
    // One call is the mount, the other 21 come from the single disconnect, which repeats the
    // unmount while the host answers with this error, then gives up and keeps the letter.
    EXPECT_EQ (host.calls.size (), 22u);
    EXPECT_EQ (CwNet::GetDriveConnection ("V:"), "\\\\srv\\data");
    EXPECT_TRUE (takeMessages ().starts_with ("An error occurred while disconnecting the network drive V:: "));
}

TEST_F (Drives, returnWhenTheMachineStartsAgain)
{
    ASSERT_TRUE (CwNet::ConnectDrive ("W:", true, "\\\\srv\\once", {}, false));
    ASSERT_TRUE (CwNet::ConnectDrive ("X:", true, "\\\\srv\\data", {}, true));
    ASSERT_TRUE (CwNet::ConnectDrive ("Y:", true, "\\\\srv\\gone", {}, true));
    // The second argument decides whether the lasting connection is forgotten too. X: is let go
    // for this run and comes back in the next, Y: does not.
    ASSERT_TRUE (CwNet::DisconnectDrive ("X:", false, false));
    ASSERT_TRUE (CwNet::DisconnectDrive ("Y:", true, false));
    EXPECT_EQ (remoteOf ("X:"), "");

    // The list of letters begins with the number of the machine's run.
    const std::string file = std::getenv ("VELANTIS_HOME") + std::string ("/drives.assigned");
    // The temporary stream closes at the end of the statement, so the text is written before the
    // list is read. The changed first line voids W:, and X:, which is not in this file, has to
    // come from the record of lasting drives.
    std::ofstream (file) << "an earlier run\nW: \\\\srv\\once\n";
    EXPECT_EQ (remoteOf ("W:") + remoteOf ("X:") + remoteOf ("Y:"), "\\\\srv\\data");
}

TEST_F (Drives, takeTheAccountOfTheThread)
{
    CwImp::Context context;
    ASSERT_TRUE (CwImp::RunAsUser ("OFFICE", "anna", "secret", context, CwImp::Mode::NetworkOnly));
    // No account is given here, so the one in the mount comes from the thread.
    ASSERT_TRUE (CwNet::ConnectDrive ("", true, "\\\\srv\\data", {}, false));
    EXPECT_EQ (host.calls, Calls {"mountShare \\\\srv\\data for OFFICE/anna"});
}

TEST_F (Drives, areOffered)
{
    CwShareInfo info;
    info.path = "C:\\";
    info.remark = "Größe";
    EXPECT_TRUE (CwNet::ShareAdd ("", "data", info));
    EXPECT_TRUE (CwNet::ShareDel (platform::computerName (), "data"));
    EXPECT_EQ (host.calls, (Calls {"offerShare data C:\\ Größe", "withdrawShare data"}));
    // A limit on uses is refused before the host is asked, as is another computer's name below, so
    // the count of calls stays at two.
    info.maxUses = 5;
    EXPECT_FALSE (CwNet::ShareAdd ("", "data", info));
    EXPECT_TRUE (takeMessages ().starts_with ("Could not share directory \"C:\\\" as \"data\":"));
    EXPECT_FALSE (CwNet::ShareDel ("\\\\elsewhere", "data"));
    EXPECT_NE (takeMessages ().find ("53"), std::string::npos);
    EXPECT_EQ (host.calls.size (), 2u);

    // As the file server describes them.
    const std::filesystem::path folder = std::getenv ("VELANTIS_HOME") + std::string ("/shares");
    std::filesystem::create_directory (folder);
    std::ofstream (folder / "data")
        << "#VERSION 2\npath=/srv/data\ncomment=Daten\nusershare_acl=S-1-1-0:R\nguest_ok=n\n"
           "sharename=Data\n";
    // The name is matched regardless of case, but the one returned is from the sharename line, and
    // /srv/data comes back as a path on Z:.
    const auto share = platform::findShare ("DATA", folder);
    ASSERT_TRUE (share);
    EXPECT_EQ (share->name + share->path + share->remark, "DataZ:\\srv\\dataDaten");
    EXPECT_FALSE (platform::findShare ("../drives", folder));
    EXPECT_EQ (platform::lastError (), 2310u);
}

TEST (Accounts, haveNamesAndIdentifiers)
{
    using platform::AccountKind;
    struct
    {
        std::string name;
        AccountKind kind;
        const char* found;
    } const cases[] {{"root", AccountKind::User, "root"},
                     {"ROOT", AccountKind::User, "root"},
                     {platform::computerName () + "\\daemon", AccountKind::User, "daemon"},
                     {"shadow", AccountKind::Group, "shadow"}};
    for (const auto& one : cases)
    {
        const auto account = platform::findAccount (one.name);
        ASSERT_TRUE (account) << one.name;
        EXPECT_EQ (account->kind, one.kind);
        const auto back = platform::accountOfSid (account->sid);
        ASSERT_TRUE (back) << account->sid;
        EXPECT_EQ (back->name, one.found);
        EXPECT_EQ (back->kind, one.kind);
        EXPECT_EQ (back->domain, platform::computerName ());
    }
    for (const char* const name : {"", "nobody here", "ELSEWHERE\\root", "root\\"})
        EXPECT_FALSE (platform::findAccount (name)) << name;
    for (const char* const sid : {"", "S-1-1-0", "S-1-5-21-1-2-3-500", "500"})
        EXPECT_FALSE (platform::accountOfSid (sid)) << sid;
    EXPECT_EQ (platform::lastError (), 1332u);
}

TEST (CwUaf, tellsAboutTheNetwork)
{
    CuMsgSink::ClearError ();
    EXPECT_FALSE (CwUaf::GetResourceDomain ().value_or ("").empty ());
    EXPECT_FALSE (CwUaf::GetResourceDomain ("\\\\elsewhere"));
    EXPECT_TRUE (takeMessages ().starts_with ("Couldn't determine the ressource domain: "));
    EXPECT_FALSE (CwUaf::GetDcName ("OFFICE"));
    EXPECT_EQ (takeMessages (),
               "Couldn't determine the PDC of domain \"OFFICE\": LanManager error code 2453/NetGetDcName "
               "(Could not find the domain controller)");
    // An ordinary system code gets the system's own text; the LanManager wording above is for
    // codes such as 2453.
    EXPECT_EQ (CwUaf::LanManErrorText ({5, "f"}), CuSysErrorText (5, "f"));
}
