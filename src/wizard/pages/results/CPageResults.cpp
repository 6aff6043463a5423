/*
 * Shows the results of an action one category at a time, with a box to choose from where there are
 * several. The shared state is category_: InitPage reads it from the registry, Fill and the user's
 * choice change it, ShowText looks up its text and SaveSettings stores it. InitPage has to run
 * before Fill, or the saved category has no effect on the first choice.
 */
#include "wizard/pages/results/CPageResults.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "formattext/CwFormatText.h"
#include "platform/ui/text.h"
#include "settings/CwReg.h"
#include "ui/fields/CuComboList.h"
#include "ui/texts/CmScriptFormatTextCtrl.h"

#include <QComboBox>
#include <QLabel>

namespace
{
constexpr char categoryEntry[] = "CurrentResultsCategory";
constexpr int boxHeight = 28, gap = 5, bottomMargin = 10, padding = 9;

// Links would lead nowhere here.
class ResultsText : public CmScriptFormatTextCtrl
{
public:
    explicit ResultsText (QWidget* parent)
        : CmScriptFormatTextCtrl (
              parent, {.header = {},
                       .footer = std::string (CuPickText ({"{\\n}{\\c}Seite {\\p}", "{\\n}{\\c}Page {\\p}"})),
                       .settingsKey = {},
                       .engine = nullptr,
                       .isInDialog = false,
                       .hasLinks = false})
    {
        setAccessibleName (platform::toQt (CuPickText ({"Ergebnis", "Result"})));
        setViewportMargins (padding, padding, padding, padding);
        // The margins lie outside the viewport, so the control has to fill them itself; with the
        // base colour they look like part of the text area.
        setBackgroundRole (QPalette::Base);
        setAutoFillBackground (true);
    }

protected:
    void OnLinkClicked (const std::string&) override {}
};
}

CPageResults::CPageResults (CWizardWindow& dialog)
    : CmClosingPage (dialog, CWizardWindow::Phase::Finished, ResultsChanged, "STDPAGE_RESULTS"),
      categories_ (new QComboBox (this)),
      text_ (new ResultsText (this))
{
    auto* const name = new QLabel (platform::toQt (CuPickText ({"Kategorie", "Category"})), this);
    name->setBuddy (categories_); // screen readers know boxes by their labels only
    name->hide ();
    // Runs on any change of the index, also one made by code, which is why Fill blocks the signals
    // of the box.
    connect (categories_, &QComboBox::currentIndexChanged, this,
             [this]
             {
                 category_ = platform::fromQt (categories_->currentText ());
                 ShowText ();
             });
}

void CPageResults::SetOptions (int buttonId, bool showAlways, const WizardTexts& texts)
{
    buttonId_ = buttonId;
    showsAlways_ = showAlways;
    texts_ = texts;
}

std::string CPageResults::PlainText (const CuNameValueList& results)
{
    const CuMsgSuppress quiet;
    std::string all;
    for (const auto& [category, markup] : results)
    {
        CwFormatText text;
        const bool isGood = text.Parse ({.markup = markup});
        // A text that cannot be parsed or exported is passed on with its markup, so no result is
        // lost. The categories are left out, and each text begins with a line break: "a" and "b"
        // give "\na\nb".
        const auto plain = isGood ? text.ExportText ({.hasNoLineBreaks = true}) : std::nullopt;
        CuAppendFormat (all, "\n[*]", plain.value_or (markup));
    }
    return all;
}

void CPageResults::InitPage ()
{
    const CuMsgSuppress quiet;
    category_ = CwReg::GetString (dialog_.RegistryKey (CWizardWindow::Key::Results), categoryEntry).value_or ("");
}

bool CPageResults::IsWanted () const
{
    return showsAlways_ || dialog_.Model ().results.Count () > 0;
}

void CPageResults::Fill ()
{
    // Without this, clearing the box would set category_ to an empty text and the first new item
    // would replace it, before the wanted category is looked for below.
    const QSignalBlocker quiet (categories_);
    categories_->clear ();
    for (const auto& [category, text] : dialog_.Model ().results)
        categories_->addItem (platform::toQt (category));
    // A category that this action has no result for gives way to the first one, which SaveSettings
    // then stores.
    if (!CuStuff::ComboSelectByText (*categories_, category_) && categories_->count () > 0)
        categories_->setCurrentIndex (0);
    category_ = platform::fromQt (categories_->currentText ());
    ShowText ();
    // The number of categories may have changed, and with it whether the box is seen.
    LayOut ();
}

void CPageResults::ShowText ()
{
    text_->SetText (dialog_.Model ().results.Get (category_).value_or (""));
}

QWidget* CPageResults::FirstControl ()
{
    return text_;
}

bool CPageResults::SaveSettings ()
{
    return CuRegSetStr (dialog_.RegistryKey (CWizardWindow::Key::Results), categoryEntry, category_);
}

void CPageResults::resizeEvent (QResizeEvent*)
{
    LayOut ();
}

void CPageResults::LayOut ()
{
    const QRect area = FieldArea ();
    const bool hasChoice = categories_->count () > 1;
    // At a height of 300 two categories leave 300 - 10 - 33 = 257 for the text; with a single one
    // the box is hidden and the text gets 290.
    const int top = hasChoice ? boxHeight + gap : 0;
    categories_->setVisible (hasChoice);
    categories_->setGeometry (area.left (), 0, area.width (), boxHeight);
    text_->setGeometry (area.left (), top, area.width (), height () - bottomMargin - top);
}
