/*
 * Shows a list of files with a field for names and a box of filters, and returns the paths that
 * pass the checks. Contents come from disk through disk_; show keeps them in directory_ and
 * entries_, and fill builds the list from there, so a change of filter, order or hidden setting
 * reads nothing again. Selected files are written into the field. accept opens a selected
 * directory, takes a mask, or has the names looked up on disk; take then opens a directory or ends
 * the dialog with the paths. Looks share disk_, so starting one drops another.
 */
#include "ui/dialogs/CuFileDialog.h"

#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuFileMask.h"
#include "files/CuPath.h"
#include "platform/files/drives.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiKeys.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "text/CuSplitPath.h"
#include "time/CuFileTime.h"
#include "ui/dialogs/CuDiskLook.h"
#include "ui/dialogs/CuFileListing.h"
#include "ui/fields/CuComboList.h"
#include "ui/fields/CuFileAddress.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QAction>
#include <QComboBox>
#include <QDateTime>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QPushButton>

#include <algorithm>
#include <map>
#include <set>

namespace
{
using CuFileListing::Contents;
using CuFileListing::IsDirectory;
using CuFileListing::Join;
using CuFileListing::Target;
using CuStuff::FileChoice;
using platform::FileInfo;

enum Column
{
    Name,
    Changed,
    Size
};

// Nothing above a drive or a share.
std::string folderAbove (const std::string& directory)
{
    const std::string above = CuStuff::SplitDirFile (directory).directory;
    // An empty result means that there is no way up: the Up button then does nothing, and the loop
    // in listPlaces ends.
    if (above == directory || above.size () < 3 || above == "\\\\")
        return {};
    // "C:\a\b" gives "C:\a\", which is cut to "C:\a". "C:\" keeps its backslash, as "C:" would
    // mean the current directory of that drive.
    return above.size () == 3 && above[1] == ':' ? above : above.substr (0, above.size () - 1);
}

// Among 100,000 files only the few that are in view are ever put into words.
class Entry : public UiTreeItem
{
public:
    explicit Entry (const FileInfo& file) : file (file) {}

    QVariant data (int column, int role) const override
    {
        // The editor gets the name as it is on disk, not the readable form that the list shows.
        if (role == Qt::EditRole && column == Name)
            return platform::toQt (file.name);
        if (role == Qt::TextAlignmentRole && column == Size)
            return {Qt::AlignRight | Qt::AlignVCenter};
        if (role != Qt::DisplayRole)
            return UiMarkedItem::data (column, role);
        const QLocale locale = CuReadersLocale ();
        if (column == Name)
            return platform::toQt (platform::readable (file.name));
        if (column == Changed)
            return locale.toString (QDateTime::fromSecsSinceEpoch (CuFileTimeToTimeT (file.times.written)),
                                    QLocale::ShortFormat);
        if (IsDirectory (file))
            return {};
        if (file.size == 1) // the toolkit knows only the plural
            return platform::toQt (CuPickText ({"1 Byte", "1 byte"}));
        return locale.formattedDataSize (static_cast<qint64> (file.size), file.size < 1024 ? 0 : 1,
                                         QLocale::DataSizeTraditionalFormat);
    }

    void setData (int column, int role, const QVariant& value) override
    {
        // The item itself stays unchanged: the list is built anew once the disk has the new name,
        // and a refused name leaves nothing to put back.
        if (role == Qt::EditRole && column == Name && named)
            return named (platform::fromQt (value.toString ()));
        UiTreeItem::setData (column, role, value);
    }

    // A copy, as show replaces entries_ before fill deletes the items made from the old ones.
    const FileInfo file;
    std::function<void (const std::string& name)> named; // by somebody who may change it
};

class Dialog : public UiDialog
{
public:
    Dialog (QWidget* owner, const FileChoice& choice) : UiDialog (owner, Sizable), choice_ (choice)
    {
        const CuText plain = choice.toSave ? CuText {"Speichern unter", "Save as"} : CuText {"Öffnen", "Open"};
        setTitle (choice.title.empty () ? CuPickText (plain) : choice.title);
    }
    // Kept after a cancel too, unlike lastDirectory_, which only take sets at a successful end.
    ~Dialog () override { lastSize_ = size (); }

    // Counts from 1, like choice_.filter; without a current entry it is 0.
    int filter () const { return types_->currentIndex () + 1; }

    std::vector<std::string> paths;

protected:
    void prepare () override;

private:
    bool has (unsigned flag) const { return choice_.flags & flag; }
    void addControls ();
    void addPlaces (QGridLayout& grid);
    void start ();
    void open (const std::string& directory);
    void show (Contents contents);
    void fill ();
    void tellWait (const std::string& directory);
    void listPlaces (const std::string& directory);
    Entry* select (const std::string& name);
    void makeDirectory ();
    void rename (const std::string& from, const std::string& to);
    void takeSelected ();
    bool isMask (const std::string& name) const;
    std::string masks () const;
    std::string extension () const;
    void accept () override;
    void take (const std::vector<Target>& targets);
    bool accepts (const Target& target);

    template <class... Arguments>
    bool refuse (const CuText& pattern, const Arguments&... arguments)
    {
        CwMsgBox::Show (this, platform::fromQt (windowTitle ()), CuFormat (pattern, arguments...), CwMsgBox::Warning);
        return false;
    }

    bool ask (const CuText& question, const std::string& path)
    {
        // Anything but Yes counts as no, and the second button is the default, so that a hasty
        // Enter agrees to nothing.
        return CwMsgBox::Show (this, platform::fromQt (windowTitle ()), CuFormat (question, path),
                               CwMsgBox::YesNoEscapeNo | CwMsgBox::Question | CwMsgBox::SecondIsDefault) ==
               CwMsgBox::AnswerYes;
    }

    static std::string lastDirectory_; // where the user has found something the last time
    static QSize lastSize_;

    const FileChoice& choice_;
    std::string directory_;
    std::vector<FileInfo> entries_;    // of the directory, shown or not
    std::string typedMasks_;           // instead of those of the chosen filter
    std::vector<std::string> several_; // chosen ones, as the field has no room for the names of thousands
    // Reads choice_ through has, so it must stay declared after it.
    bool showsHidden_ = has (FileChoice::ShowHidden);
    CuDiskLook disk_ {*this};

    QComboBox* places_ = new QComboBox (this);
    UiReportList* list_ = new UiReportList (this);
    QLineEdit* name_ = new QLineEdit (this);
    QComboBox* types_ = new QComboBox (this);
};

std::string Dialog::lastDirectory_;
QSize Dialog::lastSize_ (700, 480);

void Dialog::prepare ()
{
    CuStuff::SetWindowIconFromModule (*this);
    addControls ();
    start ();
    // After start, so that an initial name that arrives at once is already there to be selected.
    name_->setFocus ();
    name_->selectAll ();
    CuCenterWindow (*this, lastSize_.boundedTo (platform::workArea ().size ().shrunkBy (platform::frameOf (this))));
}

QPushButton* makeButton (const CuText& text)
{
    return new QPushButton (platform::toQt (CuPickText (text)));
}

QLabel* makeLabel (const CuText& text, QWidget* control)
{
    auto* const label = new QLabel (platform::toQt (CuPickText (text)));
    label->setBuddy (control);
    return label;
}

// Where the user is, with the ways to other places.
void Dialog::addPlaces (QGridLayout& grid)
{
    auto* const row = new QHBoxLayout;
    row->setSpacing (grid.horizontalSpacing ());
    row->addWidget (places_, 1);
    // By default Qt goes through widgets in the order of their creation, and list_ was made before
    // the buttons, so the order is set by hand.
    std::vector<QWidget*> order {places_};
    if (choice_.toSave)
    {
        QPushButton* const make = makeButton ({"Neues &Verzeichnis", "New &directory"});
        connect (make, &QPushButton::clicked, this, [this] { makeDirectory (); });
        row->addWidget (make);
        order.push_back (make);
    }
    QPushButton* const up = makeButton ({"Nach &oben", "&Up"});
    connect (up, &QPushButton::clicked, this,
             [this]
             {
                 if (const std::string above = folderAbove (directory_); !above.empty ())
                     open (above);
             });
    grid.addWidget (makeLabel ({"&Suchen in:", "Look &in:"}, places_), 0, 0);
    grid.addLayout (row, 0, 1);
    grid.addWidget (up, 0, 2);
    order.insert (order.end (), {up, list_});
    platform::setTabOrder (order);
    // activated comes only from the user's choice, so that listPlaces can fill the box and set its
    // current entry without opening a directory.
    connect (places_, &QComboBox::activated, this,
             [this] (int place) { open (platform::fromQt (places_->itemData (place).toString ())); });
}

void Dialog::addControls ()
{
    auto* const grid = new QGridLayout (this);
    grid->setContentsMargins (12, 12, 12, 12);
    grid->setSpacing (10);
    addPlaces (*grid);
    grid->addWidget (list_, 1, 0, 1, 3);
    const auto addRow = [&] (int row, const CuText& title, QWidget* control, const CuText& button, auto pressed)
    {
        QPushButton* const push = makeButton (button);
        connect (push, &QPushButton::clicked, this, pressed);
        grid->addWidget (makeLabel (title, control), row, 0);
        grid->addWidget (control, row, 1);
        grid->addWidget (push, row, 2);
        return push;
    };
    const CuText confirm = choice_.toSave ? CuText {"S&peichern", "&Save"} : CuText {"Ö&ffnen", "&Open"};
    addRow (2, {"Datei&name:", "File &name:"}, name_, confirm, [this] { accept (); })->setDefault (true);
    addRow (3, {"Datei&typ:", "File &type:"}, types_, {"&Abbrechen", "&Cancel"}, [this] { cancelled (); });
    grid->setColumnStretch (1, 1);

    list_->setAccessibleName (platform::toQt (CuPickText ({"Dateien", "Files"})));
    list_->setColumns (std::vector<std::string> {std::string (CuPickText ({"Name", "Name"})),
                                                 std::string (CuPickText ({"Geändert", "Changed"})),
                                                 std::string (CuPickText ({"Größe", "Size"}))});
    list_->header ()->setStretchLastSection (false);
    list_->header ()->setSectionResizeMode (Name, QHeaderView::Stretch);
    list_->setColumnWidth (Changed, 150);
    list_->setColumnWidth (Size, 90);
    list_->headerItem ()->setTextAlignment (Size, Qt::AlignRight);
    list_->setSortMark (Name, false);
    if (has (FileChoice::MultiSelect))
        list_->setSelectionMode (QAbstractItemView::ExtendedSelection);
    auto* const hidden =
        new QAction (platform::toQt (CuPickText ({"&Versteckte Dateien anzeigen", "Show &hidden files"})), list_);
    hidden->setCheckable (true);
    // Before toggled is connected, so this does not call fill while the controls are still being
    // set up.
    hidden->setChecked (showsHidden_);
    hidden->setShortcut (Qt::CTRL | Qt::Key_H);
    list_->addAction (hidden);
    list_->setContextMenuPolicy (Qt::ActionsContextMenu);

    for (const CuStuff::FileFilter& filter : choice_.filters)
        types_->addItem (platform::toQt (filter.title));
    if (choice_.filters.empty ())
        types_->addItem (platform::toQt (CuPickText ({"Alle Dateien", "All files"})));
    // choice_.filter counts from 1. With three filters, 0 leads to the first and 9 to the third.
    // There is at least one entry, so the upper bound is not below 0.
    types_->setCurrentIndex (std::clamp (choice_.filter - 1, 0, types_->count () - 1));

    connect (hidden, &QAction::toggled, this,
             [this] (bool on)
             {
                 showsHidden_ = on;
                 fill ();
             });
    list_->headerClicked = [this] (int column)
    {
        CuStuff::ListViewSetSortColumn (*list_, column, true);
        fill ();
    };
    connect (list_, &QTreeWidget::itemSelectionChanged, this, [this] { takeSelected (); });
    connect (list_, &QTreeWidget::itemDoubleClicked, this, [this] { accept (); });
    // textEdited comes only from typing, not from the setText in takeSelected. So typing clears
    // the selection, while selecting does not undo itself; takeSelected then finds no names and
    // leaves the typed text alone.
    connect (name_, &QLineEdit::textEdited, list_, &QTreeWidget::clearSelection);
    // Whatever changes the text makes the remembered names stale, whether it was typed or set by
    // the program.
    connect (name_, &QLineEdit::textChanged, this, [this] { several_.clear (); });
    CuStuff::TakeFileAddresses (*name_);
    connect (types_, &QComboBox::activated, this,
             [this]
             {
                 typedMasks_.clear ();
                 fill ();
             });
}

void Dialog::start ()
{
    const std::string path = CuPath::FromHostForm (choice_.initial);
    // lastDirectory_ and the current directory are read here and copied, so the other thread
    // touches nothing of the dialog.
    disk_.Start ([path, others = std::vector {lastDirectory_, platform::currentDirectory ()}]
                 { return CuFileListing::ReadFirst (path, others); },
                 [this] (Contents contents)
                 {
                     // Before show, as its fill already goes by typedMasks_.
                     if (isMask (contents.file))
                         typedMasks_ = contents.file;
                     // A name that the user has typed while the disk was busy stays.
                     if (name_->text ().isEmpty ())
                         name_->setText (platform::toQt (contents.file));
                     show (std::move (contents));
                 });
    tellWait (path);
}

// Whoever saves a text as "What now?" looks for no files, and has to hear that this can be no name.
bool Dialog::isMask (const std::string& name) const
{
    return choice_.toSave ? name.find ('*') != std::string::npos : CuHasWildcards (name);
}

std::string Dialog::masks () const
{
    if (!typedMasks_.empty () || choice_.filters.empty ())
        return typedMasks_.empty () ? "*" : typedMasks_;
    // types_ holds one entry for each filter in the same order, so its index fits here.
    return choice_.filters[types_->currentIndex ()].masks;
}

void Dialog::open (const std::string& directory)
{
    disk_.Start ([directory] { return CuFileListing::Read (directory); },
                 [this, directory] (Contents contents)
                 {
                     if (!contents.directory.empty ())
                         return show (std::move (contents));
                     // directory_ and entries_ are still those of the old place, so this puts its
                     // list back where the waiting line stood.
                     fill ();
                     refuse ({"Das Verzeichnis \"[*]\" konnte nicht geöffnet werden: [*]",
                              "Could not open the directory \"[*]\": [*]"},
                             directory, contents.error);
                 });
    tellWait (directory);
}

// A disk that is slow to answer. The user can go elsewhere meanwhile.
void Dialog::tellWait (const std::string& directory)
{
    if (!disk_.IsWaiting ())
        return;
    listPlaces (directory);
    list_->clear ();
    // This line is no Entry, which is why others test for that with dynamic_cast; without flags it
    // cannot be selected either.
    list_->add (CuPickText ({"Das Verzeichnis wird gelesen...", "Reading the directory..."}))
        ->setFlags (Qt::NoItemFlags);
}

void Dialog::show (Contents contents)
{
    directory_ = std::move (contents.directory);
    entries_ = std::move (contents.entries);
    fill ();
    listPlaces (directory_);
}

// The files that the filter lets through, in the chosen order.
void Dialog::fill ()
{
    const std::vector<std::string> wanted = CuSplit (masks (), ';');
    // Whoever asks for names with a leading dot sees hidden entries even when the switch is off.
    const bool wantsHidden = showsHidden_ || masks ().starts_with ('.');
    std::vector<const FileInfo*> shown;
    for (const FileInfo& entry : entries_)
    {
        const auto fits = [&] (const std::string& mask) { return CuMatchFileMask (CuTrim (mask), entry.name); };
        // Directories pass whatever the masks are, so that the user can still go down into them.
        if ((wantsHidden || !CuFileListing::IsHidden (entry)) &&
            (IsDirectory (entry) || std::ranges::any_of (wanted, fits)))
            shown.push_back (&entry);
    }
    const auto isBefore =
        [column = list_->sortColumn (), isDescending = list_->isDescending ()] (const FileInfo* a, const FileInfo* b)
    {
        // Compared before the sides are swapped, so directories stand first in either order.
        if (IsDirectory (*a) != IsDirectory (*b))
            return IsDirectory (*a);
        // Descending order swaps the sides rather than negating the result: negated, equal entries
        // would each come before the other, which a sort must not be told. For sizes 5 and 9 the
        // swap asks whether 9 < 5, so 5 does not go first.
        const FileInfo &first = isDescending ? *b : *a, &second = isDescending ? *a : *b;
        if (column == Changed && first.times.written != second.times.written)
            return first.times.written < second.times.written;
        if (column == Size && first.size != second.size)
            return first.size < second.size;
        return CuNameLess () (first.name, second.name);
    };
    std::ranges::stable_sort (shown, isBefore);

    list_->clear ();
    list_->images = {platform::folderIcon ()};
    std::map<std::string, int, std::less<>> kinds; // their pictures, by extension
    QList<QTreeWidgetItem*> items;
    for (const FileInfo* const file : shown)
    {
        auto* const item = new Entry (*file);
        const std::string_view name = file->name;
        // Without a dot rfind gives npos, which min turns into the length, so the kind is empty.
        // "a.tar.gz" has ".gz".
        const std::string_view kind = name.substr (std::min (name.rfind ('.'), name.size ()));
        if (!IsDirectory (*file))
        {
            // The size before the append is the place of the new picture: 0 is the folder, so the
            // first kind gets 1. Thousands of files of one kind ask the system for one icon.
            const auto [place, isNew] = kinds.try_emplace (std::string (kind), list_->images.size ());
            if (isNew)
                list_->images.push_back (platform::fileIcon (name));
            item->image = place->second;
        }
        items.append (item);
    }
    list_->addTopLevelItems (items);
    // Somebody may look for a file that he knows to be there.
    const bool isEmpty = std::ranges::all_of (entries_, CuFileListing::IsHidden);
    // A directory with nothing but hidden entries is called empty too. The other words are for
    // entries that the masks keep out.
    list_->note = platform::toQt (CuPickText (
        isEmpty ? CuText {"Das Verzeichnis ist leer.", "The directory is empty."}
                : CuText {"Hier gibt es keine Dateien von diesem Typ.", "There are no files of this type here."}));
    list_->setAccessibleDescription (items.isEmpty () ? list_->note : QString ());
}

// The user's own directories, the drives, and the way down to the one that is shown.
void Dialog::listPlaces (const std::string& directory)
{
    places_->clear ();
    const auto add = [this] (int icon, std::string_view title, std::string_view path)
    { places_->addItem (platform::iconOf (icon), platform::toQt (title), platform::toQt (path)); };
    constexpr int folder = 2350, drive = 7;
    for (const CuFileListing::OwnDirectory& own : CuFileListing::OwnDirectories ())
        add (own.icon, own.title, own.path);

    // Sorted and without duplicates: for "C:\a\b" the second loop adds that, "C:\a" and "C:\",
    // which the first loop has already put in as a drive.
    std::set<std::string, CuNameLess> places;
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        if (platform::driveMask () >> (letter - 'A') & 1)
            places.insert ({letter, ':', '\\'});
    for (std::string place = directory; !place.empty (); place = folderAbove (place))
        places.insert (place);
    for (const std::string& place : places)
        add (place.size () == 3 ? drive : folder, platform::readable (place), place);
    places_->setCurrentIndex (places_->findText (platform::toQt (platform::readable (directory))));
}

Entry* Dialog::select (const std::string& name)
{
    // The cast needs a list of entries alone, so this is called after show, when the waiting line
    // is gone.
    for (int i = 0; i < list_->count (); ++i)
        if (auto* const item = static_cast<Entry*> (list_->root (i)); item->file.name == name)
        {
            list_->setCurrentItem (item);
            return item;
        }
    return nullptr;
}

void Dialog::makeDirectory ()
{
    disk_.Start ([directory = directory_, name = std::string (CuPickText ({"Neues Verzeichnis", "New directory"}))]
                 { return CuFileListing::MakeDirectory (directory, name); },
                 [this] (Contents contents)
                 {
                     if (contents.directory.empty ())
                         return void (refuse ({"In \"[*]\" konnte kein Verzeichnis erstellt werden: [*]",
                                               "Could not create a directory in \"[*]\": [*]"},
                                              directory_, contents.error));
                     // Copied before contents is moved from. The name that came back counts, not
                     // the one asked for.
                     const std::string name = contents.file;
                     show (std::move (contents));
                     if (Entry* const item = select (name))
                     {
                         item->named = [this, name] (const std::string& wanted) { rename (name, wanted); };
                         item->setFlags (item->flags () | Qt::ItemIsEditable);
                         list_->editItem (item);
                     }
                 });
}

// Once the list is no longer at work with the item.
void Dialog::rename (const std::string& from, const std::string& to)
{
    if (to.empty () || to == from)
        return;
    // show deletes the items, and with them the named function that is still running when rename
    // is called, so the work waits. from and to are copied, as they do not outlive the call.
    whenIdle (
        [this, from, to]
        {
            std::string reason;
            if (to.find_first_of ("\\/:") != std::string::npos || !CuCheckPathName (to, reason))
                return void (refuse (CuFileListing::NoName, to));
            disk_.Start ([directory = directory_, from, to] { return CuFileListing::Rename (directory, from, to); },
                         [this, to] (Contents contents)
                         {
                             // Taken out before the move. The list is shown afresh after a failure
                             // too, and the item named by the answer is selected before the
                             // message.
                             const CuSysError error = contents.error;
                             const std::string name = contents.file;
                             show (std::move (contents));
                             select (name);
                             if (error.code != platform::error::none)
                                 refuse (CuFileListing::NotRenamed, to, error);
                         });
        });
}

void Dialog::takeSelected ()
{
    std::vector<std::string> names;
    for (const QTreeWidgetItem* const item : list_->selectedItems ())
        if (const auto* const entry = dynamic_cast<const Entry*> (item); entry && !IsDirectory (entry->file))
            names.push_back (entry->file.name);
    // With no file selected the field keeps its text: neither a click on a directory nor clearing
    // the list wipes a typed name.
    if (names.empty ())
        return;
    name_->setText (platform::toQt (names.size () == 1 ? names[0] : CuJoinQuoted (names, ' ', '"', true)));
    // After setText, whose textChanged empties several_. accept then uses these instead of taking
    // the quoted text apart.
    if (names.size () > 1)
        several_ = std::move (names);
}

// For names that have none.
std::string Dialog::extension () const
{
    // The first mask decides: "*.txt;*.log" gives the extension of "*.txt".
    const std::string ofFilter (CuStuff::GetExtension (CuSplit (masks (), ';')[0]).value_or (""));
    const bool isUsable = !ofFilter.empty () && !CuHasWildcards (ofFilter);
    // With "*.*" the extension is a wildcard, and choice_.extension is used. Where that is empty,
    // the filter adds nothing either, and names stay as typed.
    return isUsable && !choice_.extension.empty () ? ofFilter : choice_.extension;
}

void Dialog::accept ()
{
    // Selecting a directory does not write its name into the field, so a single selected one is
    // looked for in the list and goes before the text.
    if (const auto selected = list_->selectedItems (); selected.size () == 1)
        if (const auto* const entry = dynamic_cast<const Entry*> (selected[0]); entry && IsDirectory (entry->file))
            return open (Join (directory_, entry->file.name));

    const std::string text = CuPath::FromHostForm (CuTrim (platform::fromQt (name_->text ())));
    if (isMask (text) && text.find ('\\') == std::string::npos)
    {
        typedMasks_ = text;
        return fill ();
    }
    std::vector<std::string> names = several_;
    // Quotes make a list: "a.txt" "b c.txt" gives two names. Without a leading quote the text is
    // one name, blanks included.
    if (names.empty ())
        names = text.starts_with ('"') ? CuSplitQuoted (text, ' ') : std::vector {text};
    if (text.empty () || (names.size () > 1 && !has (FileChoice::MultiSelect)))
        return;
    std::string reason;
    for (const std::string& name : names)
    {
        // Only shells know the home directory as "~": the script would make a directory of that name.
        const CuPathKind kind = name.starts_with ("~\\") ? CuPathKind::Full : CuPathKind::Any;
        // All names are checked before the first is looked up. reason is passed as an argument, so
        // that a "[*]" in it is not taken for a place to fill.
        if (!has (FileChoice::NoValidate) && !CuCheckPathName (name, reason, kind))
            return void (refuse ("[*]", reason));
    }
    // Copies for the other thread; extension reads controls and so has to run here.
    const CuFileListing::Naming naming {.directory = directory_, .extension = extension (), .toSave = choice_.toSave};
    disk_.Start ([names, naming] { return CuFileListing::Find (names, naming); },
                 [this] (const std::vector<Target>& targets) { take (targets); });
}

void Dialog::take (const std::vector<Target>& targets)
{
    // An earlier attempt may have been refused after some targets had been taken.
    paths.clear ();
    for (const Target& target : targets)
    {
        // One directory among the targets is enough: it is opened, and the other names are
        // dropped.
        if (target.isDirectory)
        {
            name_->clear ();
            return open (target.path);
        }
        // One refusal keeps the dialog open, and the user can correct the names.
        if (!has (FileChoice::NoValidate) && !accepts (target))
            return;
        paths.push_back (target.path);
    }
    lastDirectory_ = directory_;
    end (Ok);
}

// Deals first with files that are there, then with new ones. In both, flat refusals come before
// the question, so nobody is asked about a file that is then turned down.
bool Dialog::accepts (const Target& target)
{
    if (target.found)
    {
        if (has (FileChoice::NoReadOnlyReturn) && target.found->attributes & platform::attribute::readOnly)
            return refuse ({"Die Datei \"[*]\" ist schreibgeschützt. Bitte wählen Sie eine andere.",
                            "The file \"[*]\" is write-protected. Please choose another one."},
                           target.path);
        return !choice_.toSave || !has (FileChoice::OverwritePrompt) ||
               ask ({"Die Datei \"[*]\" ist bereits vorhanden. Möchten Sie sie ersetzen?",
                     "The file \"[*]\" already exists. Do you want to replace it?"},
                    target.path);
    }
    if (!choice_.toSave && has (FileChoice::FileMustExist))
        return refuse ({"Die Datei \"[*]\" wurde nicht gefunden.", "Could not find the file \"[*]\"."}, target.path);
    if (has (FileChoice::PathMustExist) && !target.isPlaceThere)
        return refuse ({"Das Verzeichnis \"[*]\" wurde nicht gefunden.", "Could not find the directory \"[*]\"."},
                       CuStuff::SplitDirFile (target.path).directory);
    // When saving, a new file is the normal case, so creating is asked about only on opening.
    return choice_.toSave || !has (FileChoice::CreatePrompt) ||
           ask ({"Die Datei \"[*]\" ist nicht vorhanden. Möchten Sie sie erstellen?",
                 "The file \"[*]\" does not exist. Do you want to create it?"},
                target.path);
}
}

std::vector<CuStuff::FileFilter> CuStuff::ParseFileFilters (std::string_view text)
{
    std::vector<std::string> pieces;
    if (!text.empty ())
        pieces = CuSplit (text, '|');
    // "Text|*.txt|Rest" has three pieces, and 3 / 2 * 2 = 2 drops the last, which has no mask. So
    // i + 1 below stays in range.
    pieces.resize (pieces.size () / 2 * 2);
    // Added to every list, so the result is never empty, even for an empty text.
    pieces.insert (pieces.end (), {std::string (CuPickText ({"Alle Dateien", "All files"})), "*.*"});
    std::vector<FileFilter> filters;
    for (std::size_t i = 0; i < pieces.size (); i += 2)
        filters.push_back ({CuFormat ("[*] ([*])", pieces[i], pieces[i + 1]), pieces[i + 1]});
    return filters;
}

std::vector<std::string> CuStuff::FileDialog (QWidget* owner, FileChoice& choice)
{
    // The empty result is the same as after a cancel; the error is only in the report.
    if (!platform::hasScreen ())
    {
        constexpr char notInitialized[] = "0002";
        CuThreadContext::Get ().message.Append (
            CuFormat ({"Die Anzeige eines Dateiauswahl-Dialogs war nicht möglich; System-Fehlercode [*].",
                       "Could not open the file dialog; system error code [*]."},
                      notInitialized));
        CuMsgSink::Report (0, CuMsgKind::Error, 10621, 0);
        return {};
    }
    return platform::askGui (
        [&]
        {
            Dialog dialog (owner, choice);
            if (dialog.run () != UiDialog::Ok)
                return std::vector<std::string> ();
            // choice.filter is changed only after Ok. A filter box without a current entry gives
            // 0, which becomes 1.
            choice.filter = std::max (dialog.filter (), 1);
            return dialog.paths;
        });
}
