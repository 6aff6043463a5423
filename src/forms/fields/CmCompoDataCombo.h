// Combo boxes: plain ones, which can keep what was entered before and belong to a date, and those that help with typing.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/fields/CComboBoxExt.h"

#include <array>

class CmCompoDataCombo
    : public CmCompoDataCtl<CComboBoxExt, CmCompoDataCombo, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    // The box keeps so many of the texts that were entered before.
    explicit CmCompoDataCombo (CmCompoData& form, const CwSetVarVar* help = nullptr, int historyLength = 0)
        : CmCompoDataCtl (form, help), historyLength_ (historyLength)
    {
    }

    // What was entered becomes the newest entry.
    void PushHistory ();

    // The month or year of a date: its days follow.
    void SetDateCombos (CmCompoDataCombo* day, CmCompoDataCombo* month, CmCompoDataCombo* year)
    {
        day_ = day;
        month_ = month;
        year_ = year;
    }
    void RefillDays ();

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    const int historyLength_;
    CmCompoDataCombo *day_ = nullptr, *month_ = nullptr, *year_ = nullptr;
};

class CmCompoDataComboExt
    : public CmCompoDataCtl<CComboBoxExt, CmCompoDataComboExt, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    CmCompoDataComboExt (CmCompoData& form, const CwSetVarVar* help, CComboBoxExt::Typing typing,
                         bool matchesAnywhere = false)
        : CmCompoDataCtl (form, help), typing_ (typing), matchesAnywhere_ (matchesAnywhere)
    {
    }

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    const CComboBoxExt::Typing typing_;
    const bool matchesAnywhere_;
};
