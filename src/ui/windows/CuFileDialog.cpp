#include "ui/windows/CuFileDialog.h"

#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFileMask.h"
#include "files/CuPath.h"
#include "platform/files.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "text/CuByteSizeText.h"
#include "text/CuSplitPath.h"
#include "time/CuDateText.h"
#include "time/CuFileTime.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QComboBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>
#include <set>

namespace
{
using CuStuff::FileChoice;
using platform::FileInfo;

enum Column
{
    Name,
    Changed,
    Size
};

bool isFolder (const FileInfo& entry)
{
    return entry.attributes & platform::attribute::directory;
}

std::string join (std::string_view directory, std::string_view name)
{
    return CuFormat ("[*][*]", CuPathPiece {directory}, CuPathPiece {name});
}

// Nothing above a drive or a share.
std::string folderAbove (const std::string& directory)
{
    const std::string above = CuStuff::SplitDirFile (directory).directory;
    if (above == directory || above.size () < 3 || above == "\\\\")
        return {};
    return above.size () == 3 && above[1] == ':' ? above : above.substr (0, above.size () - 1);
}

class Dialog : public UiDialog
{
public:
    Dialog (QWidget* owner, const FileChoice& choice) : UiDialog (owner, Sizable), choice_ (choice)
    {
        const CuText plain = choice.toSave ? CuText {"Speichern unter", "Save as"} : CuText {"Öffnen", "Open"};
        setTitle (choice.title.empty () ? CuPickText (plain) : choice.title);
    }

    int filter () const { return types_->currentIndex () + 1; }

    std::vector<std::string> paths;

protected:
    void prepare () override;

private:
    bool has (unsigned flag) const { return choice_.flags & flag; }
    void addControls ();
    void start ();
    bool show (const std::string& directory);
    void add (const FileInfo& entry);
    void listPlaces ();
    void open (const std::string& directory);
    void takeSelected ();
    void sortBy (int column);
    std::string masks () const;
    std::string complete (const std::string& name) const;
    void accept () override;
    bool accepts (const std::string& path);

    template <class... Arguments>
    bool refuse (const CuText& pattern, const Arguments&... arguments)
    {
        CwMsgBox::Show (this, platform::fromQt (windowTitle ()), CuFormat (pattern, arguments...), CwMsgBox::Warning);
        return false;
    }

    bool ask (const CuText& question, const std::string& path)
    {
        return CwMsgBox::Show (this, platform::fromQt (windowTitle ()), CuFormat (question, path),
                               CwMsgBox::YesNoEscapeNo | CwMsgBox::Question | CwMsgBox::SecondIsDefault) ==
               CwMsgBox::AnswerYes;
    }

    static std::string lastDirectory_; // where the user has found something the last time

    const FileChoice& choice_;
    std::string directory_;
    std::string typedMasks_; // instead of those of the chosen filter
    int sortColumn_ = Name;
    bool isDescending_ = false;

    QComboBox* places_ = new QComboBox (this);
    UiReportList* list_ = new UiReportList (this);
    QLineEdit* name_ = new QLineEdit (this);
    QComboBox* types_ = new QComboBox (this);
};

std::string Dialog::lastDirectory_;

void Dialog::prepare ()
{
    CuStuff::SetWindowIconFromModule (*this);
    addControls ();
    start ();
    name_->setFocus ();
    name_->selectAll ();
    CuCenterWindow (*this, {640, 460});
}

void Dialog::addControls ()
{
    auto* const grid = new QGridLayout (this);
    grid->setContentsMargins (12, 12, 12, 12);
    grid->setSpacing (10);
    const auto addRow = [&] (int row, const CuText& title, QWidget* control, const CuText& button, auto pressed)
    {
        auto* const label = new QLabel (platform::toQt (CuPickText (title)));
        label->setBuddy (control);
        auto* const push = new QPushButton (platform::toQt (CuPickText (button)));
        push->setAutoDefault (false);
        connect (push, &QPushButton::clicked, this, pressed);
        grid->addWidget (label, row, 0);
        grid->addWidget (control, row, 1);
        grid->addWidget (push, row, 2);
        return push;
    };
    addRow (0, {"&Suchen in:", "Look &in:"}, places_, {"Nach &oben", "&Up"},
            [this]
            {
                if (const std::string above = folderAbove (directory_); !above.empty ())
                    open (above);
            });
    grid->addWidget (list_, 1, 0, 1, 3);
    const CuText confirm = choice_.toSave ? CuText {"S&peichern", "&Save"} : CuText {"Ö&ffnen", "&Open"};
    addRow (2, {"Datei&name:", "File &name:"}, name_, confirm, [this] { accept (); })->setDefault (true);
    addRow (3, {"Datei&typ:", "File &type:"}, types_, {"&Abbrechen", "&Cancel"}, [this] { cancelled (); });
    grid->setColumnStretch (1, 1);

    list_->setAccessibleName (platform::toQt (CuPickText ({"Dateien", "Files"})));
    list_->setColumns (std::vector<std::string> {std::string (CuPickText ({"Name", "Name"})),
                                                 std::string (CuPickText ({"Geändert", "Changed"})),
                                                 std::string (CuPickText ({"Größe", "Size"}))});
    list_->header ()->setStretchLastSection (false);
    list_->header ()->setSectionResizeMode (QHeaderView::ResizeToContents);
    list_->header ()->setSectionResizeMode (Name, QHeaderView::Stretch);
    list_->setSortMark (sortColumn_, isDescending_);
    if (has (FileChoice::MultiSelect))
        list_->setSelectionMode (QAbstractItemView::ExtendedSelection);
    for (const CuStuff::FileFilter& filter : choice_.filters)
        types_->addItem (platform::toQt (filter.title));
    types_->setCurrentIndex (std::clamp (choice_.filter - 1, 0, std::max (types_->count () - 1, 0)));
    types_->setEnabled (types_->count () > 0);

    list_->headerClicked = [this] (int column) { sortBy (column); };
    connect (list_, &QTreeWidget::itemSelectionChanged, this, [this] { takeSelected (); });
    connect (list_, &QTreeWidget::itemDoubleClicked, this, [this] { accept (); });
    connect (name_, &QLineEdit::textEdited, list_, &QTreeWidget::clearSelection);
    connect (places_, &QComboBox::activated, this,
             [this] (int place) { open (platform::fromQt (places_->itemText (place))); });
    connect (types_, &QComboBox::activated, this,
             [this]
             {
                 typedMasks_.clear ();
                 show (directory_);
             });
}

void Dialog::start ()
{
    const std::string path = CuPath::FromHostForm (choice_.initial);
    CuStuff::DirFile initial {path, ""};
    if (!CuDrive::DirExists (path))
        initial = CuStuff::SplitDirFile (path);
    if (CuHasWildcards (initial.file))
        typedMasks_ = initial.file;
    name_->setText (platform::toQt (initial.file));
    for (const std::string& directory : {initial.directory, lastDirectory_, platform::currentDirectory ()})
        if (!directory.empty () && show (directory))
            return;
}

std::string Dialog::masks () const
{
    const int type = types_->currentIndex ();
    return !typedMasks_.empty () ? typedMasks_ : type < 0 ? "*" : choice_.filters[type].masks;
}

bool Dialog::show (const std::string& directory)
{
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPathWide (directory);
    auto entries = full ? platform::listDirectory (*full) : std::nullopt;
    if (!entries)
        return false;
    directory_ = *full;
    const std::vector<std::string> wanted = CuSplit (masks (), ';');
    const auto isLeftOut = [&] (const FileInfo& entry)
    {
        const auto fits = [&] (const std::string& mask) { return CuMatchFileMask (CuTrim (mask), entry.name); };
        return (entry.attributes & platform::attribute::hidden && !has (FileChoice::ShowHidden)) ||
               (!isFolder (entry) && std::ranges::none_of (wanted, fits));
    };
    std::erase_if (*entries, isLeftOut);
    std::ranges::sort (*entries,
                       [&] (const FileInfo& a, const FileInfo& b)
                       {
                           if (isFolder (a) != isFolder (b))
                               return isFolder (a);
                           const FileInfo &first = isDescending_ ? b : a, &second = isDescending_ ? a : b;
                           if (sortColumn_ == Changed && first.times.written != second.times.written)
                               return first.times.written < second.times.written;
                           if (sortColumn_ == Size && first.size != second.size)
                               return first.size < second.size;
                           return CuNameLess () (first.name, second.name);
                       });
    list_->clear ();
    list_->images.clear ();
    for (const FileInfo& entry : *entries)
        add (entry);
    listPlaces ();
    return true;
}

void Dialog::add (const FileInfo& entry)
{
    UiTreeItem* const item = list_->add (platform::readable (entry.name), static_cast<int> (list_->images.size ()));
    list_->images.push_back (isFolder (entry) ? platform::folderIcon () : platform::fileIcon (entry.name));
    const std::int64_t changed = CuFileTimeToTimeT (CuToLocalFileTime (entry.times.written));
    item->setText (Changed, CuStuff::FormatDateTime (changed, CuDateMode::Points));
    if (!isFolder (entry))
        item->setText (Size, CuStuff::FormatByteSize (entry.size));
    item->data = entry;
}

// The drives, and the way down to the present directory.
void Dialog::listPlaces ()
{
    std::set<std::string, CuNameLess> places;
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        if (platform::driveMask () >> (letter - 'A') & 1)
            places.insert ({letter, ':', '\\'});
    for (std::string place = directory_; !place.empty (); place = folderAbove (place))
        places.insert (place);
    places_->clear ();
    for (const std::string& place : places)
        places_->addItem (platform::toQt (place));
    places_->setCurrentText (platform::toQt (directory_));
}

void Dialog::open (const std::string& directory)
{
    if (!show (directory))
        refuse ({"Das Verzeichnis \"[*]\" konnte nicht geöffnet werden: [*]",
                 "Could not open the directory \"[*]\": [*]"},
                directory, CuSysError ());
}

void Dialog::sortBy (int column)
{
    isDescending_ = column == sortColumn_ && !isDescending_;
    sortColumn_ = column;
    list_->setSortMark (column, isDescending_);
    show (directory_);
}

void Dialog::takeSelected ()
{
    std::vector<std::string> names;
    for (const QTreeWidgetItem* const item : list_->selectedItems ())
        if (const auto& entry = std::any_cast<const FileInfo&> (static_cast<const UiTreeItem*> (item)->data);
            !isFolder (entry))
            names.push_back (entry.name);
    if (!names.empty ())
        name_->setText (platform::toQt (names.size () == 1 ? names[0] : CuJoinQuoted (names, ' ', '"', true)));
}

// The path that a typed name means.
std::string Dialog::complete (const std::string& name) const
{
    const CuMsgSuppress quiet;
    const std::string typed = CuPath::MakeAbsolute (name, directory_, true);
    const std::string path = CuPath::FullPathWide (typed).value_or (typed);
    if (choice_.extension.empty () || CuDrive::DirExists (path) || (!choice_.toSave && CuDrive::FileExists (path)))
        return path;
    const std::string ofFilter (CuStuff::GetExtension (CuSplit (masks (), ';')[0]).value_or (""));
    const bool isUsable = !ofFilter.empty () && !CuHasWildcards (ofFilter);
    return CuStuff::SetExtension (path, isUsable ? ofFilter : choice_.extension, false);
}

void Dialog::accept ()
{
    if (const auto selected = list_->selectedItems (); selected.size () == 1)
        if (const auto& entry = std::any_cast<const FileInfo&> (static_cast<UiTreeItem*> (selected[0])->data);
            isFolder (entry))
            return open (join (directory_, entry.name));

    const std::string text = CuPath::FromHostForm (CuTrim (platform::fromQt (name_->text ())));
    if (CuHasWildcards (text) && text.find ('\\') == std::string::npos)
    {
        typedMasks_ = text;
        show (directory_);
        return;
    }
    std::vector<std::string> names {text};
    if (text.starts_with ('"'))
        names = CuSplitQuoted (text, ' ');
    if (text.empty () || (names.size () > 1 && !has (FileChoice::MultiSelect)))
        return;
    paths.clear ();
    for (const std::string& name : names)
    {
        std::string reason;
        if (!has (FileChoice::NoValidate) && !CuCheckPathName (name, reason))
            return void (refuse ("[*]", reason));
        const std::string path = complete (name);
        if (CuDrive::DirExists (path))
        {
            name_->clear ();
            return open (path);
        }
        if (!has (FileChoice::NoValidate) && !accepts (path))
            return;
        paths.push_back (path);
    }
    lastDirectory_ = directory_;
    end (Ok);
}

bool Dialog::accepts (const std::string& path)
{
    if (const auto found = platform::fileInfo (path))
    {
        if (has (FileChoice::NoReadOnlyReturn) && found->attributes & platform::attribute::readOnly)
            return refuse ({"Die Datei \"[*]\" ist schreibgeschützt. Bitte wählen Sie eine andere.",
                            "The file \"[*]\" is write-protected. Please choose another one."},
                           path);
        return !choice_.toSave || !has (FileChoice::OverwritePrompt) ||
               ask ({"Die Datei \"[*]\" ist bereits vorhanden. Möchten Sie sie ersetzen?",
                     "The file \"[*]\" already exists. Do you want to replace it?"},
                    path);
    }
    if (!choice_.toSave && has (FileChoice::FileMustExist))
        return refuse ({"Die Datei \"[*]\" wurde nicht gefunden.", "Could not find the file \"[*]\"."}, path);
    const std::string directory = CuStuff::SplitDirFile (path).directory;
    if (has (FileChoice::PathMustExist) && !CuDrive::DirExists (directory))
        return refuse ({"Das Verzeichnis \"[*]\" wurde nicht gefunden.", "Could not find the directory \"[*]\"."},
                       directory);
    return choice_.toSave || !has (FileChoice::CreatePrompt) ||
           ask ({"Die Datei \"[*]\" ist nicht vorhanden. Möchten Sie sie erstellen?",
                 "The file \"[*]\" does not exist. Do you want to create it?"},
                path);
}
}

std::vector<CuStuff::FileFilter> CuStuff::ParseFileFilters (std::string_view text)
{
    std::vector<std::string> pieces;
    if (!text.empty ())
        pieces = CuSplit (text, '|');
    pieces.resize (pieces.size () / 2 * 2);
    pieces.insert (pieces.end (), {std::string (CuPickText ({"Alle Dateien", "All files"})), "*.*"});
    std::vector<FileFilter> filters;
    for (std::size_t i = 0; i < pieces.size (); i += 2)
        filters.push_back ({CuFormat ("[*] ([*])", pieces[i], pieces[i + 1]), pieces[i + 1]});
    return filters;
}

std::vector<std::string> CuStuff::FileDialog (QWidget* owner, FileChoice& choice)
{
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
            choice.filter = std::max (dialog.filter (), 1);
            return dialog.paths;
        });
}
