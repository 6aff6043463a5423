// An editor for texts with bold words, lists and indents.
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "text/CuSimpleHtml2Rtf.h"
#include "text/CuSimpleRtf2Html.h"
#include "ui/texts/CmScriptRichEditCtrl.h"

#include <QTextEdit>

namespace
{
// The editor itself works with RTF in all three cases. For SimpleHtml the text is converted on the
// way in by stateOf () and on the way out by valueOf ().
struct RichEdit
{
    // The order has to match the list of names that define () gives for ContentType.
    enum class Content
    {
        FullRtf,
        SimpleRtf,
        SimpleHtml
    };

    // FullRtf also switches on the NativeKeys option of the editor in build ().
    Content content = Content::FullRtf;
    // 0 or less means no fixed number of lines; stretches () then reports that the field may grow.
    int lines = 0;
    bool wrapsWords = false, hasButtons = true, isBorderless = false;
};

std::any define (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    RichEdit data {.content = keys.RequiredOneOf<RichEdit::Content> ("ContentType", "FullRtf|SimpleRtf|SimpleHtml"),
                   .lines = keys.Integer ("Lines"),
                   .wrapsWords = keys.IsOn ("AutoWordWrap"),
                   .hasButtons = keys.IsOn ("Buttons", true)};
    // Stored in the variable rather than in RichEdit; height () and build () read it from there.
    variable.isReadOnly = keys.IsOn ("ReadOnly");
    data.isBorderless = keys.IsOn ("Borderless");
    return data;
}

// ---- Its value

std::optional<std::string> valueOf (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    // For both RTF kinds the text of the editor is the value, unchanged.
    if (variable.As<RichEdit> ()->content != RichEdit::Content::SimpleHtml)
        return input.Text ();
    CuSimpleRtf2Html html;
    // nullopt says that the RTF could not be converted, which differs from an empty string as the
    // value of an empty text.
    return html.Tokenize (input.Text ()) ? std::optional (std::string (html.Text ())) : std::nullopt;
}

CwSetVarRaw stateOf (const CwSetVarVar& variable, const std::string* value)
{
    // A null value means that there is none and gives an empty editor. RTF is passed on as it is.
    if (!value || variable.As<RichEdit> ()->content != RichEdit::Content::SimpleHtml)
        return value ? *value : std::string ();
    CuSimpleHtml2Rtf rtf;
    rtf.Tokenize (*value);
    return std::string (rtf.Text ());
}

// ---- Its control

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    const RichEdit& data = *variable.As<RichEdit> ();
    constexpr int marginsInside = 8;
    // The toolbar needs room only if there are buttons and the text can be edited; a read-only
    // field is lower by ToolbarHeight.
    return heights.Lines (data.lines) + marginsInside +
           (data.hasButtons && !variable.isReadOnly ? CmScriptRichEditCtrl::ToolbarHeight : 0);
}

bool stretches (const CwSetVarVar& variable)
{
    return variable.As<RichEdit> ()->lines <= 0;
}

// The control and its window are two objects: MakeWindow () creates an Editor, the Editor reports
// changes back to the control, and GetText () and SetText () reach it through On<Editor>.
class CmCompoDataRichEdit
    : public CmCompoDataCtl<CmScriptRichEditCtrl, CmCompoDataRichEdit, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    CmCompoDataRichEdit (CmCompoData& form, const CwSetVarVar* help, unsigned options)
        : CmCompoDataCtl (form, help), options_ (options)
    {
    }

    // As RTF; nothing where nobody has written anything. A text that nobody has changed is the one given, with all that
    // the editor does not know.
    std::string GetText () const;
    void SetText (std::string_view rtf);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Editor;

    const unsigned options_; // of CmScriptRichEditCtrl
    // The text last passed to SetText (), returned by GetText () as long as the document is
    // unmodified.
    std::string given_;
};

// As a nested class it may read the private options_ of the control. It keeps a reference to the
// control, which must outlive it.
class CmCompoDataRichEdit::Editor : public CmScriptRichEditCtrl
{
public:
    Editor (QWidget* parent, CmCompoDataRichEdit& control)
        : CmScriptRichEditCtrl (parent, control.options_), control_ (control)
    {
    }

protected:
    // Passes changes in the editor on as changes of the control.
    void OnContentChanged () override { control_.FireChanged (); }

private:
    CmCompoDataRichEdit& control_;
};

QWidget* CmCompoDataRichEdit::MakeWindow (QWidget* parent, unsigned)
{
    // The style is not used, as the look and behaviour of the editor come from options_.
    return new Editor (parent, *this);
}

std::string CmCompoDataRichEdit::GetText () const
{
    return On<Editor> (std::string (),
                       [this] (const Editor& editor)
                       {
                           // Emptiness is tested first, so that a cleared editor gives an empty
                           // string and not RTF without words; read () relies on this for required
                           // fields. The unmodified case needs SetContent () to leave the
                           // document's modified flag unset, or given_ would not be returned.
                           return editor.IsEmpty ()                                ? std::string ()
                                  : editor.GetEditor ().document ()->isModified () ? editor.GetContent ()
                                                                                   : given_;
                       });
}

void CmCompoDataRichEdit::SetText (std::string_view rtf)
{
    // Copied, because rtf is only a view and the text is needed again in GetText ().
    given_ = rtf;
    On<Editor> ([rtf] (Editor& editor) { editor.SetContent (rtf); });
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    using Data = RichEdit;
    using Control = CmScriptRichEditCtrl;
    const Data& data = *item.variable->As<Data> ();
    // Gives the flag or 0, so that the options can be joined with | below.
    const auto option = [] (bool isOn, Control::Option value) { return isOn ? value : 0u; };
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    CmCompoDataRichEdit& edit = CmCompoDataRichEdit::New (
        make.Form (), item.variable,
        option (data.wrapsWords, Control::WordWrap) | option (data.hasButtons, Control::Toolbar) |
            option (data.content == Data::Content::FullRtf, Control::NativeKeys) |
            option (item.variable->isReadOnly, Control::ReadOnly) | option (data.isBorderless, Control::Borderless));
    CmCompoDataField& field = make.AddField (item, {&edit});
    make.Create (edit, item, CmStyle::TabStop, item.place);
    make.NumberParts (edit);
    return make.Finish (field, item, state, item.place);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    const CwSetVarVar& variable = *field.variable;
    // The cast holds because build () gives the field a CmCompoDataRichEdit as its one control.
    input.value = static_cast<CmCompoDataRichEdit*> (field.Main ())->GetText ();
    // This kind names no check function, so a missing text is reported here. input.Text () reads
    // the value stored just above, hence the order. A message from the definition goes before the
    // general one.
    if (variable.isRequired && input.Text ().empty ())
        input.complaint =
            !variable.requiredMessage.empty ()
                ? variable.requiredMessage
                : std::string (CuPickText ({"Bitte geben Sie einen Text ein.", "Please enter a text."}));
}

void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    // The state must hold a string, as stateOf () returns it; std::get throws for another type.
    static_cast<CmCompoDataRichEdit*> (field.Main ())->SetText (std::get<std::string> (state));
}
}

// stateOf () and write () bring a value into the editor, read () and valueOf () bring it back.
const CwSetVarKind CmCompoDataKinds::RichEdit {.define = define,
                                               .valueOf = valueOf,
                                               .stateOf = stateOf,
                                               .height = height,
                                               .firstLine = CwSetVarFirstLine,
                                               .stretches = stretches,
                                               .build = build,
                                               .read = read,
                                               .write = write};
