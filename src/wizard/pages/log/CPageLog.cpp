/*
 * Shows the messages of a finished action in a list of three columns, with the description of the
 * selected one below. InitPage prepares columns, callbacks and the saved sort column; Fill then
 * copies the rows out of the model into rows_ and adds one list item for each. An item holds the
 * index of its row, and both the description and the sorting look the row up through it, so rows_
 * must keep its order for as long as the items exist. SaveSettings writes to the registry keys
 * that InitPage reads.
 */
#include "wizard/pages/log/CPageLog.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "settings/CwReg.h"
#include "ui/fields/CuComboList.h"
#include "ui/state/CuWindowState.h"
#include "ui/texts/CmStyleList.h"
#include "ui/windows/CuClipboard.h"
#include "wizard/pages/log/CuLogRows.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>

#include <algorithm>

namespace
{
constexpr char pageKey[] = "HKEY_CURRENT_USER\\Software\\Morvane\\Velantis\\PageLog";
constexpr char columnsKey[] = "HKEY_CURRENT_USER\\Software\\Morvane\\Velantis\\PageLog\\List";
constexpr int sortMarkWidth = 20;
// Fill loads the images in this order and gives each item the number of its level, so a new level
// needs its icon at the same position.
constexpr int levelIcons[] = {2344, 2353, 2365, 2345}; // in the order of WizardLogLevel

// The ampersand in the text makes a shortcut that Qt passes on to the buddy, so Alt and the letter
// lead to the field.
QLabel* makeLabel (QWidget* parent, const CuText& text, QWidget* field)
{
    auto* const label = new QLabel (platform::toQt (CuPickText (text)), parent);
    label->setAlignment (Qt::AlignRight | Qt::AlignTop);
    label->setBuddy (field);
    field->setAccessibleName (platform::toQt (CuPlainTitle (CuPickText (text))));
    return label;
}
}

// The labels are declared ahead of the fields and so are initialised first, when there is no field
// yet to be their buddy. They start as null and are made in the body.
CPageLog::CPageLog (CWizardWindow& dialog)
    : CmClosingPage (dialog, CWizardWindow::Phase::Finished, LogChanged, "STDPAGE_LOG"),
      messagesLabel_ (nullptr),
      descriptionLabel_ (nullptr),
      messages_ (new UiReportList (this)),
      description_ (new CmStyleList (this, CmStyleList::Mode::Text))
{
    messagesLabel_ = makeLabel (this, {"&Meldungen:", "&Messages:"}, messages_);
    descriptionLabel_ = makeLabel (this, {"B&eschreibung:", "&Description:"}, description_);
}

void CPageLog::SetOptions (int buttonId, bool showAlways)
{
    buttonId_ = buttonId;
    showsAlways_ = showAlways;
}

void CPageLog::InitPage ()
{
    const std::string titles[] = {std::string (CuPickText ({"Wichtigkeit", "Level"})),
                                  std::string (CuPickText ({"Meldung", "Message"})),
                                  std::string (CuPickText ({"Kategorie", "Category"}))};
    messages_->setColumns (titles);
    QHeaderView& header = *messages_->header ();
    header.setStretchLastSection (false);
    header.setSectionResizeMode (static_cast<int> (CuStuff::LogColumn::Message), QHeaderView::Stretch);
    // Leaves room for the sort mark, but never less than 100: a hint of 70 gives 90 and so 100, a
    // hint of 95 gives 115. This stands before the loading of the saved columns, so that it cannot
    // overwrite them.
    for (int column = 0; column < 3; ++column)
        messages_->setColumnWidth (column, std::max (100, header.sectionSizeHint (column) + sortMarkWidth));
    messages_->selected = [this] (UiTreeItem*) { ShowDescription (); };
    messages_->headerClicked = [this] (int column) { OnColumnClick (column); };

    // Lasts to the end of the method. Without a saved SortCol the list starts with column 0, the
    // level.
    const CuMsgSuppress quiet;
    CuStuff::ListViewLoadColumns (*messages_, columnsKey);
    CuStuff::ListViewSetSortColumn (*messages_, static_cast<int> (CwReg::GetUInt32 (pageKey, "SortCol").value_or (0)),
                                    false);
}

std::string CPageLog::Title ()
{
    return std::string (CuPickText ({"Abschlussbericht", "Report"}));
}

std::string CPageLog::Subtitle ()
{
    // Counts the log of the model, not rows_, which has one row even where nothing was logged.
    return CuStuff::LogSubtitle (dialog_.Model ().log.size ());
}

bool CPageLog::IsWanted () const
{
    return showsAlways_ || !dialog_.Model ().log.empty ();
}

void CPageLog::Fill ()
{
    if (messages_->images.empty ()) // not at the start, which would take longer
        for (const int icon : levelIcons)
            messages_->images.push_back (platform::iconOf (icon));
    rows_ = CuStuff::LogRows (dialog_.Model ());
    messages_->clear ();
    for (std::size_t i = 0; i < rows_.size (); ++i)
    {
        const WizardLogEntry& row = rows_[i];
        UiTreeItem& item = *messages_->add (CuStuff::LogLevelText (row.level), static_cast<int> (row.level));
        item.setText (1, row.text);
        item.setText (2, row.category);
        // Stored as std::size_t; std::any_cast throws if a reader names any other type.
        item.data = i;
    }
    messages_->setCurrentItem (messages_->root ());
    ShowDescription ();
}

void CPageLog::ShowDescription ()
{
    const UiTreeItem* const item = messages_->current ();
    // The tag in front removes the previous description, also where no item is selected and
    // nothing follows it.
    description_->AddString ("<clear>" + (item ? rows_[std::any_cast<std::size_t> (item->data)].description : ""));
}

void CPageLog::OnColumnClick (int column)
{
    // Must come before isDescending is read, so that the sorting follows the state that this click
    // has led to.
    CuStuff::ListViewSetSortColumn (*messages_, column, true);
    const bool isAscending = !messages_->isDescending ();
    const auto rowOf = [this] (const UiTreeItem& item) -> const WizardLogEntry&
    { return rows_[std::any_cast<std::size_t> (item.data)]; };
    // Descending order swaps the two rows instead of negating the result. With a negation two
    // equal rows would each come before the other, which a sort does not allow.
    messages_->sort (
        [&] (const UiTreeItem& a, const UiTreeItem& b)
        {
            return CuStuff::IsLogRowBefore (rowOf (isAscending ? a : b), rowOf (isAscending ? b : a),
                                            static_cast<CuStuff::LogColumn> (column));
        });
}

// Whoever is asked what has happened wants to send all of it, not the word of one cell.
bool CPageLog::keyBefore (QWidget*, const QKeyEvent& key)
{
    const CuMsgSuppress quiet;
    // LogText starts with a line break, which the trimming removes. If the copying fails, the
    // result is false, as for any other key.
    return key.matches (QKeySequence::Copy) && CuStuff::CopyToClipboard (CuTrim (CuStuff::LogText (rows_)));
}

QWidget* CPageLog::FirstControl ()
{
    return messages_;
}

bool CPageLog::SaveSettings ()
{
    // If the columns cannot be saved, the sort column is not written either.
    return CuStuff::ListViewSaveColumns (*messages_, columnsKey) &&
           CwReg::SetUInt32 (pageKey, "SortCol", messages_->sortColumn ());
}

CmWizardPage::Columns CPageLog::WantedColumns () const
{
    const auto widthOf = [&] (const QLabel& label)
    { return CuStuff::FitTextToWidth (platform::fromQt (label.text ()), font ()); };
    return {std::max (widthOf (*messagesLabel_), widthOf (*descriptionLabel_)) + 10, 0};
}

void CPageLog::resizeEvent (QResizeEvent*)
{
    constexpr int gap = 5, bottomMargin = 10;
    const QRect area = FieldArea ();
    const int lineHeight = dialog_.LineHeight (), room = height () - bottomMargin;
    // The description gets six lines and the list the rest. With lines of 16 and a height of 400,
    // low is 102 and high 390 - 102 - 5 = 283. At a height of 200 high would be only 83, so the
    // list takes three quarters of 190, which is 142, and 43 remain for the description.
    int low = 6 * lineHeight + 6, high = room - low - gap;
    if (high < low)
    {
        high = 3 * room / 4;
        low = room - high - gap;
    }
    messagesLabel_->setGeometry (0, 0, LabelWidth (), lineHeight);
    messages_->setGeometry (area.left (), 0, area.width (), high);
    descriptionLabel_->setGeometry (0, high + gap, LabelWidth (), lineHeight);
    description_->setGeometry (area.left (), high + gap, area.width (), low);
}
