// What the host does around a data dialog. The form itself is a double here.
#include "dialogs/CmScriptAdd.h"
#include "driver/UiDriver.h"
#include "messages.h"
#include "platform/ui/UiDialog.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/value/CwSTable.h"
#include "script/value/CwSTree.h"
#include "settings/CwCfgFile.h"
#include "settings/CwReg.h"
#include "ui/windows/CuDataDialog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
class Form : public CuDataDialog
{
public:
    std::function<CuDataAnswer (CuDataRequest& request)> answer;

private:
    CuDataAnswer DoRun (CuDataRequest& request) override { return answer (request); }
    bool DoCheck (std::string_view, bool, std::string_view, std::vector<CwSMsg>&) override { return true; }
};

TEST (DataDlg, keepsTheValuesForTheNextTime)
{
    const UiDriver user;
    Form form;
    CuRegSetStr ("HKCU\\Software\\Form", "DataValuesEx", "of an older version");
    const CwSDataDlgArgs plain {.file = "a.cfg",
                                .section = "Data",
                                .options = 0x1 | 0x200 | 0x800,
                                .registryKey = "HKCU\\Software\\Form",
                                .valueKey = "secret"};
    {
        CmScriptAdd host ({.helpText = "Help"});
        host.entryDepth = 1;
        form.answer = [] (CuDataRequest& request) -> CuDataAnswer
        {
            EXPECT_EQ (request.options, CuDataRequest::NoDefaults | CuDataRequest::NoEscape |
                                            CuDataRequest::MinimizeOnly | CuDataRequest::Trusted);
            EXPECT_EQ (request.helpText, "Help");
            request.values.Set ("Name", {"a|b", false, "more"});
            request.values.Set ("None", {"", true, std::nullopt});
            return {.code = UiDialog::Ok, .button = 2};
        };
        CwSDataDlgArgs arguments = plain;
        EXPECT_EQ (host.DataDlg (arguments), true);
        EXPECT_EQ (arguments.pressed, 2);
    }
    EXPECT_THAT (CwReg::GetString ("HKCU\\Software\\Form", "DataValues").value_or ("Name"),
                 testing::Not (testing::HasSubstr ("Name")));
    EXPECT_FALSE (CwReg::GetString ("HKCU\\Software\\Form", "DataValuesEx")); // newer ones hold

    CmScriptAdd host ({});
    host.dataVariables.Set ("none", {"the script's own", false, std::nullopt});
    form.answer = [] (CuDataRequest& request) -> CuDataAnswer
    {
        EXPECT_EQ (request.values.Get ("Name"), (CwDataVar {"a|b", false, "more"}));
        EXPECT_EQ (request.values.Get ("None")->value, "the script's own");
        return {.code = UiDialog::Cancel, .button = -1};
    };
    CwSDataDlgArgs arguments = plain;
    EXPECT_EQ (host.DataDlg (arguments), false);

    form.answer = [] (CuDataRequest&) { return CuDataAnswer {.code = UiDialog::Abort}; };
    EXPECT_EQ (host.DataDlg (arguments), std::nullopt);
    EXPECT_THAT (takeMessages (), testing::HasSubstr ("An error occurred during initialization of the dialog: 3"));
}

TEST (ExplorerDlg, isAFormWithOneField)
{
    const UiDriver user;
    Form form;
    CmScriptAdd host ({});
    host.dataVariables.Set ("__Config", {"mine", false, std::nullopt});
    const CwSTypeDesc type = CwSTypeDesc::InitTable (CwSType::String, 3);
    CwSValue tree, result;
    tree.Create<CwSTree> ();
    CwSTable& chosen = result.Create<CwSTable> (type);
    CwSExplorerDlgArgs arguments {
        .result = chosen, .tree = tree, .title = "Choose", .header = "One\r\nTwo", .registryKey = "", .minSelect = 1};

    CwSTable answer (type);
    answer.AddRow (std::array {CwSValue::String ("a"), CwSValue::String ("b|"), CwSValue::String ("c")});
    const std::string text = answer.Format (0).value_or ("");
    form.answer = [&] (CuDataRequest& request) -> CuDataAnswer
    {
        EXPECT_EQ (request.definition->GetValue ("Data|Explorer", "Description"), "One\xFETwo");
        EXPECT_EQ (request.definition->GetValue ("Data|Explorer", "Store"),
                   "HKCU\\Software\\Morvane\\QTZ\\ExplorerDlg");
        request.values.Set ("__Config", {text, false, std::nullopt});
        return {.code = UiDialog::Ok};
    };
    ASSERT_TRUE (host.ExplorerDlg (arguments)) << takeMessages ();
    ASSERT_EQ (chosen.GetRowCount (), 1);
    EXPECT_EQ (chosen.Row (0)[1].GetString (), "b|");
    EXPECT_EQ (host.dataVariables.Get ("__Config")->value, "mine");

    chosen.Clear ();
    form.answer = [] (CuDataRequest&) { return CuDataAnswer {.code = UiDialog::Cancel}; };
    ASSERT_TRUE (host.ExplorerDlg (arguments));
    ASSERT_EQ (chosen.GetRowCount (), 1);
    EXPECT_EQ (chosen.Row (0)[2].GetString (), "");
}
}
