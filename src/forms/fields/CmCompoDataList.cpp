// A list of texts, of which one is chosen or any number is checked.
#include "base/CuFindCursor.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataChoice.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "platform/ui/UiChoiceAccess.h"
#include "platform/ui/UiMenu.h"

#include <QKeyEvent>
#include <QListWidget>

#include <unordered_set>

using namespace CwSetVarCheck;

namespace
{
using Choice = CmCompoDataChoice;

// ---- Its definition

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    Choice data (keys);
    data.isSingle = keys.IsOn ("SingleSelect");
    data.hasAutoAction = keys.IsOn ("AutoAction");
    // The size is in bytes, so a character that takes several is refused. An entry that is present
    // but empty is refused too, while a missing one leaves the delimiter that Choice has set.
    if (const std::string delimiter = keys.Text ("Delimiter"); delimiter.size () == 1)
        data.delimiter = delimiter.front ();
    else if (keys.Has ("Delimiter"))
        keys.Fail (10828,
                   {"Der Eintrag \"[*]\" der Sektion [[*]] muß genau ein Zeichen angeben.",
                    "Entry \"[*]\" in section [[*]] shall contain exactly one character."},
                   "Delimiter", keys.Section ());
    data.ReadRequiredEntries (keys);
    // Marking several entries leaves no single one that a double click could act on, and the list
    // with check boxes takes no such action.
    if (data.hasAutoAction && !data.isSingle)
    {
        keys.Fail (10817, {"Die automatische Aktion kann nur bei Listen mit Einfachauswahl aktiviert werden.",
                           "The automatic action can only be activated for lists with single selection."});
        keys.Invalid ("AutoAction");
    }
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    const auto& data = *variable.As<Choice> ();
    if (!data.isSingle)
        hint.Add (
            {"Benutzen Sie das Kontextmenü der Liste, um alle Einträge gemeinsam zu markieren, oder abzuwählen.",
             "Use the list's context menu to select or deselect all entries."});
    else if (data.hasAutoAction)
        hint.AddDoubleClick ();
}

// ---- Its value

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    // The input is a string of marks here, and a single "1" is enough: "0010" passes, while "000"
    // and an empty string are left to missing.
    if (!variable.As<Choice> ()->isSingle)
        return input.Text ().find ('1') != std::string::npos
                   ? std::string ()
                   : missing (variable, {"Bitte wählen Sie mindestens einen Eintrag aus der "
                                         "Liste aus.",
                                         "Please select at least one entry from the list."});
    // The number is the place of the chosen entry, from 0 on. read gives -1 where nothing is
    // selected.
    return std::get<int> (input.value) >= 0 ? std::string ()
                                            : missing (variable, {"Bitte wählen Sie einen Eintrag aus der Liste aus.",
                                                                  "Please select one entry from the list."});
}

std::optional<std::string> valueOf (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<Choice> ();
    if (data.isSingle)
        return data.ValueAt (std::get<int> (input.value));
    const std::string& marks = input.Text ();
    std::vector<std::string> chosen;
    // Marks and values go together by position, and the shorter of the two ends the loop. Values
    // a, b and c with marks "101" choose a and c.
    for (std::size_t i = 0; i < std::min (marks.size (), data.values.size ()); ++i)
        if (marks[i] == '1')
            chosen.push_back (data.values[i]);
    // stateOf splits such a value again with the same delimiter and the same escape character, so
    // a change here needs the same change there.
    return CuJoinEscaped (chosen, data.delimiter, '\\');
}

// Something is chosen from the start. Marks are one character for each value, "1" where its entry is checked.
CwSetVarRaw stateOf (const CwSetVarVar& variable, const std::string* value)
{
    const auto& data = *variable.As<Choice> ();
    if (data.isSingle)
        return value ? data.PlaceOf (*value) : 0;
    // A null or an empty value gives no items, hence marks that are all "0".
    const std::vector<std::string> items =
        value && !value->empty () ? CuSplitEscaped (*value, data.delimiter, '\\') : std::vector<std::string> ();
    // The set holds views into the strings of items, which must therefore live at least as long
    // and stay unchanged.
    std::unordered_set<std::string_view, CuNameHash, CuNameEqual> chosen (items.begin (), items.end ());
    std::string marks;
    // Each hit is removed from the set, so a value that the definition has twice is marked at its
    // first place only: values A, B, A with the text "A" give "100".
    for (const std::string& each : data.values)
        marks += chosen.erase (each) ? '1' : '0';
    return marks;
}

// ---- Its controls

void find (CmCompoDataConn& list, const CmCompoDataSearch& search)
{
    CuFindCursor at (list.LbGetCount (), search.StartLine (), list.LbGetCurSel (), search.flags);
    if (at.IsDone ())
        return;
    // The cursor has read the old selection by now, so it can be cleared. If no line matches,
    // nothing stays selected; a search that is done before it starts leaves the selection alone.
    list.LbSetCurSel (-1);
    for (; !at.IsDone (); at.Next ())
        if (at.Tests () && CuStrIStr (list.LbGetText (at.Position ()), search.text) != std::string::npos)
            return list.LbSetCurSel (at.Position ());
}

class CmCompoDataList
    : public CmCompoDataCtl<QListWidget, CmCompoDataList, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    // With an action, a double click does the same as the host's default button.
    CmCompoDataList (CmCompoData& form, const CwSetVarVar* help, bool hasAction)
        : CmCompoDataCtl (form, help), hasAction_ (hasAction)
    {
    }

    void Find (const CmCompoDataSearch& search) override { find (*this, search); }

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned) override
    {
        auto* const list = new CmSingleList (parent);
        // The list itself is the context of these connections, so they end when its window is
        // destroyed. The signal reports selections made by code too, unless signals are blocked.
        QObject::connect (list, &QListWidget::itemSelectionChanged, list, [this] { FireChanged (); });
        if (hasAction_)
            QObject::connect (list, &QListWidget::itemDoubleClicked, list, [this] { owner_.DoubleClicked (); });
        return list;
    }

private:
    const bool hasAction_;
};

// Here the value lies in the check marks. The selected line is just the position from which keys
// and menu commands work.
class CmCompoDataCheckList
    : public CmCompoDataCtl<QListWidget, CmCompoDataCheckList, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    void Find (const CmCompoDataSearch& search) override { find (*this, search); }
    bool KeyBefore (const QKeyEvent& key) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    void ShowMenu (QPoint place);
    void CheckAll (bool on);
    void SelectMarked (int step);
};

QWidget* CmCompoDataCheckList::MakeWindow (QWidget* parent, unsigned)
{
    auto* const list = new QListWidget (parent);
    list->setContextMenuPolicy (Qt::CustomContextMenu);
    QObject::connect (list, &QListWidget::itemChanged, list,
                      [this, list] (const QListWidgetItem* item)
                      {
                          // Only a change of the current line is passed on to UiChoiceAccess.
                          // FireChanged follows for every changed item.
                          if (item == list->currentItem ())
                              UiChoiceAccess::tellMark (*list);
                          FireChanged ();
                      });
    QObject::connect (list, &QListWidget::customContextMenuRequested, list,
                      [this] (QPoint place) { ShowMenu (place); });
    return list;
}

bool CmCompoDataCheckList::KeyBefore (const QKeyEvent& key)
{
    // The base class has the first say, and a key that it handles goes no further.
    if (CmCompoDataCtl::KeyBefore (key))
        return true;
    // Alt must be the only modifier, so Alt+Shift+Down is not taken here.
    if (key.modifiers () != Qt::AltModifier || (key.key () != Qt::Key_Up && key.key () != Qt::Key_Down))
        return false;
    SelectMarked (key.key () == Qt::Key_Down ? 1 : -1);
    // The key counts as handled even if no other line is marked, so that the list doesn't move its
    // own selection instead.
    return true;
}

void CmCompoDataCheckList::ShowMenu (QPoint place)
{
    enum Command
    {
        SelectAll = 1,
        DeselectAll,
        PreviousMarked,
        NextMarked
    };
    QListWidget& list = *GetControl ();
    // The line under the pointer becomes the current one first, since the commands for the
    // previous and the next marked line start from there. A click below the last line keeps the
    // current one.
    if (QListWidgetItem* const item = list.itemAt (place))
        list.setCurrentItem (item);

    UiMenu menu (&list);
    menu.add (SelectAll, CuPickText ({"Alle &auswählen", "&Select all"}));
    menu.add (DeselectAll, CuPickText ({"Alle ab&wählen", "&Deselect all"}));
    menu.add (PreviousMarked,
              CuPickText ({"&Vorige markierte Zeile\tAlt+Pfeil oben", "&Previous marked line\tAlt+Cursor up"}));
    menu.add (NextMarked,
              CuPickText ({"&Nächste markierte Zeile\tAlt+Pfeil unten", "&Next marked line\tAlt+Cursor down"}));
    // The place that Qt reports for a scrolling widget is relative to its viewport, not to the
    // list with its frame.
    switch (menu.track (list.viewport ()->mapToGlobal (place)))
    {
    case SelectAll: return CheckAll (true);
    case DeselectAll: return CheckAll (false);
    case PreviousMarked: return SelectMarked (-1);
    case NextMarked: return SelectMarked (1);
    default: return;
    }
}

void CmCompoDataCheckList::CheckAll (bool on)
{
    for (int item = 0; item < LbGetCount (); ++item)
        ClbSetCheck (item, on);
    // Called once after the loop, whatever the marks were before, and for an empty list as well.
    FireChanged ();
}

// The one that is selected now is never looked at: without any other, nothing happens.
void CmCompoDataCheckList::SelectMarked (int step)
{
    const int count = LbGetCount (), selected = LbGetCurSel ();
    // The steps below divide by the count, which must not be 0.
    if (count == 0)
        return;
    const int start = selected >= 0 ? selected : step > 0 ? 0 : count - 1;
    for (int item = (start + step + count) % count; item != start; item = (item + step + count) % count)
        if (ClbGetCheck (item))
            return LbSetCurSel (item);
}

int width (CwSetVarVar& variable, const CwSetVarLayoutMetrics& metrics, const CuTxt::Measure& textWidth)
{
    return variable.As<Choice> ()->Width (metrics, textWidth) + CwSetVarLayoutMetrics::comboFrame;
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return heights.Rows (variable.As<Choice> ()->lines);
}

bool stretches (const CwSetVarVar& variable)
{
    // A number of lines above 0 fixes the height; 0 or less lets the list stretch.
    return variable.As<Choice> ()->lines <= 0;
}

void fill (CmCompoDataField& field)
{
    const auto& choice = *field.variable->As<Choice> ();
    CmCompoDataConn& list = *field.Main ();
    // The function also serves to show changed entries, so whatever the list had must go first.
    list.LbResetContent ();
    for (int place = 0; const std::string& text : choice.display)
        if (const int item = list.LbAddString (text, place++); !choice.isSingle)
            list.ClbSetCheck (item, false);
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const auto& choice = *item.variable->As<Choice> ();
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    // The two classes have just a base in common, so one branch needs the cast to give the
    // conditional expression a type.
    CmCompoDataConn& list =
        choice.isSingle
            ? static_cast<CmCompoDataConn&> (CmCompoDataList::New (make.Form (), item.variable, choice.hasAutoAction))
            : CmCompoDataCheckList::New (make.Form (), item.variable);
    CmCompoDataField& field = make.AddField (item, {&list});
    make.Create (list, item, CmStyle::TabStop | choice.SortedStyle (), item.place);
    // The entries go in after Create has been called for the list and before Finish gets the
    // initial state, which refers to them by place.
    fill (field);
    return make.Finish (field, item, state, item.place);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    const CmCompoDataConn& list = *field.Main ();
    if (field.variable->As<Choice> ()->isSingle)
    {
        const int item = list.LbGetCurSel ();
        // The place in the definition is returned, not the line on the screen, so sorting does not
        // change the value.
        input.value = item >= 0 ? list.LbGetItemData (item) : -1;
        return;
    }
    std::string mask (static_cast<std::size_t> (list.LbGetCount ()), '0');
    for (int item = 0; item < list.LbGetCount (); ++item)
        if (const auto place = static_cast<std::size_t> (list.LbGetItemData (item));
            place < mask.size () && list.ClbGetCheck (item))
            mask[place] = '1';
    input.value = std::move (mask);
}

void choose (CmCompoDataConn& list, int choice)
{
    int item = list.LbGetCount () - 1;
    // Looks from the end for the item with this place. If there is none, the loop stops at -1,
    // which takes the selection away. clear relies on this.
    while (item >= 0 && list.LbGetItemData (item) != choice)
        --item;
    list.LbSetCurSel (item);
}

void mark (CmCompoDataConn& list, const std::string& mask)
{
    for (int item = 0; item < list.LbGetCount (); ++item)
    {
        const auto place = static_cast<std::size_t> (list.LbGetItemData (item));
        // Places beyond the end of the mask are unchecked, so an empty mask clears the whole list.
        list.ClbSetCheck (item, place < mask.size () && mask[place] == '1');
    }
    list.LbSetTopIndex (0);
}

void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    // stateOf gives a number for single selection and marks otherwise, and the type alone decides
    // here. A state of any other type would make std::get throw.
    if (const int* const choice = std::get_if<int> (&state))
        choose (*field.Main (), *choice);
    else
        mark (*field.Main (), std::get<std::string> (state));
}

void clear (CmCompoDataField& field)
{
    if (field.variable->As<Choice> ()->isSingle)
        choose (*field.Main (), -1);
    else
        mark (*field.Main (), {});
}
}

bool Func_DataList_SetText (CwSCall& call)
{
    // fill is handed over so that new entries get into the list in the same way as at the build,
    // with their places and unchecked boxes.
    return Choice::Change (call, {&CmCompoDataKinds::List}, fill);
}

// stateOf makes what write shows, and read makes what check and valueOf take. All of them must
// agree on the form: a place for single selection, a string of marks otherwise.
const CwSetVarKind CmCompoDataKinds::List {.define = define,
                                           .hint = hint,
                                           .check = check,
                                           .valueOf = valueOf,
                                           .stateOf = stateOf,
                                           .width = width,
                                           .height = height,
                                           .firstLine = CwSetVarFirstLine,
                                           .stretches = stretches,
                                           .build = build,
                                           .read = read,
                                           .write = write,
                                           .clear = clear,
                                           .isSearchable = true};
