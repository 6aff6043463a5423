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
                        // Texts of definitions have their line breaks already. More must not push other lines out of
                        // sight, and a label of one line shows more without any.
                        QLabel& shown = *label->GetControl ();
                        const bool hasLines = shown.text ().contains (u'\n');
                        shown.setWordWrap (true);
                        shown.setWordWrap (hasLines ? shown.heightForWidth (shown.width ()) <= shown.height ()
                                                    : shown.height () >= 2 * shown.fontMetrics ().height ());
                        return true;
                    });
}

const CwSetVarKind CmCompoDataKinds::Label {
    .role = CwSetVarKind::Role::Label, .define = define, .canBeRequired = false, .height = height, .build = build};
