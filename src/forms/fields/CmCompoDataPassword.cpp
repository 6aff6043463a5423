// A password, which may be asked for twice. What is in the field already is never shown.
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "platform/ui/text.h"
#include "settings/CuCrypt.h"
#include "settings/CuSettings.h"

#include <QLineEdit>

namespace
{
constexpr std::string_view inTheClear = "-";
constexpr int passwordIcon = 2687, confirmationGap = 3;

struct Password
{
    int max = 0;
    bool hasConfirmation = true, canShow = false;
    std::string key; // enciphered; "-": the value is in the clear
    CuEnvelope keyMode {};
};

// ---- Its definition

std::any define (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    Password data {.max = std::max (keys.Integer ("Max"), 0),
                   .hasConfirmation = keys.IsOn ("Confirm", true),
                   .canShow = keys.IsOn ("ShowPassword"),
                   .key = keys.IsOn ("OstkKey") ? CuBuiltinKey (CuKey::Product) : keys.Text ("CryptKey"),
                   .keyMode = keys.KeyForPasswords ().mode};
    if (data.key.empty ())
        data.key = keys.KeyForPasswords ().text;
    if (data.key.empty ())
        data.key = inTheClear;
    variable.isSecret = !data.canShow;
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    if (variable.As<Password> ()->hasConfirmation)
        hint.Add ({"Um Tippfehler auszuschließen, wiederholen Sie das Kennwort bitte im Feld darunter.",
                   "To rule out typing errors please repeat your password in the second edit field."});
}

// ---- Its value

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<Password> ();
    const std::vector<std::string> items = CuSplitEscaped (input.Text (), '|', '\\');
    if (items.size () != 2)
        return CwSetVarCheck::say ({"Ungültiges Passwort-Format.", "Invalid password format."});
    std::string complaint = CwSetVarCheck::checkText (variable, items[0], data.max);
    return complaint.empty () && data.hasConfirmation && items[0] != items[1]
               ? CwSetVarCheck::say (
                     {"Das eingegebene Kennwort und die Wiederholung stimmen nicht überein; bitte geben Sie das "
                      "Kennwort "
                      "nochmals ein.",
                      "The password was not correctly confirmed. Be sure that the confirmation exactly matches the "
                      "password."})
               : complaint;
}

std::optional<std::string> valueOf (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<Password> ();
    const std::string password = CuSplitEscaped (input.Text (), '|', '\\').front ();
    return data.key == inTheClear ? password : CuCrypt::EncryptText (data.key, password, data.keyMode);
}

CwSetVarRaw stateOf (const CwSetVarVar& variable, const std::string* value)
{
    const auto& data = *variable.As<Password> ();
    if (!value || value->empty () || data.key == inTheClear)
        return value ? *value : std::string ();
    const CuMsgSuppress quiet;
    return CuCrypt::DecryptText (data.key, *value).value_or ("");
}

// ---- Its controls

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return variable.As<Password> ()->hasConfirmation ? 2 * heights.Edit () + confirmationGap : heights.Edit ();
}

// A text box that can stand for a password: it looks like "******" until somebody changes it. From the first change on,
// whoever made it, the password is what the box shows.
class CmCompoDataPassword : public CmCompoDataEdit
{
public:
    using CmCompoDataEdit::CmCompoDataEdit;

    std::string GetValue () const { return hidden_ ? *hidden_ : GetWndText (); }
    void SetHiddenValue (std::string_view text) { hidden_ = text; }

protected:
    void OnChanged () override
    {
        hidden_.reset ();
        FireChanged ();
    }

private:
    std::optional<std::string> hidden_;
};

// A second box asks for the same again.
bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const auto& password = *variable.As<Password> ();
    const CmCompoData::ControlState state = make.InitialState (variable);
    const std::string* const value = std::get_if<std::string> (&state.raw);
    const bool isEmpty = !value || value->empty (), canShow = password.canShow && isEmpty;

    const int gap = make.SmallGap ();
    QRect place = item.place;
    if (password.hasConfirmation)
        place.setHeight ((place.height () - gap) / 2);
    const int side = place.height ();
    if (canShow)
        place.setWidth (place.width () - side - gap);

    std::vector<CmCompoDataConn*> boxes;
    for (int i = 0; i < (password.hasConfirmation ? 2 : 1); ++i)
        boxes.push_back (&make.Form ().Own (std::make_unique<CmCompoDataPassword> (make.Form (), &variable)));
    CmCompoDataField& field = make.AddField (item, boxes);
    // They have no limit: nobody would see that a password is cut off.
    for (QRect row = place; CmCompoDataConn* const box : boxes)
    {
        make.Create (*box, item, CmStyle::TabStop | CmStyle::Password, row);
        row.translate (0, side + gap);
    }
    if (auto* const again = dynamic_cast<QLineEdit*> (boxes.back ()->Window ()); again && boxes.size () > 1)
    {
        const std::string_view hint = CuPickText ({"Wiederholung", "Repeat"});
        again->setPlaceholderText (platform::toQt (hint));
        boxes.back ()->SetPartName (hint);
    }
    if (canShow)
    {
        const auto show = [boxes]
        {
            for (const CmCompoDataConn* const box : boxes)
                if (auto* const edit = dynamic_cast<QLineEdit*> (box->Window ()))
                    edit->setEchoMode (edit->echoMode () == QLineEdit::Normal ? QLineEdit::Password
                                                                              : QLineEdit::Normal);
        };
        CmCompoDataIconButton& button = CmCompoDataIconButton::New (make.Form (), &variable);
        make.AddCompanion (variable, button);
        make.CreateButton (button, {place.x () + place.width () + gap, place.y (), side, side}, passwordIcon,
                           CuPickText ({"Passwort anzeigen/verbergen", "Display/hide password"}), show);
        button.SetButtonFlag (true);
        place.setWidth (place.width () + gap + side);
    }
    make.Finish (field, item, state, place);
    if (boxes.size () > 1 && variable.initialValue && variable.initialValue->isTyped && !state.isNull)
        boxes.back ()->SetWndText (""); // has yet to be confirmed
    return true;
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::vector<std::string> texts;
    for (const CmCompoDataConn* const edit : field.controls)
        texts.push_back (static_cast<const CmCompoDataPassword*> (edit)->GetValue ());
    input.isTyped = texts.front () != texts.back ();
    texts.resize (2);
    input.value = CuJoinEscaped (texts, '|', '\\');
}

void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const auto& password = std::get<std::string> (state);
    for (CmCompoDataConn* const edit : field.controls)
    {
        edit->SetWndText (password.empty () ? "" : "******");
        static_cast<CmCompoDataPassword*> (edit)->SetHiddenValue (password);
    }
}
}

const CwSetVarKind CmCompoDataKinds::Password {.define = define,
                                               .hint = hint,
                                               .check = check,
                                               .valueOf = valueOf,
                                               .stateOf = stateOf,
                                               .height = height,
                                               .firstLine = CwSetVarFirstLine,
                                               .build = build,
                                               .read = read,
                                               .write = write,
                                               .isText = true};
