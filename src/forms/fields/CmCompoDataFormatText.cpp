// A text to read: lines with simple styles, or a whole document, whose links call a handler.
#include "base/CuFail.h"
#include "formattext/CwFormatText.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "forms/functions/CmCompoDataCall.h"
#include "platform/ui/fonts.h"
#include "platform/ui/metrics.h"
#include "ui/texts/CmScriptFormatTextCtrl.h"
#include "ui/texts/CmStyleList.h"

#include <algorithm>

namespace
{
struct FormatText
{
    int lines = 0;
    bool isExtended = false, isTransparent = false;
    std::string printHeader, printFooter, store, constantValue;
};

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    FormatText data {.lines = keys.Integer ("Lines"),
                     .isExtended = keys.IsOn ("Extended"),
                     .isTransparent = keys.IsOn ("Transparent"),
                     .printHeader = keys.Shown ("PrintHeader"),
                     .printFooter = keys.Shown ("PrintFooter"),
                     .store = keys.Text ("Store"),
                     .constantValue = keys.Shown ("ConstantValue")};
    std::erase (data.constantValue, CwSetVarLineBreak);
    return data;
}

// ---- Its place

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return heights.Lines (variable.As<FormatText> ()->lines);
}

// A document that never changes is shown as a whole.
int heightIn (const CwSetVarVar& variable, int width, const CwSetVarSurroundings& around)
{
    const auto& data = *variable.As<FormatText> ();
    if (!data.isExtended || data.constantValue.empty ())
        return 0;
    const CuMsgSuppress quiet; // its control tells what is wrong
    CwFormatText text (around.engine);
    if (!text.Parse ({.markup = data.constantValue,
                      .face = around.font.face,
                      .points = platform::pixelsToPoints (around.font.height),
                      .isInDialog = data.isTransparent}))
        return 0;
    const int frame = data.isTransparent ? 0 : 2 * CmScriptFormatTextCtrl::inset, room = std::max (width - frame, 1);
    const QSize size = text.Layout (room);
    return size.height () + frame + (size.width () > room ? platform::metrics::scrollBar : 0);
}

int firstLine (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return variable.As<FormatText> ()->isTransparent ? heights.text : heights.Edit (); // without a frame, or with one
}

bool stretches (const CwSetVarVar& variable)
{
    const auto& data = *variable.As<FormatText> ();
    return data.lines <= 0 && data.constantValue.empty ();
}

// ---- Lines

class CmCompoDataStyleList : public CmCompoDataCtl<CmStyleList, CmCompoDataStyleList, CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    void SetText (std::string_view text)
    {
        GetControl ()->AddString ("<clear>");
        if (!text.empty ())
            GetControl ()->AddString (text);
    }

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned) override
    {
        return new CmStyleList (parent, CmStyleList::Mode::Text);
    }
};

// ---- A document

class CmCompoDataFormatText
    : public CmCompoDataCtl<CmScriptFormatTextCtrl, CmCompoDataFormatText, CmCompoDataConn::Focus>
{
public:
    // A constant text is shown whatever the value is.
    CmCompoDataFormatText (CmCompoData& form, CmFormatTextOptions options, const std::string& constant)
        : CmCompoDataCtl (form), options_ (std::move (options)), constant_ (constant)
    {
    }

    void SetText (std::string_view text) { GetControl ()->SetText (constant_.empty () ? text : constant_); }

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Viewer;

    const CmFormatTextOptions options_;
    const std::string constant_;
};

class CmCompoDataFormatText::Viewer : public CmScriptFormatTextCtrl
{
public:
    Viewer (QWidget* parent, CmCompoDataFormatText& control)
        : CmScriptFormatTextCtrl (parent, control.options_), control_ (control)
    {
    }

protected:
    void OnLinkClicked (const std::string& id) override
    {
        const CwSValue argument = CmCompoDataExt::MakeStruct ("DataFormatTextLink", {CwSValue::String (id)});
        if (control_.Field ())
            control_.owner_.CallHandler (CmCompoDataEvent::FormatTextLink, control_.Field (), {&argument, 1});
    }

private:
    CmCompoDataFormatText& control_;
};

QWidget* CmCompoDataFormatText::MakeWindow (QWidget* parent, unsigned)
{
    return new Viewer (parent, *this);
}

// ---- Both

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const auto& data = *item.variable->As<FormatText> ();
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    CmCompoDataConn& text = data.isExtended ? static_cast<CmCompoDataConn&> (CmCompoDataFormatText::New (
                                                  make.Form (),
                                                  CmFormatTextOptions {.header = data.printHeader,
                                                                       .footer = data.printFooter,
                                                                       .settingsKey = data.store,
                                                                       .engine = make.Form ().CallingEngine (),
                                                                       .isInDialog = data.isTransparent},
                                                  data.constantValue))
                                            : CmCompoDataStyleList::New (make.Form ());
    CmCompoDataField& field = make.AddField (item, {&text});
    make.Create (text, item, CmStyle::TabStop, item.place);
    return make.Finish (field, item, state, item.place);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    if (const auto* const list = dynamic_cast<const CmCompoDataStyleList*> (field.Main ()))
        input.value = list->GetControl ()->GetText ();
    else
        input.value = static_cast<CmCompoDataFormatText*> (field.Main ())->GetControl ()->Markup ();
}

void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const auto& text = std::get<std::string> (state);
    if (auto* const list = dynamic_cast<CmCompoDataStyleList*> (field.Main ()))
        list->SetText (text);
    else
        static_cast<CmCompoDataFormatText*> (field.Main ())->SetText (text);
}
}

bool Func_DataFormatText_Reset (CwSCall& call)
{
    using namespace CmCompoDataCall;
    return onField (call, writing, {&CmCompoDataKinds::FormatText},
                    [] (const CmCompoData&, const CmCompoDataField& field)
                    {
                        if (auto* const text = dynamic_cast<CmScriptFormatTextCtrl*> (field.Main ()->Window ()))
                            text->ResetBeforeNextText ();
                        return true;
                    });
}

const CwSetVarKind CmCompoDataKinds::FormatText {.define = define,
                                                 .canBeRequired = false,
                                                 .height = height,
                                                 .heightIn = heightIn,
                                                 .firstLine = firstLine,
                                                 .stretches = stretches,
                                                 .build = build,
                                                 .read = read,
                                                 .write = write};
