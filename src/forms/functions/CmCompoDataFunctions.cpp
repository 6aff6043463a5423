// The functions by which handlers work with their form; those for one kind of field stand in its file. The table
// functions.tsv has them all with their arguments.
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "drawing/CuIconSpec.h"
#include "forms/form/CmCompoDataControls.h"
#include "forms/form/CmCompoDataMenuButton.h"
#include "forms/functions/CmCompoDataCall.h"
#include "forms/functions/declarations.inc"
#include "platform/ui/fonts.h"
#include "script/builtins/common.h"
#include "script/value/CwSList.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSStructMan.h"
#include "script/value/CwSTable.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <array>

namespace
{
using namespace CmCompoDataCall;

// ---- In which handlers a function may be called

using enum CmCompoDataEvent;
constexpr unsigned typing = usual | bitOf (FormatTextLink);
constexpr unsigned sharing = writing | bitOf (Validate);
constexpr unsigned reading = sharing | bitOf (Cancel);
constexpr unsigned acting = (changing | bitOf (Validate) | bitOf (FormatTextLink)) & ~bitOf (Init);

void returnStruct (CwSCall& call, CwSTypeDesc type, std::initializer_list<CwSValue> members)
{
    std::ranges::copy (members, call.result.Create<CwSStruct> (type).Values ().begin ());
}

CwSValue numberValue (int number)
{
    return CwSValue::Integer (number);
}
}

std::span<const CwSFuncDef> CmCompoDataExt::Functions () const
{
    static constexpr CwSFuncDef functions[] = {
#include "forms/functions/functions.inc"
    };
    return functions;
}

// ---- The form, and the script that shows it

bool Func_DataInternalMagic (CwSCall& call)
{
    return onForm (call, anywhere,
                   [&call] (CmCompoData& form)
                   {
                       const std::string_view name = call.Text (0);
                       const auto isNamed = [name] (const CmCompoDataMagic& magic)
                       { return magic.call && CuStrIEqual (magic.name, name); };
                       const auto magic = std::ranges::find_if (form.Magic (), isNamed);
                       call.result.SetString ("");
                       if (magic == form.Magic ().end ())
                           return CuFail (handlerError,
                                          {"Ungültige interne Erweiterungsfunktion \"[*]\".",
                                           "Invalid internal extension function \"[*]\"."},
                                          name);
                       std::array<std::optional<std::string>, 8> parameters;
                       for (std::size_t i = 0; i < parameters.size (); ++i)
                           parameters[i] = call.GivenText (i + 1);
                       std::string result;
                       const bool ok = magic->call (form.ParentWindow (), result, parameters);
                       call.result.SetString (result);
                       return ok;
                   });
}

bool Func_DataExtendedCommand (CwSCall& call)
{
    return Func_DataInternalMagic (call);
}

namespace
{
CwScriptAdd* globalsOf (const CmCompoData& form)
{
    if (CwScript* const engine = form.CallingEngine ())
        return &engine->Host ();
    CuFail (handlerError, {"Der Zugriff auf die globalen Data-Variablen ist nicht möglich.",
                           "Cannot access the global data variables."});
    return nullptr;
}
}

bool Func_DataGetGlobal (CwSCall& call)
{
    return onForm (call, sharing,
                   [&call] (const CmCompoData& form)
                   {
                       const CwScriptAdd* const host = globalsOf (form);
                       if (!host)
                           return false;
                       const CwSValue* const value = host->GetDataGlobal (call.Text (0));
                       if (!value)
                           return CuFail (handlerError,
                                          {"Der Handler greift auf die unbekannte globale Data-Variable \"[*]\" zu.",
                                           "The handler tries to access the unknown global data variable \"[*]\"."},
                                          call.Text (0));
                       CwSValue copy;
                       if (!copy.CopyFrom (*value))
                           return false;
                       call.result.SetAny (copy);
                       return true;
                   });
}

bool Func_DataSetGlobal (CwSCall& call)
{
    return onForm (call, sharing,
                   [&call] (const CmCompoData& form)
                   {
                       CwScriptAdd* const host = globalsOf (form);
                       return host && host->SetDataGlobal (call.Text (0), call[1]);
                   });
}

bool Func_DataLoadStr (CwSCall& call)
{
    return onForm (call, anywhere,
                   [&call] (const CmCompoData& form)
                   {
                       const std::optional<std::string> text = form.GetText (call.Text (0));
                       call.result.SetString (text.value_or (""));
                       return text ||
                              CuFail (handlerError,
                                      {"Unbekannte Meldungstext-Id \"[*]\".", "Unknown message text id \"[*]\"."},
                                      call.Text (0));
                   });
}

bool Func_DataDialogAction (CwSCall& call)
{
    return onForm (call, acting, [&call] (CmCompoData& form) { return form.DialogAction (call.Text (0)); });
}

bool Func_DataGetCfgFile (CwSCall& call)
{
    return onForm (call, anywhere,
                   [&call] (const CmCompoData& form)
                   {
                       call.result.SetString (form.GetCfgFile ());
                       return true;
                   });
}

bool Func_DataCurrentDataCfg (CwSCall& call)
{
    return onForm (call, anywhere,
                   [&call] (CmCompoData& form)
                   {
                       const std::optional<std::string> text = form.EncodeData ();
                       call.result.SetString (text.value_or (""));
                       return text.has_value ();
                   });
}

bool Func_DataSetTimer (CwSCall& call)
{
    return onForm (call, usual,
                   [&call] (CmCompoData& form)
                   { return form.SetTimer (call.Text (1), static_cast<int> (call.Integer (0))); });
}

// ---- Any field

bool Func_DataGetValue (CwSCall& call)
{
    return onForm (call, reading,
                   [&call] (CmCompoData& form)
                   {
                       // Handlers of the whole form have no field of their own.
                       const bool isNone = !call.Has (0) && form.CurrentVariable ().empty ();
                       const CmCompoDataField* const field =
                           isNone ? nullptr : form.FindVarChecked (call.GivenText (0));
                       const CwDataVar value = field ? form.GetValue (*field) : CwDataVar ();
                       returnStruct (call, CwSStructMan::Builtin ("ccDataVar"),
                                     {CwSValue::String (value.value), CwSValue::Bool (value.isNull),
                                      CwSValue::String (value.extended.value_or (""))});
                       return field || isNone;
                   });
}

bool Func_DataSetValue (CwSCall& call)
{
    return onField (
        call, writing, anyKind,
        [&call] (CmCompoData& form, CmCompoDataField& field)
        {
            const CwDataVar value {std::string (call.Text (1)), call.Bool (2), std::string (call.Text (3))};
            form.SetValue (field, value, static_cast<int> (call.Integer (4)));
            return true;
        });
}

bool Func_DataEnable (CwSCall& call)
{
    return onField (call, changing, anyKind,
                    [&call] (CmCompoData& form, CmCompoDataField& field)
                    {
                        form.EnableField (field, call.Bool (1, true), false, call.Bool (2));
                        return true;
                    });
}

bool Func_DataShow (CwSCall& call)
{
    return onField (call, changing, anyKind,
                    [&call] (CmCompoData& form, CmCompoDataField& field)
                    {
                        form.EnableField (field, call.Bool (1, true), true, false);
                        return true;
                    });
}

bool Func_DataSetFocus (CwSCall& call)
{
    return onField (call, anywhere, anyKind,
                    [] (CmCompoData& form, const CmCompoDataField& field)
                    {
                        form.FocusField ({}, field.variable->config);
                        return true;
                    });
}

bool Func_DataGetTextWidth (CwSCall& call)
{
    return onForm (call, anywhere,
                   [&call] (CmCompoData& form)
                   {
                       const CmCompoDataField* const field = form.FindVarChecked (call.GivenText (1));
                       const QFont font = form.FontFor (field ? field->variable : nullptr);
                       call.result.SetInteger (field ? platform::TextMeasure (font).width (call.Text (0)) : 0);
                       return field != nullptr;
                   });
}

bool Func_DataFindInCtrl (CwSCall& call)
{
    if (call.Text (1).empty () && (!call.Has (5) || call[5].Get<CwSList> ().Values ().empty ()))
        return true;
    return onField (call, anywhere, anyKind,
                    [&call] (const CmCompoData&, const CmCompoDataField& field)
                    {
                        CmCompoDataSearch search {.flags = static_cast<unsigned> (call.Integer (2)),
                                                  .text = std::string (call.Text (1)),
                                                  .columns = numbersAt (call, 3),
                                                  .criteria = {},
                                                  .start = call.Integer (4)};
                        for (int& column : search.columns)
                            --column;
                        if (call.Has (5))
                            for (const CwSValue& criterion : call[5].Get<CwSList> ().Values ())
                            {
                                const auto members =
                                    CwSReadStruct (criterion, CmCompoDataExt::StructType ("DataFindCol"));
                                if (!members)
                                    return false;
                                search.criteria.push_back ({std::string ((*members)[0].GetString ()),
                                                            static_cast<int> ((*members)[1].GetInteger ()) - 1});
                            }
                        if (!field.variable->kind->isSearchable)
                            return CuFail (handlerError, {"Die Funktion wird von diesem Datentyp nicht unterstützt.",
                                                          "The function is not supported by this data type."});
                        // For lists without columns, the criterion for the first one will do.
                        const auto first = std::ranges::find (search.criteria, 0, &CuFindCriterion::column);
                        if (search.text.empty () && first != search.criteria.end ())
                            search.text = first->text;
                        field.Main ()->Find (search);
                        return true;
                    });
}

// ---- Texts. Scripts count from 1.

namespace
{
template <class Work>
bool onText (CwSCall& call, unsigned allowed, const Work& work)
{
    return onField (call, allowed, anyKind,
                    [&work] (CmCompoData& form, CmCompoDataField& field)
                    { return field.variable->kind->isText ? work (form, field) : failKind (field); });
}
}

bool Func_DataText_GetSel (CwSCall& call)
{
    return onText (call, typing | bitOf (Validate),
                   [&call] (const CmCompoData&, const CmCompoDataField& field)
                   {
                       const CmCompoDataConn::Range selected = field.Main ()->EditGetSel ();
                       returnStruct (call, CmCompoDataExt::StructType ("DataTextSel"),
                                     {numberValue (selected.start + 1), numberValue (selected.end + 1)});
                       return true;
                   });
}

bool Func_DataText_SetSel (CwSCall& call)
{
    return onText (
        call, typing,
        [&call] (const CmCompoData&, const CmCompoDataField& field)
        {
            field.Main ()->EditSetSel ({numberAt (call, 1).value_or (0) - 1, numberAt (call, 2).value_or (-1) - 1});
            return true;
        });
}

// Puts a text and a blank in the place of the selection. An "@" in the text is where the selected text goes.
bool Func_DataText_Insert (CwSCall& call)
{
    return onText (
        call, typing,
        [&call] (const CmCompoData&, const CmCompoDataField& field)
        {
            std::string insert (call.Text (1));
            if (insert.empty ())
                return true;
            const std::size_t mark = insert.find ('@');
            std::erase (insert, '@');
            insert += ' ';

            CmCompoDataConn& edit = *field.Main ();
            const auto [start, end] = edit.EditGetSel ();
            std::string text = edit.GetWndText ();
            std::size_t caret = static_cast<std::size_t> (start) + insert.size ();
            if (mark != std::string::npos)
            {
                caret = static_cast<std::size_t> (end) + mark;
                insert.insert (mark, text, static_cast<std::size_t> (start), static_cast<std::size_t> (end - start));
            }
            text.replace (static_cast<std::size_t> (start), static_cast<std::size_t> (end - start), insert);
            edit.SetWndText (text);
            edit.EditSetSel ({static_cast<int> (caret), static_cast<int> (caret)});
            return true;
        });
}

// ---- The buttons beside a field

namespace
{
bool failNoButton (const CmCompoDataField& field, const CuText& pattern)
{
    return CuFail (handlerError, pattern, field.variable->config);
}
}

bool Func_DataSetActionButton (CwSCall& call)
{
    return onField (
        call, usual, anyKind,
        [&call] (const CmCompoData& form, const CmCompoDataField& field)
        {
            if (!call.Has (1) && !call.Has (2))
                return true;
            if (!field.iconButton && !field.menuButton)
                return failNoButton (field, {"Dem Eingabefeld \"[*]\" wurde kein Action-Button zugeordnet.",
                                             "The control \"[*]\" does not have an assigned action button."});
            if (call.Has (1))
            {
                const QIcon icon =
                    LoadIconFromSpec (call.Text (1), CuStuff::SplitDirFile (form.GetCfgFile ()).directory);
                if (field.iconButton)
                    field.iconButton->SetButtonIcon (icon);
                else
                    field.menuButton->SetMenuButtonIcon (icon);
            }
            if (call.Has (2) && field.iconButton)
                field.iconButton->SetToolTip (call.Text (2));
            else if (call.Has (2))
                field.menuButton->SetToolTip (call.Text (2));
            return true;
        });
}

bool Func_DataSetMenuButton (CwSCall& call)
{
    return onField (call, usual, anyKind,
                    [&call] (const CmCompoData&, const CmCompoDataField& field)
                    {
                        if (!call.Has (1) && !call.Has (2))
                            return true;
                        if (!field.menuButton)
                            return failNoButton (field,
                                                 {"Dem Eingabefeld \"[*]\" wurde kein Menu-Button zugeordnet.",
                                                  "The control \"[*]\" does not have an assigned menu button."});
                        if (call.Has (1))
                        {
                            std::vector<std::string> items;
                            for (const CwSValue& cell : call[1].Get<CwSTable> ().Cells ())
                                items.emplace_back (cell.GetString ());
                            field.menuButton->SetMenuText (CuJoinEscaped (items, '|', '\\'));
                        }
                        if (call.Has (2))
                        {
                            std::vector<int> marked;
                            for (const CwSValue& item : call[2].Get<CwSList> ().Values ())
                                marked.push_back (static_cast<int> (item.GetInteger ()) - 1);
                            field.menuButton->SetMarked (std::move (marked));
                        }
                        return true;
                    });
}
