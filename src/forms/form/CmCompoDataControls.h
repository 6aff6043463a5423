// The controls that a form has in any case, and those that several kinds of fields use.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/buttons/CmIconButton.h"
#include "ui/fields/CComboBoxExt.h"
#include "ui/fields/CmVEdit_Pat.h"

#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QScrollBar>
#include <QTabWidget>

#include <functional>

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

// The user can choose another entry, but not none: the usual list gives up its choice at a click beside the entries, or
// with Ctrl on the chosen one.
class CmSingleList : public QListWidget
{
public:
    using QListWidget::QListWidget;

protected:
    QItemSelectionModel::SelectionFlags selectionCommand (const QModelIndex& index, const QEvent*) const override
    {
        return index.isValid () ? QItemSelectionModel::ClearAndSelect : QItemSelectionModel::NoUpdate;
    }
};

// The names of the pages, in place of tabs.
class CmCompoDataPageList
    : public CmCompoDataCtl<QListWidget, CmCompoDataPageList, CmCompoDataConn::Help | CmCompoDataConn::Focus>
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

    std::function<void ()> press; // what it does to the field

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
};

// A text box, of one line or several.
class CmCompoDataEdit
    : public CmCompoDataCtl<QWidget, CmCompoDataEdit, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
    virtual void OnChanged () { FireChanged (); }
};

// A text box of one line that shows whether its text is as it must be.
class CmCompoDataVEditPat
    : public CmCompoDataCtl<CmVEdit_Pat, CmCompoDataVEditPat, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    explicit CmCompoDataVEditPat (CmCompoData& form, const CwSetVarVar* help,
                                  CmVEdit_Pat::Type type = CmVEdit_Pat::Type::None)
        : CmCompoDataCtl (form, help), type_ (type)
    {
    }

    // False, after a message, for expressions that cannot be read. Nothing to do in a form that is only measured.
    bool SetPatterns (std::string_view partial, std::string_view complete, CmVEdit_Pat::Characters characters = {},
                      unsigned flags = CuRegex::Atl);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    const CmVEdit_Pat::Type type_;
};

// A combo box, which may help with typing.
class CmCompoDataCombo
    : public CmCompoDataCtl<CComboBoxExt, CmCompoDataCombo, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using Typing = CComboBoxExt::Typing;

    explicit CmCompoDataCombo (CmCompoData& form, const CwSetVarVar* help, Typing typing = Typing::Plain,
                               bool matchesAnywhere = false)
        : CmCompoDataCtl (form, help), typing_ (typing), matchesAnywhere_ (matchesAnywhere)
    {
    }

    void TakeTyped () override { GetControl ()->TakeTyped (); }

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
    virtual void OnChanged () { FireChanged (); }

private:
    const Typing typing_;
    const bool matchesAnywhere_;
};
