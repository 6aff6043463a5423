/*
 * Builds a tree of directories read one level at a time and returns the path of the item that is
 * current at Ok. Each item starts with a nameless child whose empty path marks it as unread; load
 * has the directory read and fill puts the real children in its place. To open a given directory,
 * goOn and load call each other level by level until it is reached or the way ends. A new
 * directory is edited in the tree, then renamed on disk, and Ok waits for that. Disk jobs share
 * disk_, so starting one drops another.
 */
#include "ui/dialogs/CuBrowseForFolder.h"

#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "platform/files/drives.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiTree.h"
#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "ui/dialogs/CuDiskLook.h"
#include "ui/dialogs/CuFileListing.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

namespace
{
using CuFileListing::Join;

// Positions in tree_->images, in the order in which prepare fills it. The pictures of the user's
// own directories are appended after these, so the three have to stay in front.
constexpr int folder = 0, openFolder = 1, drive = 2;

bool isDrive (std::string_view path)
{
    return path.size () <= 3 && path.size () >= 2 && path[1] == ':';
}

bool isOnTheWay (std::string_view place, std::string_view target)
{
    // A backslash must follow, so that "C:\Us" is not on the way to "C:\Users"; a place such as
    // "C:\" brings its own. Sizes are compared first, as nothing may be read behind the end of
    // target.
    return CuStartsWith (target, place) &&
           (place.ends_with ('\\') || target.size () == place.size () || target[place.size ()] == '\\');
}

class Dialog : public UiDialog
{
public:
    Dialog (QWidget* owner, const CuStuff::FolderChoice& choice) : UiDialog (owner, Sizable), choice_ (choice)
    {
        setTitle (CuPickText ({"Verzeichnis auswählen", "Choose a directory"}));
    }

    std::string path;

protected:
    void prepare () override;

private:
    static const std::string& pathOf (const UiTreeItem& item)
    {
        return std::any_cast<const std::string&> (item.data);
    }

    UiTreeItem* add (UiTreeItem* parent, std::string_view text, const std::string& directory, int image);
    void fill (UiTreeItem& item, const CuFileListing::Contents& contents);
    bool load (UiTreeItem& item);
    void choose (const std::string& directory);
    UiTreeItem* nextOnTheWay (const UiTreeItem* above) const;
    void goOn ();
    void refuse (const std::string& text);
    void makeFolder ();
    void rename (UiTreeItem& item);
    void take ();

    const CuStuff::FolderChoice& choice_;
    UiTree* tree_ = nullptr;
    QPushButton* ok_ = nullptr;
    UiTreeItem* renamed_ = nullptr;
    bool isRenaming_ = false, isChosen_ = false;
    std::string way_; // the directory to which the tree is being opened
    // Declared last and so destroyed first: its destructor drops a waiting answer while the
    // members that the answer uses still exist.
    CuDiskLook disk_ {*this};
};

bool isLoaded (const UiTreeItem& item)
{
    return item.childCount () != 1 || !std::any_cast<const std::string&> (item.item (0)->data).empty ();
}

// Each begins with a child that stands for those which nobody has looked at yet.
UiTreeItem* Dialog::add (UiTreeItem* parent, std::string_view text, const std::string& directory, int image)
{
    UiTreeItem* const item = tree_->insert (parent, platform::readable (text), image);
    item->openImage = image == folder ? openFolder : image;
    item->data = directory;
    tree_->insert (item, "")->data = std::string ();
    return item;
}

// With the directories in it that people see, and the one to which the tree is being opened.
void Dialog::fill (UiTreeItem& item, const CuFileListing::Contents& contents)
{
    std::vector<std::string> names;
    // A hidden directory is shown if the way leads through it; otherwise goOn would find no item
    // there and stop above it.
    for (const platform::FileInfo& entry : contents.entries)
        if (CuFileListing::IsDirectory (entry) &&
            (!CuFileListing::IsHidden (entry) || isOnTheWay (Join (pathOf (item), entry.name), way_)))
            names.push_back (entry.name);
    std::ranges::sort (names, CuNameLess ());
    for (const std::string& name : names)
        add (&item, name, Join (pathOf (item), name), folder);
    delete item.item (0);
}

// Whether there is something below it. Where the disk takes its time, the item opens later.
bool Dialog::load (UiTreeItem& item)
{
    if (isLoaded (item))
        return item.childCount () > 0;
    disk_.Start ([directory = pathOf (item)] { return CuFileListing::Read (directory); },
                 [this, &item] (const CuFileListing::Contents& contents)
                 {
                     const bool isLate = !item.isExpanded ();
                     fill (item, contents);
                     if (isLate && item.childCount () > 0)
                         tree_->setOpen (item, true);
                     goOn ();
                 });
    return isLoaded (item) && item.childCount () > 0;
}

// One that differs in letter case counts where there is no other.
UiTreeItem* Dialog::nextOnTheWay (const UiTreeItem* above) const
{
    const std::size_t passed = above ? pathOf (*above).size () : 0;
    UiTreeItem* similar = nullptr;
    for (int i = 0; i < tree_->countBelow (above); ++i)
    {
        UiTreeItem* const item = tree_->itemBelow (above, i);
        const std::string& path = pathOf (*item);
        if (path.empty () || !isOnTheWay (path, way_))
            continue;
        // Only the part below the parent is compared: for way_ "C:\Users\x" and a parent "C:\",
        // passed is 3 and "Users" is compared with "Users".
        if (way_.compare (passed, path.size () - passed, path, passed) == 0)
            return item;
        if (!similar)
            similar = item;
    }
    return similar;
}

// Opens the way down to a directory, as far as there is one.
void Dialog::choose (const std::string& directory)
{
    disk_.Start ([directory] { return CuPath::FullPathWide (CuPath::FromHostForm (directory)).value_or (""); },
                 [this] (const std::string& full)
                 {
                     way_ = full;
                     goOn ();
                 });
}

// Starts at the top in each call and keeps no place of its own; way_ tells whether there is more
// to do. For "C:\a\b" with only the drives listed, the first call stops at "C:\" and has it
// opened, the next, made by load, stops at "C:\a", and the third selects "C:\a\b" without opening
// it.
void Dialog::goOn ()
{
    if (way_.empty ())
        return;
    UiTreeItem* item = nullptr;
    while (UiTreeItem* const next = nextOnTheWay (item))
    {
        tree_->setCurrentItem (item = next);
        if (pathOf (*item).size () >= way_.size ())
            break;
        if (!isLoaded (*item))
            return tree_->setOpen (*item, true); // comes back here
        tree_->setOpen (*item, true);
    }
    // Done, or there is nothing further down. Left set, way_ would move the selection again when
    // the user opens an item.
    way_.clear ();
    if (item)
        tree_->scrollToItem (item);
}

void Dialog::refuse (const std::string& text)
{
    CwMsgBox::Show (this, platform::fromQt (windowTitle ()), text, CwMsgBox::Warning);
}

void Dialog::makeFolder ()
{
    UiTreeItem* const parent = tree_->current ();
    if (!parent)
        return;
    disk_.Start (
        [directory = pathOf (*parent), name = std::string (CuPickText ({"Neues Verzeichnis", "New directory"}))]
        { return CuFileListing::MakeDirectory (directory, name); },
        [this, parent] (const CuFileListing::Contents& contents)
        {
            if (contents.directory.empty ())
                return refuse (CuFormat ({"In \"[*]\" konnte kein Verzeichnis erstellt werden: [*]",
                                          "Could not create a directory in \"[*]\": [*]"},
                                         pathOf (*parent), contents.error));
            // Nothing may simply be added to an item not yet read: with two children it would
            // count as read, and the other directories would stay out. The contents that came with
            // the answer fill it instead.
            if (isLoaded (*parent))
                add (parent, contents.file, Join (pathOf (*parent), contents.file), folder);
            else
                fill (*parent, contents);
            tree_->setOpen (*parent, true);
            for (int i = parent->childCount (); i-- > 0;)
                if (UiTreeItem* const item = parent->item (i); item->text () == contents.file)
                {
                    tree_->setCurrentItem (item);
                    // The flags come before renamed_, as setFlags itself emits itemChanged, which
                    // would be taken for the finished edit.
                    item->setFlags (item->flags () | Qt::ItemIsEditable);
                    renamed_ = item;
                    return tree_->editItem (item);
                }
        });
}

void Dialog::take ()
{
    isChosen_ = isRenaming_ && disk_.IsWaiting (); // then the new name comes first
    if (isChosen_)
        return;
    path = pathOf (*tree_->current ());
    end (Ok);
}

void Dialog::rename (UiTreeItem& item)
{
    const std::string from = pathOf (item), old = from.substr (from.rfind ('\\') + 1), name = item.text ();
    // Puts the old name back before the message. setText emits itemChanged, but renamed_ is empty
    // by now, so this starts no second rename.
    const auto keep = [this, &item, old] (const std::string& text)
    {
        item.setText (old);
        refuse (text);
    };
    std::string reason;
    if (name == old || name.empty ())
        return item.setText (old);
    if (name.find_first_of ("\\/:") != std::string::npos || !CuCheckPathName (name, reason))
        return keep (CuFormat (CuFileListing::NoName, name));
    const std::string parent = from.substr (0, from.rfind ('\\') + 1);
    // Set before Start, as the answer may already come inside that call and clears it.
    isRenaming_ = true;
    disk_.Start (
        [parent, from, name] {
            return platform::moveFile ({from}, {parent + name}) ? CuSysError {platform::error::none, ""}
                                                                : CuSysError ();
        },
        [this, &item, keep, parent, name] (const CuSysError& error)
        {
            // Cleared in either case: when the rename fails, the Ok pressed meanwhile is dropped
            // and the user stays in the dialog.
            const bool isChosen = std::exchange (isChosen_, false);
            isRenaming_ = false;
            if (error.code != platform::error::none)
                return keep (CuFormat (CuFileListing::NotRenamed, name, error));
            item.data = parent + name;
            if (isChosen)
                take ();
        });
}

void Dialog::prepare ()
{
    CuStuff::SetWindowIconFromModule (*this);
    auto* const column = new QVBoxLayout (this);
    column->setContentsMargins (12, 12, 12, 12);
    column->setSpacing (10);
    const std::string_view request =
        CuPickText ({"Bitte wählen Sie ein Verzeichnis der Liste aus:", "Please select a directory from the list:"});
    auto* const label = new QLabel (platform::toQt (choice_.title.empty () ? request : choice_.title));
    label->setTextFormat (Qt::PlainText);
    label->setWordWrap (true);
    column->addWidget (label);
    tree_ = new UiTree;
    tree_->setAccessibleName (label->text ());
    tree_->images = {platform::iconOf (2348), platform::iconOf (2350), platform::iconOf (7)};
    column->addWidget (tree_);

    auto* const row = new QHBoxLayout;
    const auto addButton = [&] (const CuText& text)
    {
        auto* const button = new QPushButton (platform::toQt (CuPickText (text)));
        row->addWidget (button);
        return button;
    };
    auto* const make = addButton ({"&Neues Verzeichnis", "&New directory"});
    row->addStretch ();
    ok_ = addButton ("&Ok");
    ok_->setDefault (true);
    auto* const cancel = addButton ({"&Abbrechen", "&Cancel"});
    column->addLayout (row);

    connect (make, &QPushButton::clicked, this, [this] { makeFolder (); });
    connect (cancel, &QPushButton::clicked, this, [this] { cancelled (); });
    connect (ok_, &QPushButton::clicked, this, [this] { take (); });
    connect (tree_, &QTreeWidget::itemChanged, this,
             [this] (QTreeWidgetItem* item)
             {
                 // The tree is still busy with the edit when it reports the change, so the rename
                 // waits. renamed_ is emptied at once, and one edit leads to one rename.
                 if (item == renamed_)
                     whenIdle ([this, item = std::exchange (renamed_, nullptr)] { rename (*item); });
             });
    tree_->isEndless = true;
    tree_->expanding = [this] (UiTreeItem& item, bool open) { return !open || load (item); };
    tree_->selected = [this] (const UiTreeItem* item)
    { ok_->setEnabled (item && (!choice_.drivesOnly || isDrive (pathOf (*item)))); };
    make->setVisible (!choice_.drivesOnly);

    if (!choice_.root.empty ())
        add (nullptr, choice_.root, choice_.root, folder);
    if (choice_.root.empty () && !choice_.drivesOnly)
        for (const CuFileListing::OwnDirectory& own : CuFileListing::OwnDirectories ())
        {
            tree_->images.push_back (platform::iconOf (own.icon));
            add (nullptr, own.title, own.path, static_cast<int> (tree_->images.size ()) - 1);
        }
    // Bit 0 stands for A, so a mask of 12, binary 1100, gives C and D. With a root the loop ends
    // before its first pass.
    for (char letter = 'A'; choice_.root.empty () && letter <= 'Z'; ++letter)
        if (platform::driveMask () >> (letter - 'A') & 1)
            add (nullptr, std::string {letter, ':'}, std::string {letter, ':', '\\'}, drive);
    tree_->setCurrentItem (tree_->root ());
    if (!choice_.initial.empty ())
        choose (choice_.initial);
    tree_->setFocus ();
    const QSize room = platform::workArea ().size ().shrunkBy (platform::frameOf (this));
    CuCenterWindow (*this, QSize (380, 440).boundedTo (room));
}
}

std::optional<std::string> CuStuff::BrowseForFolder (QWidget* owner, const FolderChoice& choice)
{
    // Reported as an error, but the caller gets the same empty result as after a cancel.
    if (!platform::hasScreen ())
    {
        CuThreadContext::Get ().message.Append (
            CuPickText ({"Bei der Anzeige des Verzeichnis-Auswahldialogs ist ein Fehler aufgetreten.",
                         "An error occurred while opening the directory selection dialog."}));
        CuMsgSink::Report (0, CuMsgKind::Error, 10650, 0);
        return std::nullopt;
    }
    return platform::askGui (
        [&] () -> std::optional<std::string>
        {
            Dialog dialog (owner, choice);
            return dialog.run () == UiDialog::Ok ? std::optional (dialog.path) : std::nullopt;
        });
}
