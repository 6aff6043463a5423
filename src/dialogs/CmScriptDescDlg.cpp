/*
 * Shows a text with an optional heading in a text view that fills the frame dialog. The
 * constructor settles the title and the key for the window state; makeContent then writes the
 * heading and adds the text after it.
 */
#include "dialogs/CmScriptDescDlg.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "ui/texts/CuRichText.h"

#include <QTextBrowser>

namespace
{
std::string titleOf (const std::string& given)
{
    return !given.empty () ? given : std::string (CuPickText ({"Beschreibung", "Description"}));
}
}

// The base is built before the members, so the title is read before the description is moved.
CmScriptDescDlg::CmScriptDescDlg (QWidget* owner, Description description)
    : UiFrameDialog (
          owner, {.title = titleOf (description.title), .stateKey = "HKCU\\Software\\Morvane\\QTZ\\DescriptionDlg"},
          Buttons::Ok),
      description_ (std::move (description))
{
}

void CmScriptDescDlg::makeContent ()
{
    const CuMsgSuppress quiet;
    text_ = new QTextBrowser (this);
    text_->setAccessibleName (windowTitle ());
    if (const std::string_view heading = CuTrim (description_.heading); !heading.empty ())
        CuStuff::SetRichText (*text_, std::string (heading) + '\n', CuStuff::PlainText);
    const std::string_view text = CuTrim (description_.text);
    if (!description_.isRich || !CuStuff::SetRichText (*text_, text, CuStuff::AtEnd))
        CuStuff::SetRichText (*text_, text, CuStuff::AtEnd | CuStuff::PlainText); // what cannot be read, as it is
    // Adding at the end may leave the cursor there, but reading starts at the top.
    text_->moveCursor (QTextCursor::Start);
}

void CmScriptDescDlg::placeContent (const QRect& place)
{
    text_->setGeometry (place);
}

QWidget* CmScriptDescDlg::mainControl () const
{
    return text_;
}
