#include "dialogs/CmScriptDescDlg.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/ui/text.h"
#include "text/CuSimpleRtf2Html.h"

#include <QTextBrowser>

namespace
{
std::string titleOf (const std::string& given)
{
    return !given.empty () ? given : std::string (CuPickText ({"Beschreibung", "Description"}));
}

// What cannot be read as rich text is shown as it is.
QString htmlOf (std::string_view text, bool isRich)
{
    if (CuSimpleRtf2Html html; isRich && html.Tokenize (text))
        return platform::toQt (html.Text ());
    return QStringLiteral ("<p>") + platform::toQt (text).toHtmlEscaped ().replace (u'\n', QStringLiteral ("<br>")) +
           QStringLiteral ("</p>");
}
}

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
    const std::string_view heading = CuTrim (description_.heading);
    text_->setHtml ((heading.empty () ? QString () : htmlOf (heading, false)) +
                    htmlOf (CuTrim (description_.text), description_.isRich));
}

void CmScriptDescDlg::placeContent (const QRect& place)
{
    text_->setGeometry (place);
}

QWidget* CmScriptDescDlg::mainControl () const
{
    return text_;
}
