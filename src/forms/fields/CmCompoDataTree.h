// Objects chosen from a catalogue: from a tree, or with a list beside it.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/trees/CmScriptTreeCtrl.h"

class CmCompoDataTree
    : public CmCompoDataCtl<CmScriptTreeCtrl, CmCompoDataTree, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using Mode = CmScriptTreeCtrl::Mode;

    CmCompoDataTree (CmCompoData& form, Mode mode, CuNameValueList texts, std::string textPresets,
                     const CwSetVarVar* help)
        : CmCompoDataCtl (form, help),
          mode_ (mode),
          texts_ (std::move (texts)),
          textPresets_ (std::move (textPresets))
    {
    }

    // The text of a list of numbers, or of the list's rows; the complaint says what the user still has to do.
    std::string GetRows (std::string_view requiredMessage, std::string& complaint) const;
    void SetRows (std::string_view text);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Tree;

    CwSTypeDesc ListType () const
    {
        return CwSTypeDesc::InitList (mode_ == Mode::Tree ? CwSType::Integer : CwSType::String);
    }

    const Mode mode_;
    const CuNameValueList texts_;
    const std::string textPresets_;
};
