// A tree with columns, whose nodes belong to the form's script: a handler answers what happens in it, and works on it
// with functions of its own.
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/fields/CmCompoDataLiteral.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "forms/functions/CmCompoDataCall.h"
#include "script/builtins/dialogs/ControlFlags.h"
#include "ui/state/CuTreeView.h"
#include "ui/trees/CmScriptQtzColTreeCtrl.h"

#include <algorithm>

using namespace CmCompoDataCall;

namespace
{
// What the definition says, mostly still as text. The columns and the menu are not taken apart
// until build, which can then refuse the field.
struct ColumnTree
{
    int lines = 0;
    // Already converted by CnvExplorerFlags, so these are the bits of the control and not those
    // written in the definition.
    std::uint64_t flags = 0;
    std::string columns, menu, store, icon, iconFolderOpen, iconFolderClosed;
    std::vector<int> autoColumns; // from 0
};

// ---- Its definition

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    // The initializers run in the order in which they stand, so problems with the keys are
    // reported in that order too. Missing "Flags" are converted as 0.
    return ColumnTree {.lines = keys.Integer ("Lines"),
                       .flags = CnvExplorerFlags (keys.Flags ("Flags").value_or (0)),
                       .columns = keys.RequireList ("Columns", 10830),
                       .menu = keys.Shown ("Menu"),
                       .store = keys.Text ("Store"),
                       .icon = keys.Text ("Icon"),
                       .iconFolderOpen = keys.Text ("IconFolderOpen"),
                       .iconFolderClosed = keys.Text ("IconFolderClosed"),
                       .autoColumns = CwSetVarColumns (keys.Text ("AutoCol"))};
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    const auto& data = *variable.As<ColumnTree> ();
    // As the control numbers its options.
    constexpr std::uint64_t canDrag = 0x400000, canCopy = 0x800000, canDragOut = 0x1000000;
    // Collects one sentence for each thing the user can do with this tree. The sentences end with
    // a blank because another may follow.
    std::string text;
    if (!data.menu.empty ())
        text += CuPickText (
            {"Klicken Sie das Eingabefeld mit rechts an, um das Kontextmenü zu öffnen, das alle notwendigen "
             "Befehle bereitstellt. ",
             "Right click the control to open a context menu that contains all commands. "});
    // Copying and dragging out are mentioned inside this branch, as both begin with a drag. Flags
    // of 0x800000 alone add nothing here, while 0xC00000 explains moving and copying.
    if (data.flags & canDrag)
    {
        text += CuPickText (
            {"Um die Reihenfolge der Elemente zu ändern, oder ein Element in ein anderes Verzeichnis zu "
             "verschieben, greifen Sie das Element mit der Maus, und ziehen es an die gewünschte Position. ",
             "To change the order of the elements or to move an element into another directory, grab the "
             "element with the mouse and drag it to the desired position. "});
        if (data.flags & canCopy)
            text += CuPickText (
                {"Halten Sie beim Ziehen die Strg-Taste gedrückt, um eine Kopie des Elementes zu erzeugen. ",
                 "Press the Ctrl button while dragging to create a copy of the element. "});
        if (data.flags & canDragOut)
            text += CuPickText ({"Ziehen Sie ein Element vollständig aus dem Eingabefeld heraus, um es zu löschen. ",
                                 "Drag an element out of the control to delete it. "});
    }
    // Without a menu and without dragging there is nothing to tell, and no empty hint is added.
    if (!text.empty ())
        hint.Add (text);
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return heights.Tree (variable.As<ColumnTree> ()->lines);
}

// ---- Its control

class CmCompoDataColTree : public CmCompoDataCtl<CmScriptQtzColTreeCtrl, CmCompoDataColTree,
                                                 CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using Definition = CmScriptColTreeCtrl::Definition;
    using Icons = CmScriptQtzTree::Icons;

    CmCompoDataColTree (CmCompoData& form, Definition definition, Icons icons, const CwSetVarVar* help)
        : CmCompoDataCtl (form, help), definition_ (std::move (definition)), icons_ (std::move (icons))
    {
    }

    // The text of a TREE value.
    std::string GetContent () const;
    void SetContent (std::string_view text);

    // Overrides, so that the form can start these events through the base class without knowing
    // that the control is a tree.
    void FireInit () override;
    void FireSelChanged () override;
    void FireSort () override;
    std::string Validate () override;

    void Find (const CmCompoDataSearch& search) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    // Nested, so that it may use the definition, the icons and the owner of the control, which
    // other classes cannot reach.
    class Window;

    // Kept because the window is made later than the control: MakeWindow needs both when it is
    // called.
    const Definition definition_;
    const Icons icons_;
};

class CmCompoDataColTree::Window : public CmScriptQtzColTreeCtrl
{
public:
    // The base class is built from members of the control, so the control has to be complete by
    // then. control_ is set after the base class is done.
    Window (QWidget* parent, CmCompoDataColTree& control)
        : CmScriptQtzColTreeCtrl (parent, control.definition_, control.icons_), control_ (control)
    {
    }

    using CmScriptQtzColTreeCtrl::Event;

    // Goes to Run directly and not through OnTreeEvent. An event that the form starts therefore
    // does not discard a selection that is still pending. Where no handler has answered, the
    // result is an empty text.
    std::string Fire (Event event) { return Run ({.event = event, .node = GetActNode ()}).value_or (""); }

protected:
    void OnContentChanged () override { control_.FireChanged (); }

    // What other handlers have added does not push away what the user chooses.
    std::optional<std::string> OnTreeEvent (const TreeEvent& event) override
    {
        // An event from outside the form's own work drops the node that an earlier handler asked
        // for. What the handler of this event asks for comes afterwards and is selected by Run.
        // While the form is busy the older request stays.
        if (!control_.owner_.IsBusy ())
            GetNodes ().SetPendingSelect (nullptr);
        return Run (event);
    }

private:
    std::optional<std::string> Run (const TreeEvent& event);

    CmCompoDataColTree& control_;
};

// The answer of the handler; nothing where none has run. It may ask for another current node; that is done when it has
// returned.
std::optional<std::string> CmCompoDataColTree::Window::Run (const TreeEvent& event)
{
    CmCompoData& form = control_.owner_;
    CmCompoDataField* const field = control_.Field ();
    // Without a field, or where the form does not allow the handler now, nothing has run. The
    // caller gets no answer, which differs from an empty one.
    if (!field || !form.CanRunHandler (CmCompoDataEvent::ColumnTreeEvent, field))
        return {};
    // The handler gets one structure. Its values are given by position, so their order has to be
    // that of the members of DataColumnTreeEvent in the script.
    const CwSValue argument = CmCompoDataExt::MakeStruct (
        "DataColumnTreeEvent",
        {CwSValue::Integer (static_cast<int> (event.event)), CwSValue::Integer (event.node),
         CwSValue::Integer (event.id), CwSValue::Integer (event.startNode), CwSValue::Bool (event.isCopy)});
    // Starts as an empty text, so a handler that succeeds without setting an answer gives an empty
    // text and not none.
    CwSValue answer = CwSValue::String ("");
    const bool ok = form.CallHandler (CmCompoDataEvent::ColumnTreeEvent, field, {&argument, 1}, &answer);
    // Held while the requested node is selected. An event that the selection causes then finds the
    // form busy, and OnTreeEvent leaves the pending request alone. The selection is made even if
    // the handler has failed.
    const CmCompoData::Busy busy (form);
    GetNodes ().SelectPending ();
    // A failed call, or an answer that is no text, counts as no answer.
    return ok && answer.Is (CwSType::String) ? std::optional<std::string> (answer.GetString ()) : std::nullopt;
}

QWidget* CmCompoDataColTree::MakeWindow (QWidget* parent, unsigned)
{
    // The style is not used; the window takes its options from the definition of the control.
    return new Window (parent, *this);
}

std::string CmCompoDataColTree::GetContent () const
{
    return On<Window> (std::string (),
                       [] (Window& tree)
                       {
                           // The nodes are handed over as a script value, because textOf writes
                           // values and knows nothing of the control. SetContent is the way back.
                           CwSValue value;
                           value.SetObject (static_cast<CwSTree*> (&tree.GetNodes ()));
                           return CmCompoDataLiteral::textOf (std::move (value));
                       });
}

void CmCompoDataColTree::SetContent (std::string_view text)
{
    // The converted value is a temporary that lasts until the end of this statement, so the
    // pointer to its tree is meant for this one call.
    On<Window> ([text] (Window& tree)
                { tree.SetContent (&CmCompoDataLiteral::valueOf (text, CwSTypeDesc::InitTree ()).Get<CwSTree> ()); });
}

void CmCompoDataColTree::FireInit ()
{
    On<Window> ([] (Window& tree) { tree.Fire (Window::Event::Init); });
}

void CmCompoDataColTree::FireSelChanged ()
{
    On<Window> ([] (Window& tree) { tree.Fire (Window::Event::SelectionChanged); });
}

void CmCompoDataColTree::FireSort ()
{
    On<Window> (
        [] (Window& tree)
        {
            // A sort column of 0 sends no event, so the handler need not expect that case from
            // here.
            if (tree.GetSortColumn () != 0)
                tree.Fire (Window::Event::SortColumn);
        });
}

std::string CmCompoDataColTree::Validate ()
{
    // An empty text means that the tree is accepted. That is also the result where no handler has
    // answered, since Fire turns a missing answer into an empty text.
    return On<Window> (std::string (), [] (Window& tree) { return tree.Fire (Window::Event::Validate); });
}

bool fits (const UiTreeItem& item, const CmCompoDataSearch& search)
{
    // One text per column, counted from 0. For "Anna<tab>Berlin" column 1 is compared with
    // "Berlin"; column 2 or -1 does not exist and does not match.
    const std::vector<std::string> texts = CuSplit (item.texts (), '\t');
    const auto holds = [&texts] (int column, std::string_view text)
    {
        const auto place = static_cast<std::size_t> (column);
        return column >= 0 && place < texts.size () && CuStrIStr (texts[place], text) != std::string::npos;
    };
    // A plain search, without columns or criteria, looks through the joined texts at once.
    // Otherwise CuIsFound decides and asks holds about single columns.
    return search.criteria.empty () && search.columns.empty ()
               ? CuStrIStr (item.texts (), search.text) != std::string::npos
               : CuIsFound (search.text, search.columns, search.criteria, holds);
}

void CmCompoDataColTree::Find (const CmCompoDataSearch& search)
{
    On<CmScriptQtzColTreeCtrl> (
        [&search] (CmScriptQtzColTreeCtrl& control)
        {
            // The search starts from the node with the number search.start. The lambda refers to
            // search, which lasts as long as the call does.
            CuStuff::TreeFind (control.GetTree (), control.GetNodes ().FindNode (search.start), search.flags,
                               [&search] (const UiTreeItem& item) { return fits (item, search); });
        });
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const auto& data = *item.variable->As<ColumnTree> ();
    CmCompoDataColTree::Definition definition {
        .key = data.store, .options = data.flags, .titles = {}, .menu = {}, .stretchColumns = data.autoColumns};
    // Both lists are read before anything is added to the form, so a definition with unreadable
    // texts leaves no half-made field behind.
    if (!CmCompoDataLiteral::readTexts ("Columns", data.columns, definition.titles) ||
        !CmCompoDataLiteral::readTexts ("Menu", data.menu, definition.menu))
        return false;
    // The state is fetched before the field is added, and goes to Finish when the window and its
    // header are there.
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    CmCompoDataColTree& tree = CmCompoDataColTree::New (
        make.Form (), definition, CmCompoDataColTree::Icons {data.icon, data.iconFolderOpen, data.iconFolderClosed},
        item.variable);
    CmCompoDataField& field = make.AddField (item, {&tree});
    make.Create (tree, item, CmStyle::TabStop, item.place);
    make.NumberParts (tree);
    if (CmScriptQtzColTreeCtrl* const window = tree.GetControl ())
    {
        // Here the field is already part of the form; an unusable window makes the whole build
        // fail nevertheless.
        if (!window->IsUsable ())
            return false;
        constexpr int actionButton = 114; // with its gap, and the frame
        // At least 1, because the width is divided by it.
        const std::size_t columns = std::max<std::size_t> (definition.titles.size (), 1);
        // The columns share equally what the button leaves. With a place 414 wide and three titles
        // each gets (414 - 114) / 3 = 100; a remainder is dropped.
        const std::vector<int> widths (columns, (item.place.width () - actionButton) / static_cast<int> (columns));
        window->SetHeader (widths, false, false); // until the user has others
    }
    return make.Finish (field, item, state, item.place);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    // The cast relies on build, which makes a CmCompoDataColTree the first control of each field
    // of this kind. write and onTree rely on it as well.
    input.value = static_cast<CmCompoDataColTree*> (field.Main ())->GetContent ();
}

void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    // The state has to hold a text, the same form that read delivers; std::get throws for another
    // alternative.
    static_cast<CmCompoDataColTree*> (field.Main ())->SetContent (std::get<std::string> (state));
}

// ---- Its functions. Three work on the tree whose event is being handled, the others on a field.

using Tree = CmScriptQtzColTreeCtrl;

// The common way from a script call to the control. Without a name the current variable is meant,
// and allowed restricts the events during which the function may be called. What work returns is
// the result of the script function, so false means failure.
template <class Work>
bool onTree (CwSCall& call, std::optional<std::string_view> name, const Work& work, unsigned allowed = anywhere)
{
    return onNamedField (call, name, allowed, {&CmCompoDataKinds::ColumnTree},
                         [&work] (const CmCompoData&, const CmCompoDataField& field)
                         { return work (*static_cast<CmCompoDataColTree*> (field.Main ())->GetControl ()); });
}

template <class Work>
bool onEvent (CwSCall& call, const Work& work)
{
    // The functions of this group cannot fail once the tree is found, so their work returns
    // nothing and success is added here. They take no name and are bound to the tree event.
    const auto onCurrent = [&work] (Tree& tree)
    {
        work (tree);
        return true;
    };
    return onTree (call, {}, onCurrent, bitOf (CmCompoDataEvent::ColumnTreeEvent));
}

// An empty name means the current variable here.
std::optional<std::string_view> nameOrCurrent (const CwSCall& call)
{
    // For functions whose first argument is the name. Those that use GivenText instead leave it to
    // that call what counts as given.
    const std::string_view name = call.Text (0);
    return name.empty () ? std::nullopt : std::optional (name);
}
}

bool Func_DataColumnTree_GetNodeState (CwSCall& call)
{
    return onEvent (call, [&call] (const Tree& tree)
                    { call.result.SetInteger (static_cast<int> (tree.GetNodeState (call.Integer (0)))); });
}

bool Func_DataColumnTree_SelectNode (CwSCall& call)
{
    return onEvent (call, [&call] (Tree& tree) { tree.SelectNode (call.Integer (0)); });
}

bool Func_DataColumnTree_SetNodeState (CwSCall& call)
{
    return onEvent (call,
                    [&call] (Tree& tree)
                    {
                        // Just the number of Expanded opens the node; each other number closes it.
                        const bool opens = call.Integer (1) == static_cast<int> (Tree::NodeState::Expanded);
                        tree.SetNodeState (call.Integer (0),
                                           opens ? Tree::NodeState::Expanded : Tree::NodeState::Collapsed,
                                           call.Bool (2));
                    });
}

bool Func_DataColumnTree_GetTree (CwSCall& call)
{
    return onTree (call, call.GivenText (0),
                   [&call] (const Tree& tree)
                   {
                       // The script gets the tree's own nodes here, not the text that GetContent
                       // makes of them.
                       call.result.SetObject (static_cast<CwSTree*> (&tree.GetNodes ()));
                       return true;
                   });
}

bool Func_DataColumnTree_GetActNode (CwSCall& call)
{
    return onTree (call, call.GivenText (0),
                   [&call] (const Tree& tree)
                   {
                       call.result.SetInteger (tree.GetActNode ());
                       return true;
                   });
}

bool Func_DataColumnTree_GetSortColumn (CwSCall& call)
{
    return onTree (call, nameOrCurrent (call),
                   [&call] (const Tree& tree)
                   {
                       call.result.SetInteger (tree.GetSortColumn ());
                       return true;
                   });
}

bool Func_DataColumnTree_LoadState (CwSCall& call)
{
    return onTree (call, call.GivenText (0),
                   [] (Tree& tree)
                   {
                       // A state that cannot be loaded is no error for the script: the selection
                       // is left alone, and the function succeeds all the same.
                       if (tree.LoadStateQuiet ())
                           tree.SelectNode (0); // nor does a node that was added before push away the stored one
                       return true;
                   });
}

bool Func_DataColumnTree_SetHeader (CwSCall& call)
{
    // The name is the second argument here, as the list of column widths comes first.
    return onTree (call, call.GivenText (1),
                   [&call] (Tree& tree)
                   {
                       tree.SetHeader (numbersAt (call, 0), call.Bool (2), call.Bool (3));
                       return true;
                   });
}

bool Func_DataColumnTree_Sort (CwSCall& call)
{
    return onTree (call, {},
                   [&call] (Tree& tree)
                   {
                       // Has no argument for a name, so it works on the current variable. Its
                       // arguments therefore stand one place further to the front than the same
                       // ones in SortEx.
                       return tree.SortNodes (call.engine, call.Text (0), call.Integer (1),
                                              {.isRecursive = call.Bool (2), .types = {}});
                   });
}

bool Func_DataColumnTree_SortEx (CwSCall& call)
{
    // Bits of the fifth argument, which can be combined: 3 sorts recursively and descending, 2
    // descending on one level.
    constexpr unsigned recursive = 1, descending = 2;
    return onTree (call, nameOrCurrent (call),
                   [&call] (Tree& tree)
                   {
                       const auto flags = static_cast<unsigned> (call.Integer (4));
                       // Without a fourth argument column 1 is sorted.
                       Tree::SortRequest request {.isExtended = true,
                                                  .isRecursive = (flags & recursive) != 0,
                                                  .isDescending = (flags & descending) != 0,
                                                  .column = static_cast<int> (call.Integer (3, 1)),
                                                  .types = {}};
                       // The codes are checked while the list is built, before SortNodes is
                       // called. One type that cannot be sorted ends the function with the order
                       // of the nodes unchanged.
                       for (const int code : numbersAt (call, 5))
                       {
                           // A number from the script may match no enumerator at all. The search
                           // in the list below refuses it in the same way as a type that is known
                           // but not sortable.
                           const auto type = static_cast<CwSType> (code);
                           using enum CwSType;
                           constexpr CwSType sortable[] = {String, Integer, Float,     Date,     Time,      Version,
                                                           Bool,   Binary,  IpAddress, DateTime, IpAddress6};
                           if (std::ranges::find (sortable, type) == std::end (sortable))
                               return CuFail (
                                   handlerError,
                                   {"Der Typ \"[*]\" kann nicht für die Sortierung einer Spalte verwendet werden.",
                                    "The type \"[*]\" cannot be used to sort a column."},
                                   GetContainerKeyword (type));
                           request.types.push_back (type);
                       }
                       return tree.SortNodes (call.engine, call.Text (1), call.Integer (2), request);
                   });
}

bool Func_DataColumnTree_LockWnd (CwSCall& call)
{
    return onTree (call, {},
                   [&call] (Tree& tree)
                   {
                       tree.LockRedraw (call.Bool (0));
                       return true;
                   });
}

bool Func_DataColumnTree_SetTimer (CwSCall& call)
{
    return onTree (call, {},
                   [&call] (Tree& tree)
                   {
                       tree.SetScriptTimer (static_cast<int> (call.Integer (0)));
                       return true;
                   });
}

// onTree names this object by its address to say which kind of field its functions accept, so it
// has to remain the one definition for column trees.
const CwSetVarKind CmCompoDataKinds::ColumnTree {.define = define,
                                                 .hint = hint,
                                                 .canBeRequired = false,
                                                 .height = height,
                                                 .firstLine = CwSetVarFirstLine,
                                                 .stretches = CwSetVarStretches,
                                                 .build = build,
                                                 .read = read,
                                                 .write = write,
                                                 .isSearchable = true};
