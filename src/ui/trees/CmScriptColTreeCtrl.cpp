#include "ui/trees/CmScriptColTreeCtrl.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "platform/ui/icons.h"
#include "ui/state/CuTreeView.h"

#include <QGuiApplication>
#include <QKeyEvent>

#include <algorithm>

namespace
{
constexpr int scriptTimer = 1;
constexpr std::size_t mostEntries = 50;
constexpr int firstWidth = 80;
constexpr int dragCursor = 2000, deleteCursor = 2001, copyCursor = 2002;

QCursor cursorOf (int icon)
{
    return QCursor (platform::iconPixmap (icon, 32), 1, 1);
}

std::string withTabs (std::string text)
{
    for (std::size_t at = 0; (at = text.find ("||", at)) != std::string::npos;)
        text.replace (at, 2, 1, '\t');
    return text;
}

CmActionPane::Button buttonFor (std::uint64_t options)
{
    using Tree = CmScriptColTreeCtrl;
    return options & Tree::NoMenu          ? CmActionPane::Button::None
           : options & Tree::CompactButton ? CmActionPane::Button::Compact
                                           : CmActionPane::Button::Text;
}
}

class CmScriptColTreeCtrl::MyDragDrop : public CmTreeDragDrop
{
public:
    explicit MyDragDrop (CmScriptColTreeCtrl& owner)
        : CmTreeDragDrop (owner.HasOption (DropInBetween)), owner_ (owner)
    {
    }

protected:
    bool CanDrag (UiTreeItem* item) override { return owner_.CanDragItem (item); }
    UiTreeItem* CanDropOn (UiTreeItem* item, Position& position) override
    {
        return owner_.CanDropItem (*this, item, position);
    }

private:
    CmScriptColTreeCtrl& owner_;
};

class CmScriptColTreeCtrl::MyTree : public CColumnTreeCtrl
{
public:
    explicit MyTree (CmScriptColTreeCtrl& owner)
        : CColumnTreeCtrl (&owner, !owner.HasOption (NoGrid), owner.HasOption (SortColumns)), owner_ (owner)
    {
    }

protected:
    void OnChildSetFocus () override { owner_.OnFocusPart0 (); }
    void OnStateIconClick (UiTreeItem& item) override { owner_.OnStateIconClickHook (item); }
    bool OnItemDoubleClick (UiTreeItem& item) override
    {
        if (owner_.IsFolder (item))
            return true;
        owner_.OnLeafActivated (item);
        return false;
    }
    void OnSelectionChanged () override { owner_.OnSelectionChangedHook (); }
    void OnSortRequested () override { owner_.OnSortRequestedHook (); }
    void OnItemExpanded (UiTreeItem& item, bool open) override { owner_.OnItemExpandedHook (item, open); }
    void OnBeginDrag (UiTreeItem& item, QPoint) override
    {
        if (owner_.HasOption (DragAndDrop))
            owner_.drag_->BeginDrag (&item);
    }
    void OnDragMove (QPoint place) override { owner_.drag_->DragMove (mapTo (&owner_, place)); }
    void OnDragLost () override { owner_.drag_->EndDrag (std::nullopt); }
    void OnDragEnd (QPoint place) override
    {
        const bool isCopy =
            owner_.HasOption (ControlToCopy) && QGuiApplication::keyboardModifiers () & Qt::ControlModifier;
        if (owner_.drag_->EndDrag (mapTo (&owner_, place)))
            owner_.OnDropDone (*owner_.drag_, isCopy);
    }
    void OnKeyPressed (int key, Qt::KeyboardModifiers modifiers) override
    {
        if (owner_.HasOption (ReportKeys) || (key == ' ' && owner_.HasOption (AnySelection)))
            owner_.OnKey (key, modifiers);
    }
    void GetItemTextColor (const UiTreeItem& item, bool isSelected, QColor& color) const override
    {
        owner_.GetItemColor (item, isSelected, true, color);
    }
    void GetItemBkColor (const UiTreeItem& item, bool isSelected, QColor& color) const override
    {
        owner_.GetItemColor (item, isSelected, false, color);
    }
    void OnUpdateLayout () override { CuStuff::StretchColumns (*this, owner_.definition_.stretchColumns); }

private:
    CmScriptColTreeCtrl& owner_;
};

CmScriptColTreeCtrl::CmScriptColTreeCtrl (QWidget* parent, const Definition& definition)
    : CmActionPane (parent, buttonFor (definition.options)),
      definition_ (definition),
      isUsable_ (ReadMenu ()),
      timers_ ([this] (int) { OnScriptTimer (); }),
      drag_ (std::make_unique<MyDragDrop> (*this)),
      tree_ (std::make_unique<MyTree> (*this))
{
    if (entries_.empty ())
        SetButton (Button::None);
    tree_->SetFullRowSelect (true);
    tree_->SetExpandButtons (!HasOption (NoButtons));
    tree_->setRootIsDecorated (!HasOption (NoLinesAtRoot));
    if (HasOption (DragAndDrop))
        InitDragDrop ();

    const std::string untitled[1];
    const std::span<const std::string> titles =
        definition_.titles.empty () ? untitled : std::span (definition_.titles);
    for (int column = 0; const std::string& title : titles)
        tree_->InsertColumn (column++, title);
    tree_->SetColumnWidths (std::vector<int> (titles.size (), firstWidth));
    SetView (*tree_);
    LoadStateQuiet ();
}

CmScriptColTreeCtrl::~CmScriptColTreeCtrl ()
{
    SaveStateQuiet ();
}

CColumnTreeCtrl& CmScriptColTreeCtrl::GetTree () const
{
    return *tree_;
}

void CmScriptColTreeCtrl::InitDragDrop ()
{
    CmTreeDragDrop::Setup setup {.source = tree_.get (),
                                 .target = tree_.get (),
                                 .owner = this,
                                 .opensItems = true,
                                 .cursor = cursorOf (dragCursor)};
    if (HasOption (DragToDelete))
    {
        setup.outsideCursor = cursorOf (deleteCursor);
        setup.outsideSides = CmTreeDragDrop::AllSides;
    }
    if (HasOption (ControlToCopy))
        setup.controlCursor = cursorOf (copyCursor);
    drag_->Init (setup);
}

bool CmScriptColTreeCtrl::ReadMenu ()
{
    const std::vector<std::string>& menu = definition_.menu;
    if (menu.size () % 2)
        return CuFail (12265,
                       {"Das Attribut \"[*]\" des Elements [*] enthält eine ungerade Anzahl an Werten ([*])",
                        "The attribute \"[*]\" of the [*] contains an odd number of values ([*])"},
                       "Menu", "ColumnTree", menu.size ());
    if (menu.size () / 2 > mostEntries)
        return CuFail (
            12265,
            {"Das Attribut \"[*]\" des Elements [*] enthält zu viele Werte (erwartet: [*] gefunden: [*])",
             "The attribute \"[*]\" of the [*] controls contains too many values (expected: [*] found: [*])"},
            "Menu", "ColumnTree", mostEntries, menu.size () / 2);
    for (std::size_t i = 0; i < menu.size (); i += 2)
        entries_.push_back ({withTabs (menu[i]), CuStrToSInt64 (menu[i + 1])});
    if (!HasOption (AnySelection))
        return true;
    if (!entries_.empty ())
        entries_.emplace_back ();
    entries_.push_back ({std::string (CuPickText ({"Vo&riges markiertes Element\tAlt+Pfeil oben",
                                                   "&Previous marked element\tAlt+Cursor up"})),
                         0, CommandKind::PreviousMarked});
    entries_.push_back ({std::string (CuPickText ({"&Nächstes markiertes Element\tAlt+Pfeil unten",
                                                   "&Next marked element\tAlt+Cursor down"})),
                         0, CommandKind::NextMarked});
    return true;
}

// Commands count the entries from 1.
void CmScriptColTreeCtrl::FillMenu (UiMenu& menu)
{
    const std::vector<std::int64_t> disabled = GetDisabledCommands ();
    for (int command = 0; const Entry& entry : entries_)
    {
        ++command;
        if (entry.text.empty () || entry.id < 0)
            menu.addLine ();
        else
            menu.add (command, entry.text)
                ->setEnabled (entry.kind != CommandKind::Definition || !std::ranges::count (disabled, entry.id));
    }
}

void CmScriptColTreeCtrl::OnMenuCommand (int command)
{
    const Entry entry = entries_[command - 1]; // a copy, since it may end this control
    OnCommand (entry.id, entry.kind);
}

void CmScriptColTreeCtrl::SetHeader (std::span<const int> widths, bool force, bool onlyEnlarge)
{
    if (force || !areColumnsRestored_)
        tree_->SetColumnWidths (widths, onlyEnlarge);
}

bool CmScriptColTreeCtrl::LoadStateQuiet ()
{
    const auto [isTreeFound, areColumnsFound] =
        definition_.key.empty () ? CColumnTreeCtrl::Loaded () : tree_->LoadState (definition_.key);
    areColumnsRestored_ = areColumnsFound;
    tree_->UpdateGuarded ();
    return isTreeFound;
}

void CmScriptColTreeCtrl::SaveStateQuiet () const
{
    const CuMsgSuppress quiet;
    if (!definition_.key.empty ())
        tree_->SaveState (definition_.key);
}

void CmScriptColTreeCtrl::SetScriptTimer (int milliseconds)
{
    if (milliseconds > 0)
        timers_.start (scriptTimer, milliseconds);
    else
        timers_.stop (scriptTimer);
}

bool CmScriptColTreeCtrl::keyBefore (QWidget* control, const QKeyEvent& key)
{
    if (key.key () == Qt::Key_Escape && drag_->IsDragging ())
    {
        drag_->EndDrag (std::nullopt);
        return true;
    }
    drag_->DragMoveAtCursor ();
    const bool isArrow = key.key () == Qt::Key_Up || key.key () == Qt::Key_Down;
    const bool isReturn = key.key () == Qt::Key_Return || key.key () == Qt::Key_Enter;
    // A form would go to another field with these, and end with Return.
    if (control == tree_.get () && HasOption (ReportKeys) &&
        ((isArrow && key.modifiers () & Qt::ControlModifier) || (isReturn && HasOption (WantReturn))))
    {
        OnKey (platform::keyNumber (key), key.modifiers ());
        return true;
    }
    if (!isArrow || !(key.modifiers () & Qt::AltModifier) || !HasOption (AnySelection))
        return false;
    OnCommand (0, key.key () == Qt::Key_Up ? CommandKind::PreviousMarked : CommandKind::NextMarked);
    return true;
}

void CmScriptColTreeCtrl::keyReleaseEvent (QKeyEvent* event)
{
    drag_->DragMoveAtCursor ();
    CmActionPane::keyReleaseEvent (event);
}

// A dialog that opens during a drag takes the mouse away.
bool CmScriptColTreeCtrl::event (QEvent* event)
{
    if (event->type () == QEvent::WindowDeactivate && drag_)
        drag_->EndDrag (std::nullopt);
    return CmActionPane::event (event);
}
