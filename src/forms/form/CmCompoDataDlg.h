// What a form asks of whoever shows it: the data dialog, a page of the wizard, the check of a definition.
#pragma once

#include "base/CuDataVarList.h"

#include <optional>
#include <string_view>

class CmCompoDataDlg
{
public:
    virtual ~CmCompoDataDlg () = default;

    // What a variable starts with; nothing where the host knows no value.
    virtual std::optional<CwDataVar> GetHostValue (std::string_view) { return {}; }

    // Takes the values when the form hands them over, one after the other. False ends that.
    virtual bool AddEntry (std::string_view, const CwDataVar&) { return true; }

    // The form has nothing that could take the focus.
    virtual void FocusHost () {}

    // A button was pressed that is none of the form's own, such as OK.
    virtual void OnCommand (int) {}

    // Another script of the same window is at work, or something that it has started: events of the form are lost
    // meanwhile.
    virtual bool IsScriptRunning () { return false; }
};
