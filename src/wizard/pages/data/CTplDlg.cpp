#include "wizard/pages/data/CTplDlg.h"

#include "base/CuStr.h"
#include "platform/ui/text.h"
#include "ui/messages/CwMsgBox.h"

#include <QLabel>
#include <QLineEdit>

#include <algorithm>

namespace
{
constexpr int wantedWidth = 800, rowHeight = 28, gap = 10;
}

CTplDlg::CTplDlg (QWidget* owner, std::string name, std::vector<std::string> known, std::string dontShowEntry)
    : UiFrameDialog (owner,
                     {std::string (CuPickText ({"Vorlage erstellen", "Create template"})),
                      std::string (CuPickText (
                          {"Bitte geben Sie hier den Namen für die neue Vorlage ein; der Name wird später in "
                           "der Auswahlliste angezeigt, wenn Sie die Werte dieser Vorlage wieder verwenden "
                           "möchten.",
                           "Enter here the name for the new template. The name will be shown in the selection "
                           "list when you want to reuse this template's values."})),
                      {},
                      {}},
                     Buttons::OkCancel, Fixed),
      name_ (std::move (name)),
      known_ (std::move (known)),
      dontShowEntry_ (std::move (dontShowEntry))
{
}

void CTplDlg::makeContent ()
{
    label_ = new QLabel (platform::toQt ("&Name:"), this);
    edit_ = new QLineEdit (platform::toQt (name_), this);
    label_->setBuddy (edit_);
    edit_->selectAll ();
}

void CTplDlg::placeContent (const QRect& place)
{
    const int label = label_->sizeHint ().width ();
    label_->setGeometry (place.left (), place.top (), label, rowHeight);
    edit_->setGeometry (place.left () + label + gap, place.top (), place.width () - label - gap, rowHeight);
}

QSize CTplDlg::contentSize () const
{
    return {wantedWidth, rowHeight};
}

QWidget* CTplDlg::mainControl () const
{
    return edit_;
}

std::string CTplDlg::takeChoice ()
{
    name_ = CuTrim (platform::fromQt (edit_->text ()));
    return name_.empty () ? std::string (CuPickText ({"Bitte geben Sie einen Namen für diese Vorlage ein.",
                                                      "Please enter a name for this template."}))
                          : std::string ();
}

// A name that is in use stands for other values, which would be lost.
bool CTplDlg::agrees ()
{
    if (std::ranges::none_of (known_, [&] (const std::string& known) { return CuStrIEqual (known, name_); }))
        return true;
    std::string text =
        CuFormat ({"Der Name \"[*]\" wird bereits von einer vorhandenen Vorlage verwendet.\n\nWollen Sie "
                   "diese Vorlage überschreiben?",
                   "The name \"[*]\" is already in use by another template.\n\nDo you want to overwrite "
                   "this template with the current values?"},
                  name_);
    if (known_.size () > 1)
    {
        std::string list;
        for (const std::string& known : known_)
            CuAppendFormat (list, "   [*]\n", known);
        CuAppendFormat (text,
                        {"\n\nHinweis: die folgenden [*] Vorlagen existieren bereits:\n[*]",
                         "\n\nNote: the following [*] templates already exist:\n[*]"},
                        known_.size (), list);
    }
    CwMsgBox::Options options;
    options.dontShowEntry = dontShowEntry_;
    options.dontShowAnswer = 0;
    options.buttons = CuPickText ({"&&Ü&berschreiben|&-&Abbrechen", "&&&Overwrite|&-&Cancel"});
    return CwMsgBox::Show (this, "Velantis", text, CwMsgBox::Question, options) == 0;
}
