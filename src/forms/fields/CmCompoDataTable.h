// Tables: one whose rows are chosen, and one that the user fills in.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/trees/CmScriptMszCtrl.h"
#include "ui/trees/CmScriptTableInputCtrl.h"

class CmCompoDataTable
    : public CmCompoDataCtl<CmScriptMszCtrl, CmCompoDataTable, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    // A list of row numbers as text; the complaint says what the user still has to do.
    std::string GetRows (std::string_view requiredMessage, std::string& complaint) const;
    void SetRows (std::string_view text);

    void Find (const CmCompoDataSearch& search) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Table;
};

class CmCompoDataTableInput : public CmCompoDataCtl<CmScriptTableInputCtrl, CmCompoDataTableInput,
                                                    CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using Definition = CmScriptTableInputCtrl::Definition;

    // With an action, a double click does the same as the host's default button.
    CmCompoDataTableInput (CmCompoData& form, Definition definition, std::vector<std::string> columns,
                           std::vector<int> types, bool hasAction, const CwSetVarVar* help)
        : CmCompoDataCtl (form, help),
          definition_ (std::move (definition)),
          columns_ (std::move (columns)),
          types_ (std::move (types)),
          hasAction_ (hasAction)
    {
    }

    void Init (CmScriptTableInputCtrl::Setup setup, const CmScriptTableInputCtrl::Content& content);

    // The text of a TABLE value.
    std::string GetRows (std::string_view requiredMessage, std::string& complaint) const;
    void SetRows (std::string_view text);

    void Find (const CmCompoDataSearch& search) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Table;

    CwSValue TableOf (std::string_view text) const;

    const Definition definition_;
    const std::vector<std::string> columns_;
    const std::vector<int> types_;
    const bool hasAction_;
};
