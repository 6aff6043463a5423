// A text of several lines. The value has it in one line.
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "text/CuLineEnds.h"

namespace
{
struct MultiText
{
    int lines = 5;
    bool fillsHeight = false, isQtz = false, wrapsWords = false;
};

std::any define (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    const int lines = keys.Integer ("Lines");
    MultiText data {.fillsHeight = keys.Text ("Lines") == "0",
                    .isQtz = keys.IsOn ("QtzNewline"),
                    .wrapsWords = keys.IsOn ("AutoWordWrap")};
    variable.isReadOnly = keys.IsOn ("ReadOnly");
    if (lines > 0)
        data.lines = lines;
    return data;
}

// ---- Its value

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    return CwSetVarCheck::checkText (variable, input.Text ());
}

std::string onOneLine (std::string_view text, char lineBreak)
{
    std::string line;
    for (std::size_t i = 0; i < text.size (); ++i)
        if (!text.substr (i).starts_with ("\r\n"))
            line += text[i];
        else
        {
            line += lineBreak;
            ++i;
        }
    return line;
}

std::optional<std::string> valueOf (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    return onOneLine (input.Text (), variable.As<MultiText> ()->isQtz ? '\n' : CwSetVarLineBreak);
}

CwSetVarRaw stateOf (const CwSetVarVar&, const std::string* value)
{
    std::string lines = value ? *value : std::string ();
    std::ranges::replace (lines, CwSetVarLineBreak, '\n');
    return CuWithCrLf (lines);
}

// ---- Its control

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return variable.As<MultiText> ()->lines * heights.text + 23;
}

bool stretches (const CwSetVarVar& variable)
{
    return variable.As<MultiText> ()->fillsHeight;
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const CmCompoData::ControlState state = make.InitialState (variable);
    CmCompoDataEdit& box = CmCompoDataEdit::New (make.Form (), &variable);
    CmCompoDataField& field = make.AddField (item, {&box});
    make.Create (box, item,
                 CmStyle::Multiline | CmCompoDataBuild::TextStyle (variable) |
                     (variable.As<MultiText> ()->wrapsWords ? CmStyle::WordWrap : 0u),
                 item.place);
    return make.Finish (field, item, state, item.place);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::string text;
    for (const char c : field.Main ()->GetWndText ())
    {
        if (c == '\n')
            text += '\r';
        text += c;
    }
    input.value = std::move (text);
}
}

const CwSetVarKind CmCompoDataKinds::MultiText {.define = define,
                                                .check = check,
                                                .valueOf = valueOf,
                                                .stateOf = stateOf,
                                                .height = height,
                                                .firstLine = CwSetVarFirstLine,
                                                .stretches = stretches,
                                                .build = build,
                                                .read = read,
                                                .isText = true};
