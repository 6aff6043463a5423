#include "dialogs/CmRegDlg.h"

#include "base/CuBytePrint.h"
#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "platform/ui/windows.h"
#include "report/CuMsgSink.h"
#include "settings/CwRegPath.h"
#include "ui/state/CuTreeView.h"
#include "ui/state/CuWindowState.h"

#include <QApplication>

#include <algorithm>
#include <any>
#include <array>

namespace
{
constexpr std::string_view usualStateKey = "HKCU\\Software\\Morvane\\RegistryDlg";
constexpr int cannotReadKeys = 12223;

enum Image
{
    OpenKey,
    ClosedKey,
    NumberImage,
    TextImage,
    VariableImage,
    TextsImage,
    BytesImage,
    OtherImage
};
constexpr int icons[] = {2350, 2348, 2387, 2390, 2388, 2389, 2386, 2391};

CuText usualPrompt (CmRegDlg::Mode mode)
{
    switch (mode)
    {
    case CmRegDlg::Mode::Key:
        return {"Bitte wählen Sie im Baum einen Schlüssel aus.", "Please select a key from the list."};
    case CmRegDlg::Mode::Entry:
        return {"Bitte wählen Sie in der Liste einen Eintrag aus.", "Please select an entry from the list."};
    default: return {"Bitte wählen Sie einen Schlüssel oder einen Eintrag aus.", "Please select a key or an entry."};
    }
}

struct Shown
{
    std::string value;
    Image image;
};
Shown describe (const CwRegValue& value)
{
    switch (value.Type ())
    {
    case CwReg::Sz: return {value.Text (), TextImage};
    case CwReg::ExpandSz: return {value.Text (), VariableImage};
    case CwReg::Binary: return {CuHexBytes (value.Bytes (), " "), BytesImage};
    case CwReg::DWord:
        return {CuFormat ("0x[*] ([*])", CuSpec {8, CuSpec::Hexadecimal | CuSpec::ZeroFill}, value.Number (),
                          value.Number ()),
                NumberImage};
    case CwReg::MultiSz:
    {
        std::string texts;
        for (const std::string& text : value.MultiString ())
            texts += (texts.empty () ? "" : " ") + text;
        return {texts, TextsImage};
    }
    default: return {CuHexBytes (value.GetRawData (), " "), OtherImage};
    }
}

bool hasSubkeys (const std::string& path)
{
    const CuMsgSuppress quiet;
    CwRegEnum keys;
    return keys.OpenSubkeys (path) && keys.NextSubkey ();
}
}

CmRegDlg::CmRegDlg (QWidget* owner, const Choice& choice)
    : UiFrameDialog (owner,
                     {choice.title.empty () ? std::string (CuPickText ({"Registry-Auswahl", "Registry Selection"}))
                                            : choice.title,
                      choice.prompt.empty () ? std::string (CuPickText (usualPrompt (choice.mode))) : choice.prompt,
                      "", StateKey (choice.stateKey, usualStateKey)}),
      choice_ (choice)
{
}

QWidget* CmRegDlg::mainControl () const
{
    return choice_.mode == Mode::Entry && list_->count () > 0 ? static_cast<QWidget*> (list_) : tree_;
}

void CmRegDlg::makeContent ()
{
    tree_ = new UiTree (this);
    list_ = new UiReportList (this);
    for (const int icon : icons)
        tree_->images.push_back (platform::iconOf (icon));
    list_->images = tree_->images;
    tree_->setAccessibleName (platform::toQt (CuPickText ({"Schlüssel", "Keys"})));
    list_->setAccessibleName (platform::toQt (CuPickText ({"Einträge", "Entries"})));
    const std::string columns[] = {"Name", std::string (CuPickText ({"Typ", "Type"})),
                                   std::string (CuPickText ({"Wert", "Value"}))};
    list_->setColumns (columns);
    for (int column = 0; const int width : {110, 130, 100})
        list_->setColumnWidth (column++, width);

    tree_->expanding = [this] (UiTreeItem& item, bool open) { return !open || ReadSubkeys (item); };
    tree_->expanded = [] (UiTreeItem& item, bool open) { item.image = open ? OpenKey : ClosedKey; };
    tree_->selected = [this] (const UiTreeItem* item) { ShowEntries (item); };
    connect (list_, &QTreeWidget::itemDoubleClicked, this, [this] { confirm (); });

    std::vector<CwReg::RootName> roots = CwReg::RootNames ();
    std::ranges::sort (roots, CuNameLess (), &CwReg::RootName::name);
    for (const CwReg::RootName& root : roots)
        if (std::ranges::none_of (choice_.excludedRoots, [&root] (const std::string& name)
                                  { return CuStrIEqual (name, root.name) || CuStrIEqual (name, root.shortName); }))
            AddKey (nullptr, root.name, std::string (root.name));
    RestoreState ();
    SelectStart ();
}

void CmRegDlg::placeContent (const QRect& place)
{
    constexpr int gap = 10;
    const int width = (place.width () - gap) * 2 / 5;
    tree_->setGeometry (place.x (), place.y (), width, place.height ());
    list_->setGeometry (place.adjusted (width + gap, 0, 0, 0));
}

// ---- Keys

// One that has others below it gets an empty item until they are read.
void CmRegDlg::AddKey (UiTreeItem* parent, std::string_view name, const std::string& path)
{
    UiTreeItem* const item = tree_->insert (parent, name, ClosedKey);
    const bool isUnread = hasSubkeys (path);
    item->data = isUnread;
    if (isUnread)
        tree_->insert (item, "");
}

bool CmRegDlg::ReadSubkeys (UiTreeItem& item)
{
    const bool* const isUnread = std::any_cast<bool> (&item.data);
    if (!isUnread || !*isUnread)
        return true;
    item.data = false;
    delete item.takeChild (0);

    const std::string path = CuStuff::TreeItemPath (item, '\\');
    CwRegEnum keys;
    if (!keys.OpenSubkeys (path))
    {
        CuFail (
            0,
            {"Fehler beim Zugriff auf die Unterschlüssel von \"[*]\".", "Error while accessing subkeys of \"[*]\"."},
            path);
        CuMsgSink::Report (platform::idOf (this), CuMsgKind::Error, cannotReadKeys, 0);
        return true;
    }
    std::vector<std::string> names;
    while (std::optional<std::string> name = keys.NextSubkey ())
        names.push_back (std::move (*name));
    std::ranges::sort (names, CuNameLess ());
    for (const std::string& name : names)
        AddKey (&item, name, path + "\\" + name);
    return true;
}

void CmRegDlg::ShowEntries (const UiTreeItem* item)
{
    list_->clear ();
    if (!item)
        return;
    const CuMsgSuppress quiet;
    const std::string path = CuStuff::TreeItemPath (*item, '\\');
    CwRegEnum values;
    if (!values.OpenValues (path))
        return;
    for (std::optional<std::string> name; values.NextValue (name) && name;)
    {
        const std::optional<CwRegValue> value = CwReg::QueryValue (path, *name, {});
        if (!value)
            continue;
        const Shown shown = describe (*value);
        UiTreeItem* const row = list_->add (
            name->empty () ? CuPickText ({"(Standard)", "(Default)"}) : std::string_view (*name), shown.image);
        row->setText (1,
                      shown.image == OtherImage ? std::to_string (value->Type ()) : CwReg::TypeName (value->Type ()));
        row->setText (2, shown.value);
        row->data = *name;
    }
    list_->sort ([] (const UiTreeItem& a, const UiTreeItem& b) { return CuStrICmp (a.text (), b.text ()) < 0; });
}

// ---- Start and end

void CmRegDlg::RestoreState ()
{
    if (!look ().stateKey)
        return;
    const CuMsgSuppress quiet;
    CuStuff::TreeRestoreState (*tree_, nullptr, *look ().stateKey + "Tree");
    CuStuff::ListViewLoadColumns (*list_, *look ().stateKey + "List");
}

void CmRegDlg::SelectStart ()
{
    if (!choice_.key.empty ())
        CuStuff::TreeSelectPath (*tree_, CwReg::ParseKeyPath (choice_.key), '\\');
    if (choice_.entry)
        for (int i = 0; i < list_->count (); ++i)
            if (CuStrIEqual (std::any_cast<std::string> (list_->root (i)->data), *choice_.entry))
                return list_->setCurrentItem (list_->root (i));
}

std::string CmRegDlg::takeChoice ()
{
    key_.reset ();
    entry_.reset ();
    // The focus alone is no choice.
    if (const UiTreeItem* const item = tree_->current (); item && item->isSelected ())
        key_ = CuStuff::TreeItemPath (*item, '\\');
    if (const UiTreeItem* const row = list_->current (); row && row->isSelected ())
        entry_ = std::any_cast<std::string> (row->data);
    const bool isComplete = choice_.mode == Mode::Key     ? key_.has_value ()
                            : choice_.mode == Mode::Entry ? key_ && entry_
                                                          : key_ || entry_;
    return isComplete ? "" : std::string (CuPickText (usualPrompt (choice_.mode)));
}

void CmRegDlg::done (int answer)
{
    if (answer != Ok)
    {
        key_.reset ();
        entry_.reset ();
    }
    if (tree_ && look ().stateKey)
    {
        const CuMsgSuppress quiet;
        CuStuff::TreeSaveState (*tree_, nullptr, *look ().stateKey + "Tree",
                                CuStuff::SaveExpanded | CuStuff::SaveSelected | CuStuff::SaveFirstVisible);
        CuStuff::ListViewSaveColumns (*list_, *look ().stateKey + "List");
    }
    UiFrameDialog::done (answer);
}
