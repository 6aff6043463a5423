// A text that remembers what was entered before: the latest texts are its entries, and a file or a registry value keeps
// them.
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFile.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "platform/files/fileTurn.h"
#include "settings/CwReg.h"
#include "ui/fields/CuComboList.h"

#include <algorithm>
#include <optional>

namespace
{
// Offers a combo box whose entries are texts entered earlier, kept in a file or a registry value.
// Its state travels as one escaped list with the entered text first and the entries behind it:
// stateOf and read put it together, write, check and valueOf take it apart. define reads the store
// once for display. valueOf returns the text alone and has keepHistory read the store again, merge
// and write, so that entries from other forms survive.
struct TextStore
{
    // With a maxEntries of 0 or less, remember adds nothing.
    int max = 0, maxEntries = 10;
    std::string store;                // a file or a registry value
    std::vector<std::string> history; // what was in there

    // Two backslashes at the start or a colon in second place make it a file, as in "C:\x.txt";
    // anything else is taken for a registry value.
    bool IsFile () const noexcept { return store.starts_with ("\\\\") || (store.size () > 1 && store[1] == ':'); }
};

// Nothing where the store cannot be read: then it stays as it is.
std::optional<std::vector<std::string>> readHistory (const TextStore& data)
{
    const CuMsgSuppress quiet;
    std::string text;
    if (data.IsFile ())
    {
        const auto lines = CuFile::ReadAllLines (data.store);
        // A missing file is simply an empty history, but one that exists and cannot be read must
        // not look empty, or keepHistory would overwrite it.
        if (!lines && !CuFile::IsMissing (data.store))
            return std::nullopt;
        // The first line alone counts. Without a line break find gives npos, and substr then takes
        // the whole text.
        if (lines)
            text = CuSkipBlanks (std::string_view (*lines).substr (0, lines->find ('\n')));
    }
    else if (bool exists = false; !CwReg::ValueExists (data.store, {}, exists))
        return std::nullopt;
    else if (exists)
        text = CuRegGetStr (data.store).value_or ("");
    // An empty store has no entries at all, so it is not split.
    return text.empty () ? std::vector<std::string> () : CuSplitEscaped (text, '|', '\\');
}

std::any define (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    TextStore data {.max = std::max (keys.Integer ("Max"), 0),
                    .maxEntries = keys.Integer ("MaxNum", 10),
                    .store = keys.Text ("Store")};
    // The conversion can turn a name with a leading slash into one that IsFile recognises, so
    // IsFile is asked again below.
    if (data.store.starts_with ('/') || data.IsFile ()) // names in the registry have slashes of their own
        data.store = CuPath::FromHostForm (data.store);
    if (data.store.empty ())
    {
        keys.Fail (
            10829,
            {"Fehlender Speicherort für die Variable \"[*]\" (die Datei enthält in der Sektion [[*]] keinen "
             "Eintrag \"[*]\").",
             "Missing storage specification for variable \"[*]\" (the section [[*]] contains no entry \"[*]\")."},
            keys.Variable (), keys.Section (), "Store");
        // Leaves before readHistory, which needs a name.
        return data;
    }
    if (data.IsFile ())
        variable.store = "Store";
    // An unreadable store shows as an empty list here; keepHistory notices by itself and leaves it
    // alone.
    data.history = readHistory (data).value_or (std::vector<std::string> ());
    return data;
}

// ---- Its value: the entered text, then the entries, as an escaped list

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const std::vector<std::string> items = CuSplitEscaped (input.Text (), '|', '\\');
    // The limit applies to the entered text without its leading blanks, which is the form that
    // valueOf returns. The entries behind it are not checked.
    return CwSetVarCheck::checkText (variable, CuSkipBlanks (items.front ()), variable.As<TextStore> ()->max);
}

// Other forms may have added entries while this one was open, and may be about to add more.
void keepHistory (const TextStore& data, std::vector<std::string> entries)
{
    using namespace platform;
    const CuMsgSuppress quiet; // the value is good without it
    const auto file = data.IsFile () ? CuPath::FullPath (data.store) : std::nullopt;
    // Taken before the store is read and held until the function ends, so that reading, merging
    // and writing are one step for others that wait their turn. For a registry value the path is
    // empty and registryTurn does this work.
    const FileTurn fileTurn (file.value_or (Path ()), !entries.empty ());
    registry::WriteBurst registryTurn;
    if (!data.IsFile ())
        registryTurn.hold ({.root = CwReg::ParseKeyPath (data.store).starts_with ("HKEY_LOCAL_MACHINE")
                                        ? registry::Root::localMachine
                                        : registry::Root::currentUser,
                            .subkey = {}});
    const auto stored = readHistory (data);
    // Writing now could destroy entries that were not seen, so the new ones are given up instead.
    if (!stored || fileTurn.isTaken ())
        return;
    // Computed before the merge, so the entries of this form are not cut: three with a limit of 10
    // leave room for seven more, twelve stay twelve.
    const std::size_t most = std::max<std::size_t> (entries.size (), std::max (data.maxEntries, 0));
    auto place = entries.begin () + !entries.empty (); // behind the newest
    // Takes over what others added since define. An entry that was in the history at the start but
    // is no longer in the list was dropped here and must not return. With history a, b, entries x,
    // a, b and stored c, a, b the result is x, c, a, b.
    for (const std::string& entry : *stored)
        if (std::ranges::find (data.history, entry) == data.history.end () &&
            std::ranges::find (entries, entry) == entries.end ())
            place = entries.insert (place, entry) + 1;
    // Cuts at the end, where the oldest entries are.
    entries.resize (std::min (entries.size (), most));

    const std::string text = CuJoinEscaped (entries, '|', '\\');
    if (!data.IsFile ())
        entries.empty () ? CwReg::DeleteValue (data.store) : CuRegSetStr (data.store, text);
    else if (entries.empty ())
        CuDrive::DeleteFile (data.store);
    else
        CuFile::WriteAllText (data.store, text);
}

std::optional<std::string> valueOf (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    std::vector<std::string> items = CuSplitEscaped (input.Text (), '|', '\\');
    // Copied before the first item is erased, as the text without blanks may still point into it.
    std::string value (CuSkipBlanks (items.front ()));
    items.erase (items.begin ());
    keepHistory (*variable.As<TextStore> (), std::move (items));
    return value;
}

CwSetVarRaw stateOf (const CwSetVarVar& variable, const std::string* value)
{
    const std::vector<std::string>& history = variable.As<TextStore> ()->history;
    // The first place is filled even without a value, because write takes whatever stands there as
    // the entered text. The value "b" with history a, b gives "b|a|b".
    std::vector<std::string> items {value ? *value : std::string ()};
    items.insert (items.end (), history.begin (), history.end ());
    return CuJoinEscaped (items, '|', '\\');
}

// ---- Its control

int height (const CwSetVarVar&, const CwSetVarHeights& heights)
{
    return heights.Combo ();
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    CmCompoDataCombo& box = CmCompoDataCombo::New (make.Form (), item.variable);
    CmCompoDataField& field = make.AddField (item, {&box});
    make.Create (box, item, CmStyle::TabStop | CmStyle::Editable | CmStyle::AnyText, item.place);
    box.CbLimitText (item.variable->As<TextStore> ()->max);
    return make.Finish (field, item, state, item.place);
}

// What was entered becomes the newest entry.
void remember (const CmCompoDataField& field)
{
    const int most = field.variable->As<TextStore> ()->maxEntries;
    // There is no box before the window exists; then nothing is remembered.
    if (auto* const box = static_cast<CmCompoDataCombo*> (field.Main ())->GetControl (); box && most > 0)
        CuStuff::ComboAddRecent (*box, most);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    // Comes before the entries are collected, so that the text just entered is already among them
    // when valueOf stores them.
    if (input.isUsed)
        remember (field);
    const CmCompoDataConn& box = *field.Main ();
    // The entered text keeps its place at the front even when empty, while empty entries are left
    // out below.
    std::vector<std::string> texts {box.GetWndText ()};
    for (int item = 0; item < box.CbGetCount (); ++item)
        if (std::string text = box.CbGetLBText (item); !text.empty ())
            texts.push_back (std::move (text));
    input.value = CuJoinEscaped (texts, '|', '\\');
}

// An emptied field keeps its entries.
void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const auto& texts = std::get<std::string> (state);
    CmCompoDataConn& box = *field.Main ();
    if (texts.empty ())
        return box.SetWndText ("");
    box.SetWndRedraw (false);
    // The list from the variable replaces the old one; without this the entries would appear twice
    // after a second call.
    box.CbResetContent ();
    const std::vector<std::string> pieces = CuSplitEscaped (texts, '|', '\\');
    // Starts behind the entered text, which is no entry yet.
    for (std::size_t i = 1; i < pieces.size (); ++i)
        box.CbAddString (pieces[i]);
    // Set after the list is filled, so that filling it cannot change the text.
    box.SetWndText (pieces.front ());
    box.SetWndRedraw (true);
    // Adds the restored text to the entries, within the limit of the definition.
    remember (field);
}
}

const CwSetVarKind CmCompoDataKinds::TextStore {.define = define,
                                                .check = check,
                                                .valueOf = valueOf,
                                                .stateOf = stateOf,
                                                .height = height,
                                                .build = build,
                                                .read = read,
                                                .write = write};
