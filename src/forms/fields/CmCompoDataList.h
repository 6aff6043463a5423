// Lists of texts: one that is chosen from, or one whose entries are checked.
#pragma once

#include "forms/form/CmCompoDataCtl.h"

#include <QListWidget>

class CmCompoDataList
    : public CmCompoDataCtl<QListWidget, CmCompoDataList, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    enum class Mode
    {
        Pages, // of the form, in place of tabs
        Field,
        FieldWithAction // a double click does the same as the host's default button
    };

    CmCompoDataList (CmCompoData& form, const CwSetVarVar* help, Mode mode)
        : CmCompoDataCtl (form, help), mode_ (mode)
    {
    }

    void Find (const CmCompoDataSearch& search) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    const Mode mode_;
};

class CmCompoDataCheckList
    : public CmCompoDataCtl<QListWidget, CmCompoDataCheckList, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    void Find (const CmCompoDataSearch& search) override;
    bool KeyBefore (const QKeyEvent& key) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    void ShowMenu (QPoint place);
    void CheckAll (bool on);
    void SelectMarked (int step);
};
