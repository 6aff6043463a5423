#include "forms/layout/CwSetVarDlgLayout.h"

#include "files/CuDrive.h"
#include "files/CuFile.h"
#include "messages.h"
#include "settings/CwReg.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace
{
using testing::HasSubstr;

CwSetVarRaw text (const char* text)
{
    return std::string (text);
}

class SetVarValue : public testing::Test
{
protected:
    // The one variable of a form with these keys.
    CwSetVarVar& Variable (std::string_view keys)
    {
        auto source =
            CwSetVarSource::FromText ("[Data]\nV\n[Data|V]\nConfig=V\n" + std::string (keys), "C:\\test.cfg");
        EXPECT_TRUE (layout_.Load (nullptr, source, "Data", {}, {})) << takeMessages ();
        return layout_.Variables ().front ();
    }

    CwSetVarDlgLayout layout_;
};

// Each rule with a value that passes and one that does not.
TEST_F (SetVarValue, tellsWhatToEnter)
{
    ASSERT_TRUE (CuDrive::CreateDirectory ("C:\\dir"));
    ASSERT_TRUE (CuFile::WriteAllText ("C:\\file.txt", "x"));
    ASSERT_TRUE (CuRegSetStr ("HKCU\\Software\\Test\\Entry", "x"));

    struct Case
    {
        const char *keys, *good, *bad, *complaint;
    };
    const Case cases[] = {
        {"Type=Text\nMax=3\n", "abc", "abcd", "The string is limited to a maximum of 3 characters."},
        {"Type=Text\nMax=2\n",
         "\x8F"
         "0141a",
         "abc", "maximum of 2 characters."}, // a letter that code page 1252 lacks is one, too
        {"Type=Text\n", "a", "", "Please enter a text."},
        {"Type=Text\nRequiredMsg=Say it.\n", "a", "", "Say it."},
        {"Type=MultiText\n", "a", "", "Please enter a text."},
        {"Type=Number\n", "5", "-5", "You may not enter negative values in this field."},
        {"Type=Number\n", "+5", "+", "Please enter a number behind the leading sign."},
        {"Type=Number\nAllowNegative=Y\n", "-12", "12a3", "\"a\" is not a legal value within a numeric input field."},
        {"Type=Number\nMin=5\nMax=9\n", "9", "10", "Please enter a value from 5 to 9; 10 is not e legal value."},
        {"Type=Number\nMin=5\n", "5", "4", "4 is not a valid value. Please enter a value not less than 5."},
        {"Type=Number\nMax=5\n", "5", "99999999999999999999",
         "99999999999999999999 is not a valid value. Please enter a value not more than 5."},
        {"Type=Number\nMax=5\nSoftCap=Y\n", "6", "x", "\"x\" is not a legal value"},
        {"Type=Number\nHardMin=10\n", "10", "5", "5 is not a valid value. Please enter a value not less than 10."},
        {"Type=Number\nAllowNegative=Y\nHardMax=-10\n", "-10", "-5", "Please enter a value not more than -10."},
        {"Type=Number\n", "1", "", "Please enter a number."},
        {"Type=IP\n", "10.0.0.1", "", "Please enter an IP address."},
        {"Type=IP\n", "10.0.0.1", "10.0.0", "Please enter a valid IP address (like 192.168.0.1 or 127.0.0.1)."},
        {"Type=IP\nMin=10.0.0.10\n", "10.0.0.10", "10.0.0.5",
         "10.0.0.5 is not a valid IP address here. Please enter a value of 10.0.0.10 or greater."},
        {"Type=IP\nMax=10.0.0.10\n", "10.0.0.10", "10.0.1.5", "Please enter a value of 10.0.0.10 or smaller."},
        {"Type=IP\nIpType=IPv6\nMin=fe80::2\n", "fe80::10", "fe80::1", "Please enter a value of fe80::2 or greater."},
        {"Type=IP\nIpType=IPv6\n", "::1", "1", "Please enter a valid IPv6 address"},
        {"Type=ComputerName\n", "ABCDEFGHIJKLMNO", "ABCDEFGHIJKLMNOP", "maximum of 15 characters."},
        {"Type=ComputerName\n", "A", "", "Please enter a computer name."},
        {"Type=UserName\n", "A", "", "Please enter a user name."},
        {"Type=Path\n", "a", "", "Please enter a path name."},
        {"Type=Path\nDialogMode=OpenMulti\n", "\"C:\\a\" \"C:\\b\"", "", "Please enter one or multiple path names."},
        {"Type=Path\nDialogMode=OpenMulti\n", "a", "\"C:\\a\" \"C:\\b?\" \"C:\\c\"", "Invalid path \"C:\\b?\":\n"},
        {"Type=Path\nFullPath=Local\n", "C:\\a", "\\\\server\\share\\a", "Invalid path"},
        {"Type=Path\nFullPath=UNC\n", "\\\\server\\share\\a", "C:\\a", "Invalid path"},
        {"Type=Path\nFullPath=Local\n", "/etc", "a", "Invalid path"},
        {"Type=Path\n", "a/b", "~/b", "Please enter a full path name"},
        {"Type=Path\nAcceptVar=Y\n", "%a?%", "a?", "Invalid path"},
        {"Type=Path\nMustExist=Y\n", "C:\\dir", "C:\\no", "There is neither a file, nor a directory with the name"},
        {"Type=Path\nMustExist=Y\nPathType=Directory\n", "C:\\dir", "C:\\no", "There is no directory with the name"},
        {"Type=Path\nMustExist=Y\nPathType=File\n", "C:\\file.txt", "C:\\no", "There is no file with the name"},
        {"Type=Path\nPathType=Directory\n", "C:\\no", "C:\\file.txt", "A file already exists under the name"},
        {"Type=Path\nPathType=File\n", "C:\\no", "C:\\dir", "A directory already exists under the name"},
        {"Type=Registry\n", "HKCU\\Software", "", "Please enter a registry path."},
        {"Type=Registry\nMustExist=Y\nRegistryType=Key\n", "HKCU\\Software\\Test", "HKCU\\Software\\Test\\Entry",
         "There is no registry key with the name"},
        {"Type=Registry\nMustExist=Y\nRegistryType=Entry\n", "HKCU\\Software\\Test\\Entry",
         "HKCU\\Software\\Test\\No", "There is no registry entry with the name"},
        {"Type=Registry\nMustExist=Y\n", "HKCU\\Software\\Test\\Entry", "HKCU\\Software\\Test\\No",
         "There is neither a registry entry, nor a key with the name"},
        {"Type=List\nDisplay=a|b\nValues=a|b\n", "01", "00", "Please select at least one entry from the list."},
        {"Type=EditCombo\nDisplay=a\n", "b", "", "Please enter a text or select an entry from the drop down list."},
        {"Type=TextStore\nStore=HKCU\\Store\nMax=2\n", "ab|old text", "abc|old", "maximum of 2 characters."},
        {"Type=TextStore\nStore=HKCU\\Store\n", "a|b", "|b", "Please enter a text."},
        {"Type=Password\nRequired=N\n", "|", "abc", "Invalid password format."},
        {"Type=Password\n", "a\\||a\\|", "a|b", "The password was not correctly confirmed."},
        {"Type=Password\nConfirm=N\n", "a|", "|", "Please enter a text."},
        {"Type=DateTime\nDateTimeType=Date\n", "5.3.2024|", "5.3.2024", "Invalid date/time format."},
        {"Type=DateTime\nDateTimeType=DateTime\n", "5.3.2024|8:00", "|8:00", "Please enter a date value."},
        {"Type=DateTime\nDateTimeType=DateTime\nQtzFormat=Y\n", "5.3.2024, 8:00", "5.3.2024",
         "Please enter a time value."},
        {"Type=DateTime\nDateTimeType=DateTime\nQtzFormat=Y\nRequired=N\n", "8:00", "31.2.2024",
         "Invalid date value"},
        {"Type=DateTime\nDateTimeType=Date\nMinDate=5.3.2024\n", "5.3.2024|", "4.3.2024|",
         "Please do not specify dates before 3/5/2024."},
        {"Type=DateTime\nDateTimeType=Date\nMaxDate=5.3.2024\n", "5.3.2024|", "6.3.2024|",
         "Please do not specify dates after 3/5/2024."},
        {"Type=DateTime\nDateTimeType=Time\nMinTime=8:00\nQtzFormat=Y\n", "8:00", "7:59",
         "Please specify no dates before 08:00:00."},
        {"Type=DateTime\nDateTimeType=Time\nMaxTime=8:00\n", "|8:00", "|8:01",
         "Please specify no dates after 08:00:00."},
        {"Type=SimpleDate\nShowControl=7\nRequiredControl=6\n", "|1|2024|||", "1||2024|||", "Please select a month."},
        {"Type=SimpleDate\nShowControl=7\nRequiredControl=4\nRange=Y\n", "||2024|||2024", "||2024|||",
         "Please select the last year of the date range."},
        {"Type=SimpleDate\nShowControl=7\n", "|||||", "||", "Invalid date/time format."},
        {"Type=SimpleDate\nShowControl=7\nRange=Y\nValidate=Y\n", "|1|2020||12|2020", "1||2020|||",
         "Please fill in the missing parts of the date range."},
        {"Type=SimpleDate\nShowControl=7\nRange=Y\nValidate=Y\n", "1|12|2020|||", "|12|2020||1|2020",
         "The range's final date must not be smaller than the beginning date."},
        {"Type=Float\n", "1.5e3", "", "Please enter a numeric value."},
        {"Type=Float\nMin=1.5\n", "1.5", "1.4", "The value must not be less than 1.5."},
        {"Type=Float\nMax=0.7\n", "0.7", "0.8", "The value must not be more then 0.7."},
        {"Type=Float\nDecimalPlaces=2\n", "1.23", "1.2x", "Please enter a simple floating point value, e.g. 123.45."},
        {"Type=Float\nDecimalPlaces=2\n", "1", "1.234", "Please do not enter more then 2 decimal places."},
        {"Type=EMail\n", "a@b.de", "a@b", "Please use a format like"},
        {"Type=EMail\n", "a@b.de", "", "Please enter an email address."},
        {"Type=Link\n", "https://a", "ftp://a", "Please use a format like \"http(s)://...\" for this URL."},
        {"Type=Link\nFlags=ccLinkHttp+ccLinkServer+ccLinkPort\n", "http://a:80", "http://a",
         "Please use a format like \"http://Server:Port\" for this URL."},
        {"Type=Version\n", "1.2", "", "Please enter a version number."},
        {"Type=Version\n", "1.2.3.4", "1.x", "1.x"},
        {"Type=TimeSpan\n", "1:2:3:4", " ", "Please enter a time span."},
        {"Type=TimeSpan\nExtended=Y\nMin=1h\n", "1h 5m", "59m",
         "Please do not specify values smaller than \"1h\" as time span."},
        {"Type=TimeSpan\nMax=1\n", "1", "1:1", "Please do not specify values greater than \"1\" as time span."}};
    for (const Case& that : cases)
    {
        SCOPED_TRACE (that.keys);
        const CwSetVarVar& variable = Variable (that.keys);
        EXPECT_TRUE (layout_.ValidateInput (variable, {text (that.good)})) << takeMessages ();
        EXPECT_FALSE (layout_.ValidateInput (variable, {text (that.bad)}));
        EXPECT_EQ (CuThreadContext::Get ().messageId, 10801);
        EXPECT_THAT (takeMessages (), HasSubstr (that.complaint));
    }

    for (const auto& [keys, complaint] :
         {std::pair ("Type=Combo\nDisplay=a\nValues=a\n", "Please select one entry from the combo box list."),
          std::pair ("Type=Radio\nDisplay=a\nValues=a\n", "Please select one of the options."),
          std::pair ("Type=List\nDisplay=a\nValues=a\nSingleSelect=Y\n", "Please select one entry from the list.")})
    {
        const CwSetVarVar& variable = Variable (keys);
        EXPECT_TRUE (layout_.ValidateInput (variable, {0}));
        EXPECT_FALSE (layout_.ValidateInput (variable, {-1}));
        EXPECT_EQ (takeMessages (), complaint);
    }
    EXPECT_FALSE (layout_.ValidateInput (Variable ("Type=Combo\nRequired=N\n"), {-1, true}));
    EXPECT_THAT (takeMessages (), HasSubstr ("or clear the edit field."));

    // Some controls know best what is wrong.
    EXPECT_FALSE (layout_.ValidateInput (Variable ("Type=Table\nTable=1|||\n"), {text (""), false, "Choose two."}));
    EXPECT_EQ (takeMessages (), "Choose two.");
}

// From the value that a script gives to what the control shows, and back.
TEST_F (SetVarValue, comesBackFromTheControl)
{
    ASSERT_TRUE (CuFile::WriteAllText ("C:\\makefile", "x"));
    struct Case
    {
        const char* keys;
        std::optional<std::string> value;
        CwSetVarRaw shown;
        std::string result;
    };
    const Case cases[] = {
        {"Type=Bool\nTrue=on\n", "ON", 1, "on"},
        {"Type=Bool\nFalseEmpty=Y\n", std::nullopt, 0, ""},
        {"Type=ComputerName\n", "srvü", text ("srvü"), "SRVÜ"},
        {"Type=Combo\nDisplay=a|b\nValues=x|y\n", "Y", 1, "y"},
        {"Type=Combo\nDisplay=a|b\nValues=x|y\n", std::nullopt, -1, ""},
        {"Type=List\nDisplay=a|b\nValues=x|y\nSingleSelect=Y\n", std::nullopt, 0, "x"},
        {"Type=List\nDisplay=a|b|c\nValues=x|y\\|1|z\nDelimiter=,\n", "z,Y|1", text ("011"), "y|1,z"},
        {"Type=EditCombo\nDisplay=a\n", "other", text ("other"), "other"},
        {"Type=MultiText\n", "aþb\nc", text ("a\r\nb\r\nc"), "aþbþc"},
        {"Type=MultiText\nQtzNewline=Y\n", "a\r\nb", text ("a\r\nb"), "a\nb"},
        {"Type=Password\nCryptKey=-\n", "secret", text ("secret"), "secret"},
        {"Type=Path\nPathType=File\nDefaultExt=..txt\n", "C:\\no", text ("C:\\no"), "C:\\no.txt"},
        {"Type=Path\nPathType=File\nDefaultExt=txt\n", "C:\\makefile", text ("C:\\makefile"), "C:\\makefile"},
        {"Type=Path\nPathType=File\nDialogMode=OpenMulti\nDefaultExt=txt\n", "\"C:\\no\" \"C:\\a.b\"",
         text ("\"C:\\no\" \"C:\\a.b\""), "\"C:\\no.txt\" \"C:\\a.b\""},
        {"Type=Path\n", "/usr/x", text ("/usr/x"), "Z:\\usr\\x"},
        {"Type=Line\n", "x", text ("1"), "1"}};
    for (const Case& that : cases)
    {
        SCOPED_TRACE (that.keys);
        const CwSetVarVar& variable = Variable (that.keys);
        const auto state = layout_.ValueToControlState (
            variable, that.value ? std::optional<CwDataVar> ({.value = *that.value}) : std::nullopt);
        EXPECT_EQ (state.raw, that.shown);
        EXPECT_EQ (layout_.GetValueFromControl (variable, {state.raw}, false), that.result);
    }
    EXPECT_EQ (layout_.TakeInitialValue (Variable ("Type=Text\nIgnoreInitialValue=Y\n"), {{"old"}}).raw, text (""));
    EXPECT_FALSE (layout_.GetValueFromControl (Variable ("Type=Combo\nDisplay=a\nValues=a\n"), {1}, false));
    EXPECT_TRUE (layout_.ValueToControlState (Variable ("Type=DateTime\nDateTimeType=Date\n"), {{"||"}}).isNull);
}

TEST_F (SetVarValue, enciphersPasswords)
{
    for (const char* const keys : {"Type=Password\n", "Type=Password\nOstkKey=Y\n"})
    {
        CwSetVarDlgLayout layout ("a key", CuEnvelope::With);
        auto source = CwSetVarSource::FromText ("[Data]\nV\n[Data|V]\nConfig=V\n" + std::string (keys), {});
        ASSERT_TRUE (layout.Load (nullptr, source, "Data", {}, {})) << takeMessages ();
        const CwSetVarVar& variable = layout.Variables ().front ();
        const auto value = layout.GetValueFromControl (variable, {text ("secret|secret")}, true);
        ASSERT_TRUE (value) << keys;
        EXPECT_THAT (*value, testing::Not (HasSubstr ("secret")));
        EXPECT_EQ (layout.ValueToControlState (variable, CwDataVar {.value = *value}).raw, text ("secret"));
    }

    // Nobody would know why the form stays open.
    EXPECT_FALSE (layout_.GetValueFromControl (Variable ("Type=Password\nCryptKey=abc\n"), {text ("a|a")}, true));
    EXPECT_THAT (takeMessages (), HasSubstr ("\"abc\""));
}

TEST_F (SetVarValue, remembersEnteredTexts)
{
    const std::string hostFile = std::string (std::getenv ("VELANTIS_HOME")) + "/store.txt";
    for (const std::string_view store :
         {"HKCU\\Software\\Test\\Store", "C:\\store.txt", "C:/slashes.txt", hostFile.c_str ()})
    {
        const std::string keys = CuFormat ("Type=TextStore\nStore=[*]\n", store);
        EXPECT_EQ (layout_.GetValueFromControl (Variable (keys), {text ("new|new|a\\|b")}, false), "new");
        EXPECT_EQ (layout_.ValueToControlState (Variable (keys), {}).raw, text ("|new|a\\|b"));
        layout_.GetValueFromControl (Variable (keys), {text ("new")}, false);
        EXPECT_EQ (layout_.ValueToControlState (Variable (keys), {}).raw, text (""));
    }
    EXPECT_FALSE (CuDrive::FileExists ("C:\\store.txt"));

    CuRegSetStr ("HKCU\\Software\\a/b\\Store", "kept");
    EXPECT_EQ (layout_.ValueToControlState (Variable ("Type=TextStore\nStore=HKCU\\Software\\a/b\\Store\n"), {}).raw,
               text ("|kept"));

    const std::string keys = "Type=TextStore\nStore=" + hostFile + '\n';
    std::ofstream (hostFile) << "old";
    const CwSetVarVar& open = Variable (keys);
    std::ofstream (hostFile) << "of another form|old";
    layout_.GetValueFromControl (open, {text ("new|new|old")}, false);
    EXPECT_EQ (layout_.ValueToControlState (Variable (keys), {}).raw, text ("|new|of another form|old"));

    for (const std::string_view store : {"HKCU\\Software\\Test\\Together", "C:\\together.txt"})
    {
        const std::string shared = CuFormat ("Type=TextStore\nStore=[*]\n", store);
        const CwSetVarVar& variable = Variable (shared);
        {
            std::vector<std::jthread> forms;
            for (const char* const entry : {"a|a", "b|b", "c|c"})
                forms.emplace_back ([&, entry] { layout_.GetValueFromControl (variable, {text (entry)}, false); });
        }
        const auto state = layout_.ValueToControlState (Variable (shared), {});
        EXPECT_EQ (std::get<std::string> (state.raw).size (), std::string_view ("|a|b|c").size ()) << store;
    }

    const std::string unreadable ("old\0texts", 9);
    std::ofstream (hostFile) << unreadable;
    EXPECT_EQ (layout_.GetValueFromControl (Variable (keys), {text ("new|new")}, false), "new");
    EXPECT_EQ (std::filesystem::file_size (hostFile), unreadable.size ());
}

// The value reaches the program as it is: quotes and operators in there are data.
TEST_F (SetVarValue, asksPrograms)
{
    const auto program = std::filesystem::path (std::getenv ("VELANTIS_HOME")) / "check.sh";
    std::ofstream (program) << "#!/bin/sh\n"
                               "[ \"$1\" = 'good \"; exit 1; \"' ] && exit 0\n"
                               "[ \"$1\" = silent ] && exit 3\n"
                               "echo \"No $1 for $2\" >\"$3\"; exit 1\n";
    std::filesystem::permissions (program, std::filesystem::perms::owner_all);
    const CwSetVarVar& variable = Variable ("Type=Text\nCheckCmd32=" + program.string () + "\n");

    EXPECT_TRUE (layout_.GetValueFromControl (variable, {text ("good \"; exit 1; \"")}, true)) << takeMessages ();
    EXPECT_FALSE (layout_.GetValueFromControl (variable, {text ("silent")}, true));
    EXPECT_EQ (takeMessages (), "Invalid input data.");
    EXPECT_FALSE (layout_.GetValueFromControl (variable, {text ("bad")}, true));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10827);
    EXPECT_THAT (takeMessages (), testing::StartsWith ("No bad for V\n"));
    EXPECT_TRUE (layout_.GetValueFromControl (variable, {text ("bad")}, false));

    std::filesystem::permissions (program, std::filesystem::perms::owner_read);
    EXPECT_FALSE (layout_.GetValueFromControl (variable, {text ("secret")}, true));
    EXPECT_THAT (takeMessages (), testing::Not (HasSubstr ("secret"))) << "it may be a password";

    std::filesystem::remove (program);
    EXPECT_FALSE (layout_.GetValueFromControl (variable, {text ("bad")}, true));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10825);
}
}
