// What divides a form: a box around some fields, a line between them.
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "ui/fields/CGroupLine.h"

#include <QGroupBox>

namespace
{
class CmCompoDataGroupbox : public CmCompoDataCtl<QGroupBox, CmCompoDataGroupbox>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned) override { return new QGroupBox (parent); }
};

class CmCompoDataGroupLine : public CmCompoDataCtl<CGroupLine, CmCompoDataGroupLine>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned) override { return new CGroupLine (parent); }
};

std::any define (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    // Without this entry the rest is skipped, so variable.boxed keeps the value it had.
    if (!keys.Require ("Count"))
        return {};
    variable.boxed = keys.Integer ("Count");
    // A box around nothing is refused: 0 and negative numbers are invalid, 1 is the smallest
    // count.
    if (variable.boxed < 1)
        keys.Invalid ("Count", 10832);
    return {};
}

int height (const CwSetVarVar&, const CwSetVarHeights& heights)
{
    // The height follows the text but never drops below 17: a text height of 13 gives 17, one of
    // 20 gives 20.
    return std::max (heights.text, 17);
}

// Both kinds are built by this one function, and only the class of the control differs. The kinds
// below name the instance they need.
template <class Control>
bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    make.InitialState (*item.variable);
    Control& control = Control::New (make.Form ());
    // The control joins the field before Create is called for it. It is the field's only control,
    // as a box or a line has no input beside it.
    make.AddField (item, {&control});
    make.Create (control, item, 0, item.place, item.text);
    return true;
}
}

const CwSetVarKind CmCompoDataKinds::Groupbox {.role = CwSetVarKind::Role::Box,
                                               .define = define,
                                               .canBeRequired = false,
                                               .height = height,
                                               .hasOwnTitle = true,
                                               .build = build<CmCompoDataGroupbox>};

// A line has no define function, as it has no entries of its own to read, unlike the box with its
// Count.
const CwSetVarKind CmCompoDataKinds::Line {.role = CwSetVarKind::Role::Line,
                                           .canBeRequired = false,
                                           .height = height,
                                           .hasOwnTitle = true,
                                           .build = build<CmCompoDataGroupLine>};
