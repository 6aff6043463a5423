// Management data as administrators ask for them: what is true of this machine, and the codes that scripts test for.
#include "script/value/values.h"

#include "platform/machine/host.h"
#include "platform/users/accounts.h"
#include "script/builtins/values/CwSWmi.h"
#include "script/catalogue/CwSBuiltins.h"

namespace
{
const std::string ownId = std::to_string (platform::currentProcessId ());

struct Wmi : testing::Test
{
    Wmi () { EXPECT_TRUE (wmi.Connect ("\\\\.\\root\\CIMV2", "")); }

    // The given property of all that a query finds.
    std::string query (std::string_view text, std::string_view property)
    {
        std::string values;
        bool found = false;
        if (!wmi.FindFirst (text, found))
            return takeMessages ();
        for (; found; found = wmi.FindNext ())
        {
            CwSValue value;
            if (!wmi.Get (property, value))
                return takeMessages ();
            values += (values.empty () ? "" : " ") + (value.IsGiven () ? textOf (value) : "null");
        }
        return values;
    }

    CwSWmi wmi;
};

TEST_F (Wmi, AnswersQueries)
{
    const std::string process = "SELECT * FROM Win32_Process WHERE ";
    EXPECT_EQ (query (process + "ProcessId = " + ownId, "Name"), "test-script-builtins-values");
    EXPECT_EQ (query ("select ProcessId from win32_process where HANDLE='" + ownId + "' and name like 'TEST-%'",
                      "processid"),
               ownId);
    constexpr std::pair<const char*, const char*> cases[] {{"DeviceID = 'c:'", "C:"},
                                                           {"DeviceID <> \"C:\"", "Z:"},
                                                           {"DeviceID > 'C:' AND Size > 0", "Z:"},
                                                           {"NOT (DeviceID = 'C:' OR DeviceID = 'Z:')", ""},
                                                           {"DeviceID LIKE '[A-C]_'", "C:"},
                                                           {"VolumeName IS NULL", "C: Z:"},
                                                           {"VolumeName IS NOT NULL OR VolumeName = 'x'", ""},
                                                           {"DriveType >= 3 AND FreeSpace >= 1.5", "C: Z:"}};
    for (const auto& [condition, disks] : cases)
        EXPECT_EQ (query (std::string ("SELECT DeviceID FROM Win32_LogicalDisk WHERE ") + condition, "DeviceID"),
                   disks)
            << condition;
    EXPECT_EQ (query ("SELECT CSName FROM Win32_OperatingSystem", "CSName"), platform::computerName ());
    EXPECT_EQ (query ("SELECT * FROM Win32_OperatingSystem", "Version"), "10.0.19045");
    EXPECT_GT (std::stoll (query ("SELECT * FROM Win32_ComputerSystem", "TotalPhysicalMemory")), 1'000'000);
    EXPECT_NE (query ("SELECT * FROM Win32_Processor", "Name"), "");
    EXPECT_EQ (query ("SELECT * FROM Win32_Process WHERE ProcessId=" + ownId, "CreationDate").size (), 25u);

    bool found = false;
    CwSMultiSz names;
    EXPECT_TRUE (wmi.FindFirst ("SELECT Name, DeviceID FROM Win32_LogicalDisk", found) && found);
    EXPECT_TRUE (wmi.GetNames (names));
    EXPECT_EQ (names.PlainString (" "), "Name DeviceID");
    while (wmi.FindNext ())
        ;
    EXPECT_FALSE (wmi.GetNames (names));
    EXPECT_EQ (takeMessages (), "There are no more data available.");
}

TEST_F (Wmi, FailsWithTheCodesThatScriptsTest)
{
    const std::string invalidQuery =
        "Error while searching WMI: 80041017\nWMI error: Invalid query (facility \"WMI\")";
    for (const char* text :
         {"", "SELECT", "SELECT * FROM", "SELECT Nothing FROM Win32_Process", "DELETE FROM Win32_Process",
          "SELECT * FROM Win32_Process WHERE", "SELECT * FROM Win32_Process WHERE Name = 'x",
          "SELECT * FROM Win32_Process WHERE (Name = 'x'", "SELECT * FROM Win32_Process WHERE Name ! 'x'",
          "SELECT * FROM Win32_Process x"})
        EXPECT_EQ (query (text, "Name"), invalidQuery) << text;
    EXPECT_EQ (query ("SELECT * FROM Win32_Nothing", "Name"),
               "Error while searching WMI: 80041010\nWMI error: Invalid class (facility \"WMI\")");
    EXPECT_EQ (query ("SELECT Name FROM Win32_Process", "ProcessId"),
               "Error while retrieving attribute \"ProcessId\": 80041002\nWMI error: Not found (facility \"WMI\")");

    const std::pair<std::string, const char*> resources[] {
        {"\\\\" + platform::computerName () + "\\root\\nothing",
         "Could not establish a connection with \"root\\nothing\": 8004100e\n"
         "WMI error: Invalid namespace (facility \"WMI\")"},
        {"\\\\other\\root\\cimv2", "Could not establish a connection with \"\\\\other\\root\\cimv2\": 800706ba\n"
                                   "WMI error: The RPC server is unavailable. (facility \"Win32\")"}};
    for (const auto& [resource, message] : resources)
    {
        EXPECT_FALSE (wmi.Connect (resource, ""));
        EXPECT_EQ (takeMessages (), message);
        EXPECT_EQ (query ("SELECT * FROM Win32_Process", "Name"), "This object has not been connected to WMI yet.");
    }
    EXPECT_TRUE (wmi.Connect ("\\\\" + platform::computerName () + "\\root\\cimv2", "admin"));
    EXPECT_EQ (wmi.GetConnection (), "\\\\" + platform::computerName () + "\\root\\cimv2");
}

TEST_F (Wmi, FindsObjectsByPath)
{
    CwSValue path, name;
    ASSERT_TRUE (wmi.GetObject ("Win32_LogicalDisk.DeviceID=\"C:\"") && wmi.Get ("__PATH", path));
    ASSERT_TRUE (wmi.GetObject (path.GetString ()) && wmi.Get ("Name", name));
    EXPECT_EQ (name.GetString (), "C:");
    EXPECT_TRUE (wmi.GetObject ("win32_process='" + ownId + "'"));
    EXPECT_TRUE (wmi.GetObject ("Win32_Process") && wmi.Get ("Name", name) && !name.IsGiven ());
    EXPECT_FALSE (wmi.GetObject ("Win32_LogicalDisk.DeviceID=\"Q:\""));
    EXPECT_TRUE (takeMessages ().starts_with ("Error while searching WMI: 80041002"));
    EXPECT_FALSE (wmi.GetObject ("Win32_LogicalDisk.DeviceID=\"C:"));
    EXPECT_TRUE (takeMessages ().starts_with ("Error while searching WMI: 8004103a"));
}

TEST_F (Wmi, CallsMethods)
{
    platform::RecordingHost recorder;
    const platform::HostOverride recorded (recorder);
    const std::string own = "Win32_Process.Handle=\"" + ownId + '"';
    const CwSValue results = valueOf ("Ds", "|S|User||I|ReturnValue|7");
    CwSDynStruct& structure = results.Get<CwSDynStruct> ();
    const auto text = [] (const char* characters) { return CwSValue::String (characters); };
    const CwSValue number = CwSValue::Integer (8);

    EXPECT_TRUE (wmi.CallMethod ("Win32_Process", "GetOwner", own, {}, &structure)) << takeMessages ();
    EXPECT_EQ (structure.Values ()[0].GetString (), platform::currentAccount ().name);
    EXPECT_EQ (structure.Values ()[1].GetInteger (), 0);
    EXPECT_TRUE (wmi.CallMethod ("Win32_Process", "Terminate", own, {}, nullptr));
    EXPECT_TRUE (recorder.calls.size () == 1 && recorder.calls[0].starts_with ("endProcess"));
    for (const char* const line : {"Z:\\bin\\true", "true 1", "/bin/true 1"})
    {
        const CwSValue command[] {text ("CommandLine"), number, text (line)};
        const CwSValue created = valueOf ("Ds", "|I|ProcessId|0|I|ReturnValue|7");
        EXPECT_TRUE (wmi.CallMethod ("Win32_Process", "Create", "", command, &created.Get<CwSDynStruct> ()));
        EXPECT_EQ (created.Get<CwSDynStruct> ().Values ()[1].GetInteger (), 0) << line;
    }

    struct Case
    {
        const char *type, *method;
        std::vector<CwSValue> items;
        const char* message; // the newest line
    };
    const Case cases[] {
        {"Win32_Process",
         "Create",
         {text ("CommandLine")},
         "Each parameter of the method must be described by three items "
         "(name, type, value)."},
        {"Win32_Process", "Create", {text ("CommandLine"), number, number}, "Error converting parameter 1:"},
        {"Win32_Process", "Create", {text ("Nothing"), number, text ("x")}, "Error calling method: 80041002"},
        {"Win32_Process",
         "GetOwner",
         {text ("a"), number, text ("x")},
         "The WMI method does ot specify any parameters."},
        {"Win32_Process", "Nothing", {}, "Error calling method: 80041002"},
        {"Win32_Nothing", "Create", {}, "Could not access the WMI class \"Win32_Nothing\":"},
        {"Win32_OperatingSystem", "Reboot", {}, "Error calling method: 8004102f"}}; // of the class, not of the system
    for (const Case& each : cases)
    {
        EXPECT_FALSE (wmi.CallMethod (each.type, each.method, "", each.items, nullptr));
        const std::string message = takeMessages ();
        EXPECT_EQ (message.substr (0, message.find ('\n')), each.message);
    }
    EXPECT_EQ (recorder.calls.size (), 1u);
}

TEST (WmiMethods, TakeEncipheredAccounts)
{
    CwSValue receiver = CwSValue::Default (CwSType::Wmi), result;
    const CwSValue arguments[] {CwSValue::String ("root\\cimv2"), CwSValue::String ("user"),
                                CwSValue::String ("no cipher"), CwSValue::Integer (2), CwSValue::NotGiven ()};
    CwSCall call {nullptr, &receiver, arguments, 5, false, result};
    EXPECT_FALSE (Func_Wmi_Connect (call));
    EXPECT_EQ (takeMessages (), "Couldn't decrypt the account data.");
    EXPECT_TRUE (Func_Wmi_GetConnection (call));
    EXPECT_EQ (textOf (result), "");
}
}
