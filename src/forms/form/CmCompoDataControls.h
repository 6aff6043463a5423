// The controls of fields that need little beside their widget.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "platform/ui/UiDateEdit.h"
#include "ui/buttons/CmIconButton.h"
#include "ui/fields/CGroupLine.h"
#include "ui/fields/CmVEdit_Int.h"
#include "ui/texts/CmStyleList.h"

#include <QLabel>
#include <QPushButton>
#include <QScrollBar>
#include <QTabWidget>

class CmCompoDataStatic : public CmCompoDataCtl<QLabel, CmCompoDataStatic>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    // A script has set the text: a new layout of the form leaves it as it is.
    bool isFixed = false;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

// The form, or one of its pages.
class CmCompoDataFrame : public CmCompoDataCtl<QWidget, CmCompoDataFrame>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

class CmCompoDataTab : public CmCompoDataCtl<QTabWidget, CmCompoDataTab>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

// Scrolls the current page.
class CmCompoDataScrollBar : public CmCompoDataCtl<QScrollBar, CmCompoDataScrollBar>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

class CmCompoDataGroupLine : public CmCompoDataCtl<CGroupLine, CmCompoDataGroupLine>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

// OK and the others below the form.
class CmCompoDataButtonStd : public CmCompoDataCtl<QPushButton, CmCompoDataButtonStd>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

// Beside a field.
class CmCompoDataIconButton
    : public CmCompoDataCtl<CmIconButton, CmCompoDataIconButton, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

class CmCompoDataVEditPat
    : public CmCompoDataCtl<CmVEdit_Pat, CmCompoDataVEditPat, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    // False, after a message, for expressions that cannot be read. Nothing to do in a form that is only measured.
    bool SetPatterns (std::string_view partial, std::string_view complete, CmVEdit_Pat::Characters characters = {},
                      unsigned flags = CuRegex::Atl);
    void SetPatternType (CmVEdit_Pat::Type type);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

class CmCompoDataVEditInt
    : public CmCompoDataCtl<CmVEdit_Int, CmCompoDataVEditInt, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    CmCompoDataVEditInt (CmCompoData& form, bool isSigned, const CmVEdit_Int::Limits& limits, const CwSetVarVar* help)
        : CmCompoDataCtl (form, help), isSigned_ (isSigned), limits_ (limits)
    {
    }

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    const bool isSigned_;
    const CmVEdit_Int::Limits limits_;
};

class CmCompoDataStyleList : public CmCompoDataCtl<CmStyleList, CmCompoDataStyleList, CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

class CmCompoDataDateTime
    : public CmCompoDataCtl<UiDateEdit, CmCompoDataDateTime, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};
