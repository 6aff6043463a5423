#include "ui/windows/CuBrowseForFolder.h"

#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "platform/files.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiTree.h"
#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

namespace
{
constexpr int folder = 0, openFolder = 1, drive = 2;

bool isDrive (std::string_view path)
{
    return path.size () <= 3 && path.size () >= 2 && path[1] == ':';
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
    bool load (UiTreeItem& item);
    void choose (std::string_view directory);
    void makeFolder ();
    void rename (UiTreeItem& item);

    const CuStuff::FolderChoice& choice_;
    UiTree* tree_ = nullptr;
    QPushButton* ok_ = nullptr;
    UiTreeItem* renamed_ = nullptr;
};

// Each begins with a child that stands for those which nobody has looked at yet.
UiTreeItem* Dialog::add (UiTreeItem* parent, std::string_view text, const std::string& directory, int image)
{
    UiTreeItem* const item = tree_->insert (parent, platform::readable (text), image);
    item->openImage = image == folder ? openFolder : image;
    item->data = directory;
    tree_->insert (item, "")->data = std::string ();
    return item;
}

bool Dialog::load (UiTreeItem& item)
{
    if (item.childCount () != 1 || !pathOf (*item.item (0)).empty ())
        return item.childCount () > 0;
    delete item.item (0);
    auto entries = platform::listDirectory (pathOf (item)).value_or (std::vector<platform::FileInfo> ());
    std::erase_if (entries,
                   [] (const platform::FileInfo& entry) {
                       return !(entry.attributes & platform::attribute::directory) ||
                              entry.attributes & platform::attribute::hidden;
                   });
    std::ranges::sort (entries, CuNameLess (), &platform::FileInfo::name);
    for (const platform::FileInfo& entry : entries)
        add (&item, entry.name, CuFormat ("[*][*]", CuPathPiece {pathOf (item)}, CuPathPiece {entry.name}), folder);
    return !entries.empty ();
}

// Opens the way down to a directory, as far as there is one.
void Dialog::choose (std::string_view directory)
{
    const auto full = CuPath::FullPathWide (CuPath::FromHostForm (directory));
    if (!full)
        return;
    const auto isOnTheWay = [&] (const UiTreeItem& item)
    {
        const std::string& place = pathOf (item);
        return CuStartsWith (*full, place) &&
               (place.ends_with ('\\') || full->size () == place.size () || (*full)[place.size ()] == '\\');
    };
    UiTreeItem* item = nullptr;
    for (int i = 0; i < (item ? item->childCount () : tree_->topLevelItemCount ()); ++i)
    {
        UiTreeItem* const next = item ? item->item (i) : tree_->root (i);
        if (pathOf (*next).empty () || !isOnTheWay (*next))
            continue;
        tree_->setCurrentItem (item = next);
        if (pathOf (*item).size () >= full->size ())
            break;
        tree_->setOpen (*item, true);
        i = -1;
    }
    if (item)
        tree_->scrollToItem (item);
}

void Dialog::makeFolder ()
{
    UiTreeItem* const parent = tree_->current ();
    if (!parent)
        return;
    load (*parent);
    const std::string_view base = CuPickText ({"Neues Verzeichnis", "New directory"});
    std::string name (base), directory;
    for (int number = 2;; name = CuFormat ("[*] ([*])", base, number++))
    {
        directory = CuFormat ("[*][*]", CuPathPiece {pathOf (*parent)}, CuPathPiece {name});
        if (platform::createDirectory (directory))
            break;
        if (platform::lastError () == platform::error::alreadyExists)
            continue;
        CuFail (0,
                {"Das Verzeichnis \"[*]\" konnte nicht erstellt werden: [*]",
                 "Could not create the directory \"[*]\": [*]"},
                directory, CuSysError ());
        return CuMsgSink::Report (platform::idOf (this), CuMsgKind::Error, 0, 0);
    }
    UiTreeItem* const item = add (parent, name, directory, folder);
    tree_->setOpen (*parent, true);
    tree_->setCurrentItem (item);
    item->setFlags (item->flags () | Qt::ItemIsEditable);
    renamed_ = item;
    tree_->editItem (item);
}

void Dialog::rename (UiTreeItem& item)
{
    const std::string from = pathOf (item), name = item.text ();
    const std::string to = from.substr (0, from.rfind ('\\') + 1) + name;
    if (to == from)
        return;
    std::string reason;
    if (!name.empty () && name.find_first_of ("\\/:") == std::string::npos && CuCheckPathName (to, reason) &&
        platform::moveFile (from, to))
        item.data = to;
    else
        item.setText (from.substr (from.rfind ('\\') + 1));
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
    connect (ok_, &QPushButton::clicked, this,
             [this]
             {
                 path = pathOf (*tree_->current ());
                 end (Ok);
             });
    connect (tree_, &QTreeWidget::itemChanged, this,
             [this] (QTreeWidgetItem* item)
             {
                 if (item == renamed_)
                     rename (*std::exchange (renamed_, nullptr));
             });
    tree_->expanding = [this] (UiTreeItem& item, bool open) { return !open || load (item); };
    tree_->selected = [this] (const UiTreeItem* item)
    { ok_->setEnabled (item && (!choice_.drivesOnly || isDrive (pathOf (*item)))); };
    make->setVisible (!choice_.drivesOnly);

    if (!choice_.root.empty ())
        add (nullptr, choice_.root, choice_.root, folder);
    for (char letter = 'A'; choice_.root.empty () && letter <= 'Z'; ++letter)
        if (platform::driveMask () >> (letter - 'A') & 1)
            add (nullptr, std::string {letter, ':'}, std::string {letter, ':', '\\'}, drive);
    tree_->setCurrentItem (tree_->root ());
    if (!choice_.initial.empty ())
        choose (choice_.initial);
    tree_->setFocus ();
    CuCenterWindow (*this, {380, 440});
}
}

std::optional<std::string> CuStuff::BrowseForFolder (QWidget* owner, const FolderChoice& choice)
{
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
