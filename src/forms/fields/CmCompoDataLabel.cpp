// A text of several lines. Handlers can change it where it has a name.
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "forms/functions/CmCompoDataCall.h"

#include <QLabel>

using namespace CmCompoDataCall;

namespace
{
struct Label
{
    int lines = 0; // at least
};

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    return Label {keys.Integer ("Lines")};
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return variable.As<Label> ()->lines * heights.text;
}

// The text is there already, as a description.
bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    make.InitialState (*item.variable);
    make.AddField (item, {make.Description ()});
    return true;
}
}

bool Func_DataLabel_SetText (CwSCall& call)
{
    return onField (call, writing, {&CmCompoDataKinds::Label},
                    [&call] (const CmCompoData&, const CmCompoDataField& field)
                    {
                        auto* const label = static_cast<CmCompoDataStatic*> (field.Main ());
                        label->isFixed = true;
                        label->SetWndText (call.Text (1));
                        // Texts of definitions have their line breaks already. More would hide the end of a full label.
                        QLabel& shown = *label->GetControl ();
                        const auto lines = shown.text ().count (u'\n') + 1;
                        shown.setWordWrap (shown.height () >= (lines + 1) * shown.fontMetrics ().height ());
                        return true;
                    });
}

const CwSetVarKind CmCompoDataKinds::Label {
    .role = CwSetVarKind::Role::Label, .define = define, .canBeRequired = false, .height = height, .build = build};
