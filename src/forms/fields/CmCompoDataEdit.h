// A text box, of one line or several.
//
// It can stand for a value that it does not show: a password looks like "******" until somebody changes it. From the
// first change on, whoever made it, the value is what the box shows.
#pragma once

#include "forms/form/CmCompoDataCtl.h"

class CmCompoDataEdit
    : public CmCompoDataCtl<QWidget, CmCompoDataEdit, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    // The hidden value, where there is one, else the text.
    std::string GetValue () const { return hidden_ ? *hidden_ : GetWndText (); }

    void SetHiddenValue (std::string_view text) { hidden_ = text; }

    // Alt with an arrow searches for the text.
    void SetQuickSearch (bool on) { isQuickSearch_ = on; }

    bool KeyBefore (const QKeyEvent& key) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    void OnChanged ();

    std::optional<std::string> hidden_;
    bool isQuickSearch_ = false;
};
