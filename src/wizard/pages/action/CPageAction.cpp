/*
 * Lets the user choose an action and, where the model has a list, an element for it, and lets the
 * page be left only when the script accepts a new choice. BuildActions makes radio buttons, a box
 * or a tree by the action mode; from then on, whichever of buttons_, actionBox_ and tree_ is set
 * tells the other methods what they deal with. The controls refer to the model's actions by index
 * or pointer, so they have to be brought up to date when these change: OnPagesChanged only marks
 * this, and UpdatePage does it. OnLeavePage calls UpdatePage first, then compares the choice with
 * the last one accepted.
 */
#include "wizard/pages/action/CPageAction.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/ui/UiRadioButton.h"
#include "platform/ui/UiTree.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "platform/ui/windows.h"
#include "settings/CwReg.h"
#include "start/CApp.h"
#include "ui/fields/CGroupLine.h"
#include "ui/fields/CuTextBlock.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/state/CuWindowState.h"
#include "wizard/frame/CWizardWindow.h"

#include <QApplication>
#include <QButtonGroup>
#include <QComboBox>
#include <QLabel>
#include <QScrollArea>

#include <algorithm>

using platform::toQt;

namespace
{
constexpr int fieldHeight = 28, buttonHeight = 18, gap = 5, lineGap = 7;

// The field may be null, as FirstControl gives none when no radio button is enabled; the label
// then leads nowhere.
QLabel* makeLabel (QWidget* parent, std::string_view text, QWidget* field)
{
    auto* const label = new QLabel (toQt (text), parent);
    label->setAlignment (Qt::AlignRight | Qt::AlignVCenter);
    label->setBuddy (field);
    if (field && !dynamic_cast<QRadioButton*> (field)) // they have their own names
        field->setAccessibleName (toQt (CuWithoutMnemonic (text)));
    return label;
}

// One that differs in letter case counts where there is no other.
int findValue (const QComboBox& box, std::string_view value)
{
    // With the values "abc" and "ABC", "ABC" finds the second and "Abc" the first.
    if (const int exact = box.findData (toQt (value)); exact >= 0)
        return exact;
    for (int i = 0; i < box.count (); ++i)
        if (CuStrIEqual (platform::fromQt (box.itemData (i).toString ()), value))
            return i;
    return -1;
}
}

CPageAction::CPageAction (CWizardWindow& dialog)
    : CmWizardPage (dialog),
      dialog_ (dialog),
      room_ (new QScrollArea (this)),
      header_ (nullptr),
      comboLabel_ (nullptr),
      actionLabel_ (nullptr),
      combo_ (nullptr)
{
    room_->setFrameStyle (QFrame::NoFrame);
    room_->setHorizontalScrollBarPolicy (Qt::ScrollBarAlwaysOff);
    room_->setFocusPolicy (Qt::NoFocus);
    room_->setWidget (new QWidget);
    // This signal comes for every change of focus in the application; ShowFocus picks out those
    // that concern this page.
    connect (qApp, &QApplication::focusChanged, this, [this] { ShowFocus (); });
}

CPageAction::~CPageAction ()
{
    // The child widgets go in the destructor of QWidget, when the members of this class are
    // already gone, and QObject cuts its connections later still. Without this line ShowFocus
    // could run on a half destroyed page.
    disconnect (qApp, nullptr, this, nullptr); // the focus still moves while the controls go
}

std::string CPageAction::RegistryKey () const
{
    return dialog_.RegistryKey (CWizardWindow::Key::Action);
}

// ---- The controls

void CPageAction::InitPage ()
{
    const WizardModel& model = dialog_.Model ();
    QWidget* const content = room_->widget ();
    header_ = new CuTextBlock (content);
    header_->SetText (model.actionHeader);
    if (model.combo)
    {
        combo_ = new QComboBox (content);
        comboLabel_ = makeLabel (content, model.combo->label, combo_);
        FillCombo (*model.combo);
        connect (combo_, &QComboBox::currentIndexChanged, this, [this] { dialog_.OnChoiceChanged (); });
    }
    // The label has to wait for BuildActions, because its buddy is one of the controls made there.
    // Until the label exists no radio button may be toggled, as the handler for that uses
    // actionLabel_.
    BuildActions ();
    actionLabel_ =
        makeLabel (content, model.actionLabel.empty () ? CuPickText ({"Aktion:", "Action:"}) : model.actionLabel,
                   FirstControl ());

    const CuMsgSuppress quiet;
    // A single action needs no stored choice. Otherwise the id saved by SaveSettings is looked up,
    // and one that no longer exists selects nothing.
    if (model.actions.size () == 1)
        SelectAction (model.actions.front ().id);
    else if (const auto stored = CwReg::GetString (RegistryKey (), "CurrentAction"))
        SelectAction (*stored);
    if (!model.combo)
        return;
    // A value given by the model goes before the one the user had last time.
    if (!model.combo->selected.empty ())
        SelectComboValue (model.combo->selected);
    else if (const auto stored = CwReg::GetString (RegistryKey (), "CurrentCombo"); stored && !stored->empty ())
        SelectComboValue (*stored);
}

void CPageAction::FillCombo (const WizardCombo& combo)
{
    // Clearing and filling change the current index, which would tell the dialog of choices that
    // nobody has made.
    const QSignalBlocker quiet (combo_);
    combo_->clear ();
    for (const auto& [text, value] : combo.values)
        combo_->addItem (toQt (text), toQt (value));
    // The first item added to an empty box becomes the current one by itself; this takes it back,
    // so that an element counts as chosen only after a real choice.
    combo_->setCurrentIndex (-1);
}

void CPageAction::BuildActions ()
{
    // On the first run there is no control yet, and so no choice to keep.
    const WizardAction* const selected = buttons_ || actionBox_ || tree_ ? GetSelectedAction () : nullptr;
    switch (dialog_.Model ().actionMode)
    {
    case WizardActionMode::Radio: BuildRadioButtons (); break;
    case WizardActionMode::Combo: BuildActionBox (); break;
    case WizardActionMode::Tree:
    case WizardActionMode::TreeVariable: BuildTree (); break;
    }
    // The choice is found again by its id. Radio buttons are not made anew, but here too this
    // matters: an action that has become inactive loses its mark, as SelectAction checks enabled
    // buttons only.
    if (selected)
        SelectAction (selected->id);
}

void CPageAction::BuildRadioButtons ()
{
    const std::vector<WizardAction>& actions = dialog_.Model ().actions;
    // The buttons are made once, with the index of the action as their id. Later runs only enable
    // or disable them, so the number and order of the actions must stay as they were.
    if (!buttons_)
    {
        buttons_ = new QButtonGroup (this);
        for (int i = 0; i < static_cast<int> (actions.size ()); ++i)
        {
            auto* const button = new UiRadioButton (room_->widget ());
            button->doubleClicked = [this] { dialog_.DoDialogAction (*this, "(Next)"); };
            buttons_->addButton (button, i);
        }
        connect (buttons_, &QButtonGroup::idToggled, this,
                 [this] (int, bool isOn)
                 {
                     // A change of choice toggles two buttons, the old one off and the new one on.
                     // The buddy follows both; the dialog hears only of the one that goes on.
                     actionLabel_->setBuddy (FirstControl ()); // its letter presses the button that it leads to
                     if (isOn)
                         dialog_.OnChoiceChanged ();
                 });
    }
    for (int i = 0; i < static_cast<int> (actions.size ()); ++i)
        buttons_->button (i)->setEnabled (actions[static_cast<std::size_t> (i)].isActive);
}

void CPageAction::BuildActionBox ()
{
    if (!actionBox_)
    {
        actionBox_ = new QComboBox (room_->widget ());
        connect (actionBox_, &QComboBox::currentIndexChanged, this, [this] { OnActionBox (); });
    }
    const QSignalBlocker quiet (actionBox_);
    actionBox_->clear ();
    // Row i of the box is entries_[i], headings included. GetSelectedAction and SelectAction
    // depend on this, so both must be filled together.
    entries_ = CuStuff::ListActions (dialog_.Model ().actions);
    for (const CuActionEntry& entry : entries_)
        actionBox_->addItem (toQt (CuStuff::ActionBoxText (entry)));
    actionBox_->setCurrentIndex (lastEntry_ = -1);
}

// Actions stand below the heading before them.
void CPageAction::BuildTree ()
{
    // In Tree mode everything stays unfolded; in TreeVariable the user can fold headings, and the
    // state is kept under stateKey.
    const bool isOpen = dialog_.Model ().actionMode == WizardActionMode::Tree;
    const std::string stateKey = RegistryKey () + "ActionTree";
    if (!tree_)
    {
        tree_ = new UiTree (room_->widget ());
        tree_->setHeaderHidden (true);
        tree_->setRootIsDecorated (!isOpen);
        tree_->setItemsExpandable (!isOpen);
        connect (tree_, &QTreeWidget::itemSelectionChanged, this, [this] { dialog_.OnChoiceChanged (); });
        connect (tree_, &QTreeWidget::itemDoubleClicked, this,
                 [this] (QTreeWidgetItem* item)
                 {
                     // A double click on an item with others below it is not a choice and does not
                     // lead on.
                     if (item->parent () || !item->childCount ())
                         dialog_.DoDialogAction (*this, "(Next)");
                 });
    }
    const QSignalBlocker quiet (tree_);
    tree_->clear ();
    entries_ = CuStuff::ListActions (dialog_.Model ().actions);
    UiTreeItem* heading = nullptr;
    for (const CuActionEntry& entry : entries_)
    {
        // Actions that come before the first heading have none to stand under and go in with a
        // null parent.
        UiTreeItem* const item = tree_->insert (entry.action ? heading : nullptr, entry.text);
        // Headings store a null pointer of the same type, so the any_cast to WizardAction* works
        // for all items filled in here.
        item->data = entry.action;
        if (!entry.action)
        {
            heading = item;
            heading->isBold = true;
            // Enabled but not selectable: it can be folded, yet never becomes the choice.
            heading->setFlags (Qt::ItemIsEnabled);
        }
        else if (!entry.CanBeChosen ())
            item->setFlags (Qt::NoItemFlags);
    }
    // Only the folding is restored here; the selection is left to SelectAction, which looks for
    // the id.
    if (isOpen || !CuStuff::TreeRestoreState (*tree_, nullptr, stateKey, CuStuff::DoNotSelect))
        tree_->expandAll ();
}

// A heading, or an action that is not to be had now, hands the selection on.
void CPageAction::OnActionBox ()
{
    const int place = CuStuff::NearestAction (entries_, lastEntry_, actionBox_->currentIndex ());
    lastEntry_ = place;
    // Setting the index would otherwise call this method again. The dialog is told once, below,
    // when the final entry stands.
    const QSignalBlocker quiet (actionBox_);
    actionBox_->setCurrentIndex (place);
    dialog_.OnChoiceChanged ();
}

// ---- The choice

WizardAction* CPageAction::GetSelectedAction () const
{
    std::vector<WizardAction>& actions = dialog_.Model ().actions;
    // A single action counts as chosen whatever the control shows. In all cases the pointer leads
    // into the model's vector and is good only until that changes.
    if (actions.size () == 1)
        return &actions.front ();
    if (buttons_)
        return buttons_->checkedId () < 0 ? nullptr : &actions[static_cast<std::size_t> (buttons_->checkedId ())];
    if (actionBox_)
        return actionBox_->currentIndex () < 0
                   ? nullptr
                   : entries_[static_cast<std::size_t> (actionBox_->currentIndex ())].action;
    const UiTreeItem* const item = tree_ ? tree_->current () : nullptr;
    // The current item of a tree need not be selected, so being current alone is not a choice.
    return item && item->isSelected () ? std::any_cast<WizardAction*> (item->data) : nullptr;
}

std::optional<std::string> CPageAction::GetSelectedComboValue () const
{
    // No value means no list or nothing chosen; an empty string is the value of a chosen element.
    if (!combo_ || combo_->currentIndex () < 0)
        return std::nullopt;
    return platform::fromQt (combo_->currentData ().toString ());
}

void CPageAction::SelectAction (std::string_view id)
{
    const auto isWanted = [&] (const WizardAction* action) { return action && CuStrIEqual (action->id, id); };
    if (buttons_)
    {
        const std::vector<WizardAction>& actions = dialog_.Model ().actions;
        // An exclusive group does not let its checked button be unchecked. Without this, an id
        // that is not found would leave the old choice standing.
        buttons_->setExclusive (false);
        for (QAbstractButton* const button : buttons_->buttons ())
            button->setChecked (button->isEnabled () &&
                                isWanted (&actions[static_cast<std::size_t> (buttons_->id (button))]));
        buttons_->setExclusive (true);
    }
    else if (actionBox_)
    {
        const auto found = std::ranges::find_if (entries_, [&] (const CuActionEntry& entry)
                                                 { return entry.CanBeChosen () && isWanted (entry.action); });
        // Reset first, because a change of the index below runs OnActionBox, which passes
        // lastEntry_ on.
        lastEntry_ = -1;
        actionBox_->setCurrentIndex (found == entries_.end () ? -1 : static_cast<int> (found - entries_.begin ()));
    }
    else if (tree_)
        for (UiTreeItem* item = tree_->root (); item; item = tree_->next (item))
            if (isWanted (std::any_cast<WizardAction*> (item->data)))
                tree_->setCurrentItem (item);
}

void CPageAction::SelectComboValue (std::string_view value)
{
    // A value that is not in the list gives -1 and so clears the choice.
    if (combo_)
        combo_->setCurrentIndex (findValue (*combo_, value));
}

void CPageAction::ReloadCombo (const WizardCombo& combo)
{
    if (!combo_)
        return;
    // Read before FillCombo empties the box. If "B" was chosen and the new list names no
    // selection, "B" is chosen again where it still exists, and otherwise nothing.
    const std::string before = GetSelectedComboValue ().value_or ("");
    FillCombo (combo);
    SelectComboValue (combo.selected.empty () ? before : combo.selected);
}

// ---- As a page

std::string CPageAction::Title ()
{
    return dialog_.Model ().actionPage ? dialog_.Model ().actionPage->title : "";
}

std::string CPageAction::Subtitle ()
{
    return dialog_.Model ().actionPage ? dialog_.Model ().actionPage->subtitle : "";
}

std::optional<int> CPageAction::GetButtonId () const
{
    const auto& text = dialog_.Model ().actionPage;
    return text ? text->Button () : std::nullopt;
}

bool CPageAction::IsPageActive ()
{
    return dialog_.GetPhase () == CWizardWindow::Phase::Input && dialog_.AsksForAction ();
}

void CPageAction::Ask (std::string_view text, QWidget* control)
{
    dialog_.SetActivePage (*this);
    CwMsgBox::Show (&dialog_, "Velantis", text, CwMsgBox::Information);
    if (control)
        control->setFocus ();
}

// The script is asked only about a choice that differs from the last one.
bool CPageAction::OnLeavePage (bool forward)
{
    // A page that takes no part must not hold the user up.
    if (!IsPageActive ())
        return true;
    // The actions may have changed since the page was last updated; the choice has to be read from
    // controls that match the model.
    UpdatePage ();
    const WizardAction* const action = GetSelectedAction ();
    const auto combo = GetSelectedComboValue ();
    if (!action)
    {
        // The message comes only on the way forward; on the way back the page stays without one.
        if (forward)
            Ask (CuPickText ({"Bitte legen Sie zuerst die Aktion fest, die Sie ausführen möchten.",
                              "Please specify the action you want to execute first."}),
                 FirstControl ());
        return false;
    }
    if (combo_ && !combo && action->needsCombo)
    {
        if (forward)
            Ask (CuPickText ({"Bitte wählen Sie für diese Aktion ein Element in der Liste aus.",
                              "Please select an element from the list to execute this action."}),
                 combo_);
        return false;
    }
    // A copy, because action points into the model and the answer of the script is applied before
    // the id is stored.
    const std::string id = action->id;
    // An element counts only for an action that needs one. If "Edit" was accepted with "A" and now
    // stands with "B", only the element is new and the pages hear ComboChanged; if the action
    // differs too, both flags go out, 1 + 2 = 3. Ids are compared without regard to letter case,
    // elements with it.
    const bool isComboNew = combo && action->needsCombo && *combo != lastCombo_;
    const bool isActionNew = !CuStrIEqual (id, lastAction_);
    if (!isComboNew && !isActionNew)
        return true;
    const auto answer = dialog_.Script ().LeaveActionPage ();
    // On failure lastCombo_ and lastAction_ keep their old values, so the next attempt asks the
    // script again.
    if (!answer || !dialog_.ApplyResult (*answer, CWizardWindow::Answer::ToPage, this))
        return false;
    if (isComboNew)
        lastCombo_ = *combo;
    lastAction_ = id;
    dialog_.NotifyPagesChanged ((isComboNew ? ComboChanged : 0u) | (isActionNew ? ActionChanged : 0u), this);
    return true;
}

void CPageAction::OnPagesChanged (unsigned changes)
{
    if (changes == 0)
        return;
    // Without a last action the same choice counts as new, and the script is asked again when the
    // page is left.
    lastAction_.clear ();
    // Several changes may come before the next update, so the mark is only ever added here;
    // UpdatePage takes it off.
    areActionsNew_ |= (changes & ActionsChanged) != 0;
}

void CPageAction::UpdatePage ()
{
    if (std::exchange (areActionsNew_, false))
        BuildActions ();
    if (std::exchange (areTextsNew_, false))
    {
        // A header of another height moves everything below it, hence the new layout.
        header_->SetText (dialog_.Model ().actionHeader);
        LayOut ();
    }
}

QWidget* CPageAction::FirstControl ()
{
    if (!buttons_)
        return actionBox_ ? static_cast<QWidget*> (actionBox_) : tree_;
    // The checked button comes first, so that the focus and the letter of the label lead to the
    // present choice; without one it is the first that is enabled.
    if (QAbstractButton* const checked = buttons_->checkedButton ())
        return checked;
    const QList<QAbstractButton*> all = buttons_->buttons ();
    const auto usable = std::ranges::find_if (all, &QWidget::isEnabled);
    return usable == all.end () ? nullptr : *usable;
}

void CPageAction::ShowPageHelp ()
{
    CApp::Get ().ShowHelpTopic (platform::idOf (&dialog_), "STDPAGE_ACTION");
}

bool CPageAction::SaveSettings ()
{
    const WizardAction* const action = GetSelectedAction ();
    if (tree_)
        CuStuff::TreeSaveState (*tree_, nullptr, RegistryKey () + "ActionTree", CuStuff::SaveExpanded);
    // No choice is stored as an empty string, which replaces an older one. The second value is
    // written only if the first could be.
    return CuRegSetStr (RegistryKey (), "CurrentAction", action ? action->id : "") &&
           CuRegSetStr (RegistryKey (), "CurrentCombo", GetSelectedComboValue ().value_or (""));
}

CmWizardPage::Columns CPageAction::WantedColumns () const
{
    const auto widthOf = [&] (const QLabel* label)
    { return label ? CuStuff::FitTextToWidth (platform::fromQt (label->text ()), font ()) : 0; };
    // The ten pixels are the space that LabelWidth takes off again: a widest label of 80 gives a
    // column of 90 and labels of 80.
    return {std::max (widthOf (actionLabel_), widthOf (comboLabel_)) + 10, 0};
}

// ---- Layout

void CPageAction::resizeEvent (QResizeEvent*)
{
    // A resize can come before InitPage has made the controls.
    if (header_)
        LayOut ();
}

void CPageAction::LayOut ()
{
    const QRect area = FieldArea ();
    const int lineHeight = dialog_.LineHeight (), headerHeight = header_->HeightFor (area.width ());
    header_->setGeometry (area.left (), 0, area.width (), headerHeight);
    // From here y runs down the page: with a header of 40 the list stands at 52, and the actions
    // start at 52 + 28 + 12 = 92.
    int y = headerHeight + 12;
    if (combo_)
    {
        comboLabel_->setGeometry (0, y, LabelWidth (), fieldHeight);
        combo_->setGeometry (area.left (), y, area.width (), fieldHeight);
        y += fieldHeight + 12;
    }
    // Beside radio buttons the label is as high as one row, so that its text is level with the
    // first; PlaceRadioButtons computes the same height.
    const int labelHeight = buttons_ ? std::max (lineHeight, buttonHeight) : fieldHeight;
    actionLabel_->setGeometry (0, y, LabelWidth (), labelHeight);
    if (buttons_)
        y = PlaceRadioButtons (y);
    else if (actionBox_)
        actionBox_->setGeometry (area.left (), y, area.width (), fieldHeight);
    else
        tree_->setGeometry (area.left (), y, area.width (), std::max (height () - y, 3 * fieldHeight));
    room_->setGeometry (rect ());
    // The content may be higher than the page and is then scrolled. A tree keeps at least three
    // fields, 84 pixels: on a page of 300 with y at 250 the content becomes 334 high.
    room_->widget ()->resize (width (), buttons_ ? y : std::max (height (), tree_ ? y + 3 * fieldHeight : 0));
    ShowFocus ();
}

// The area itself follows the Tab key only. Nothing moves below a mouse that is about to click a second time.
void CPageAction::ShowFocus ()
{
    // The content remembers its last focused child even while the focus is elsewhere, hence the
    // second test.
    if (QWidget* const control = room_->widget ()->focusWidget ();
        control && control->hasFocus () && QApplication::mouseButtons () == Qt::NoButton)
        room_->ensureWidgetVisible (control, 0, gap);
}

// What does not fit can be read in a tool tip.
void CPageAction::PlaceRadioButton (QAbstractButton& button, const QString& label, QPoint place, int height)
{
    const int room = FieldArea ().width ();
    const QString plain = toQt (CuWithoutMnemonic (platform::fromQt (label)));
    button.setText (label);
    // The full text has to be set before measuring. What is not text, the circle and its spacing,
    // is kept free when shortening: with a hint of 200, a text of 176 and room for 150, the text
    // gets 150 - 24 = 126.
    const int width = button.sizeHint ().width (),
              beside = width - fontMetrics ().size (Qt::TextShowMnemonic, label).width ();
    if (width > room)
        button.setText (fontMetrics ().elidedText (label, Qt::ElideRight, room - beside, Qt::TextShowMnemonic));
    button.setAccessibleName (plain);
    // Cleared when the text fits, because the page may have become wider since the last layout.
    button.setToolTip (width > room ? plain : QString ());
    // The ring of the focus needs a pixel on either side, or it hides the line below the letter.
    button.setGeometry (place.x (), place.y () - 1, std::min (width, room), height + 2);
}

int CPageAction::PlaceRadioButtons (int y)
{
    const QRect area = FieldArea ();
    const int lineHeight = dialog_.LineHeight (), rowHeight = std::max (lineHeight, buttonHeight);
    std::size_t used = 0;
    const auto placeLine = [&] (std::string_view heading, int height)
    {
        // The lines are kept from one layout to the next and used again in order; a new one is
        // made only when all are taken. The place is the current y, which the lambda sees by
        // reference.
        if (used == lines_.size ())
        {
            lines_.push_back (new CGroupLine (room_->widget ()));
            QFont bold = font ();
            bold.setBold (true);
            lines_.back ()->setFont (bold);
            QPalette palette = this->palette ();
            palette.setColor (QPalette::WindowText, platform::systemColor (platform::SystemColor::SecondText));
            lines_.back ()->setPalette (palette);
        }
        CGroupLine& line = *lines_[used++];
        line.SetText (CuAsLabel (heading)); // it leads to nothing, so it has no letter
        line.setGeometry (area.left (), y, area.width (), height);
        line.show ();
    };
    const std::vector<WizardAction>& actions = dialog_.Model ().actions;
    for (std::size_t i = 0; i < actions.size (); ++i)
    {
        if (!actions[i].headerLine.empty ())
        {
            // With a line height of 16 and y at 52, the heading stands at 52, its button at 73 and
            // the next row at 96.
            placeLine (actions[i].headerLine, lineHeight);
            y += lineHeight + gap;
        }
        PlaceRadioButton (*buttons_->button (static_cast<int> (i)), toQt (actions[i].label), {area.left (), y},
                          rowHeight);
        y += rowHeight + gap;
        // A line parts two actions, so there is none after the last. Its height of 2 and the usual
        // gap of 5 make up lineGap.
        if (actions[i].lineFollows && i + 1 < actions.size ())
        {
            placeLine ({}, 2);
            y += lineGap;
        }
    }
    // Lines left over from an earlier layout that needed more would otherwise stay visible.
    for (; used < lines_.size (); ++used)
        lines_[used]->hide ();
    // The end of the last row with its gap, which LayOut takes as the height of the content.
    return y;
}
