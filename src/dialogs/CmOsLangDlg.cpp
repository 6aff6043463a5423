#include "dialogs/CmOsLangDlg.h"

#include "dialogs/CmLangPane.h"
#include "dialogs/CmOsPane.h"
#include "platform/ui/text.h"
#include "settings/CwReg.h"
#include "ui/state/CuWindowState.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

namespace
{
constexpr char favoritesEntry[] = "Favorites", usualFavorites[] = "DE|EN";

QString picked (const CuText& text)
{
    return platform::toQt (CuPickText (text));
}

UiFrameDialog::Look completed (UiFrameDialog::Look look, CwSDialogMode mode)
{
    static const CuText titles[] = {
        {"Auswahl von Betriebssystemen", "Operating System Selection"},
        {"Auswahl von Sprachen", "Language Selection"},
        {"Auswahl von Betriebssystemen und Sprachen", "Operating System and Language Selection"}};
    static const CuText headers[] = {
        {"Bitte wählen Sie ein oder mehrere Betriebssysteme aus.", "Please select one or several operating systems."},
        {"Bitte wählen Sie eine oder mehrere Sprachen aus.", "Please select one or several languages."},
        {"Bitte wählen Sie eine Kombination von Betriebssystemen und Sprachen aus.",
         "Please select a combination of operating systems and languages."}};
    const auto place = static_cast<std::size_t> (mode);
    if (look.title.empty ())
        look.title = CuPickText (titles[place]);
    if (look.header.empty ())
        look.header = CuPickText (headers[place]);
    return look;
}

constexpr int firstRow = 5; // where the text of a tree begins, which the label in front of it stands on one line with

QLabel* addLabel (QGridLayout& grid, QWidget& control, const CuText& text, Qt::Alignment alignment)
{
    auto* const label = new QLabel (picked (text), grid.parentWidget ());
    label->setBuddy (control.focusProxy () ? control.focusProxy () : &control);
    if (alignment == Qt::AlignTop)
        label->setContentsMargins (0, firstRow, 0, 0);
    grid.addWidget (label, grid.rowCount (), 0, alignment);
    grid.addWidget (&control, grid.rowCount () - 1, 1);
    return label;
}
}

CmOsLangDlg::CmOsLangDlg (QWidget* owner, Look look, CwSDialogMode mode, bool withOldSystems, Choice choice)
    : UiFrameDialog (owner, completed (std::move (look), mode)),
      mode_ (mode),
      withOldSystems_ (withOldSystems),
      choice_ (std::move (choice))
{
}

void CmOsLangDlg::makeContent ()
{
    content_ = new QWidget (this);
    auto* const grid = new QGridLayout (content_);
    grid->setContentsMargins ({});
    grid->setHorizontalSpacing (12);
    grid->setColumnStretch (1, 1);
    if (HasSystems ())
        AddSystems (*grid);
    if (HasLanguages ())
        AddLanguages (*grid);
}

void CmOsLangDlg::AddSystems (QGridLayout& grid)
{
    architectures_ = new QComboBox (content_);
    for (const auto& [value, text] : {std::pair {1, CuText {"Nur 32 Bit", "Only 32 bit"}},
                                      {2, {"Nur 64 Bit", "Only 64 bit"}},
                                      {3, {"Nur 32 und 64 Bit", "Only 32 and 64 bit"}},
                                      {CuArchitecture::Any, {"Alle", "All"}}})
        architectures_->addItem (picked (text), value);
    const int known = architectures_->findData (choice_.architectures);
    architectures_->setCurrentIndex (known >= 0 ? known : architectures_->count () - 1);
    addLabel (grid, *architectures_, {"&Prozessorarchitektur:", "&Processor architecture:"}, Qt::AlignVCenter);

    systems_ = new CmOsPane (content_, withOldSystems_);
    systems_->Tree ().setAccessibleName (picked ({"Betriebssysteme", "Operating systems"}));
    addLabel (grid, *systems_, {"&Betriebssystem:", "Operating &System:"}, Qt::AlignTop);
    grid.setRowStretch (grid.rowCount () - 1, 1);

    systemsText_ = new QLineEdit (content_);
    systemsText_->setReadOnly (true);
    systemsText_->setAccessibleName (picked ({"Ausgewählte Betriebssysteme", "Selected operating systems"}));
    grid.addWidget (systemsText_, grid.rowCount (), 1);

    systems_->changed = [this] { ShowSystems (); };
    connect (architectures_, &QComboBox::currentIndexChanged, this, [this] { ShowSystems (); });
    systems_->SetRanges (choice_.systems);
    const CuMsgSuppress quiet;
    if (!look ().stateKey || !CuStuff::TreeRestoreState (systems_->Tree (), nullptr, *look ().stateKey + "Os"))
        systems_->Tree ().setFirstVisible (systems_->Tree ().root ());
}

void CmOsLangDlg::AddLanguages (QGridLayout& grid)
{
    const CuMsgSuppress quiet;
    const auto favorites = look ().stateKey ? CwReg::GetString (*look ().stateKey, favoritesEntry) : std::nullopt;
    languages_ = new CmLangPane (content_, favorites.value_or (usualFavorites));
    languages_->Tree ().setAccessibleName (picked ({"Sprachen", "Languages"}));
    addLabel (grid, *languages_, {"&Sprache:", "&Language:"}, Qt::AlignTop);
    grid.setRowStretch (grid.rowCount () - 1, 1);
    languagesText_ = new QLabel (content_);
    grid.addWidget (languagesText_, grid.rowCount (), 1);

    languages_->changed = [this] { languagesText_->setText (platform::toQt (languages_->Summary ())); };
    if (choice_.languages)
        languages_->SetLanguages (*choice_.languages);
    else
        languages_->changed ();
    if (!look ().stateKey || !CuStuff::TreeRestoreState (languages_->Tree (), nullptr, *look ().stateKey + "Lang"))
        languages_->OpenGroups ();
}

QSize CmOsLangDlg::contentSize () const
{
    return {640, mode_ == CwSDialogMode::Both ? 560 : 420};
}

QSize CmOsLangDlg::smallestContent () const
{
    return content_->minimumSizeHint ().expandedTo ({440, mode_ == CwSDialogMode::Both ? 340 : 200});
}

QWidget* CmOsLangDlg::mainControl () const
{
    return HasSystems () && !misses_ ? static_cast<QWidget*> (systems_) : languages_;
}

int CmOsLangDlg::Architectures () const
{
    return architectures_->currentData ().toInt ();
}

void CmOsLangDlg::ShowSystems ()
{
    const std::vector<CuOsRange> ranges = systems_->GetRanges ();
    systemsText_->setText (
        platform::toQt (ranges.empty () ? std::string (CuPickText ({"Es wurde kein Betriebssystem ausgewählt",
                                                                    "No operating system has been selected"}))
                                        : CuStuff::FormatOsSpec (ranges, Architectures (), CuOsSpecStyle::Ranges)));
    systemsText_->setCursorPosition (0);
    systemsText_->setToolTip (systemsText_->text ());
}

std::string CmOsLangDlg::takeChoice ()
{
    Choice choice;
    misses_ = false;
    if (HasSystems ())
    {
        choice.systems = systems_->GetRanges ();
        choice.architectures = Architectures ();
        if (choice.systems.empty ())
            return std::string (CuPickText ({"Bitte wählen Sie mindestens ein Betriebssystem aus der Liste aus.",
                                             "Please select at least one operating system from the list."}));
    }
    if (HasLanguages ())
    {
        choice.languages = languages_->GetLanguages ();
        misses_ = !choice.languages;
        if (misses_)
            return std::string (CuPickText ({"Bitte wählen Sie mindestens eine Sprache aus der Liste aus.",
                                             "Please select at least one language from the list."}));
    }
    choice_ = std::move (choice);
    return {};
}

void CmOsLangDlg::done (int answer)
{
    if (look ().stateKey)
    {
        const CuMsgSuppress quiet;
        const std::string& key = *look ().stateKey;
        if (systems_)
            CuStuff::TreeSaveState (systems_->Tree (), nullptr, key + "Os", ~0u);
        if (languages_)
        {
            CuStuff::TreeSaveState (languages_->Tree (), nullptr, key + "Lang", ~0u);
            CuRegSetStr (key, favoritesEntry, languages_->GetFavorites ());
        }
    }
    UiFrameDialog::done (answer);
}
