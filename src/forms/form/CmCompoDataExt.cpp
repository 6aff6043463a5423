/*
 * Supplies the script of a form with its structure types and constants, and guards the script
 * functions that depend on the running handler. The types and the constants sit in tables that
 * live as long as the program, so the spans handed out stay valid after the call. C++ code that
 * calls a handler picks a type by name through StructType and fills it through MakeStruct.
 * CheckHandler compares the events that live Running objects have marked in running_ with those
 * that a function allows. Running puts back the set it found, so such objects must end in the
 * reverse order of their start.
 */
#include "forms/form/CmCompoDataExt.h"

#include "base/CuFail.h"
#include "base/CuFindCursor.h"
#include "forms/form/CmCompoDataField.h"
#include "script/value/CwSStruct.h"

#include <algorithm>
#include <ranges>

namespace
{
const std::vector<CwSTypeDesc>& structTypes ()
{
    constexpr auto integer = CwSType::Integer, text = CwSType::String, boolean = CwSType::Bool;
    // Built at the first call and kept from then on. StructType and Structs both read this one
    // table, so a type found by name is also one that the script gets to see.
    static const std::vector<CwSTypeDesc> structs = [=]
    {
        const auto make = [] (const char* name, std::initializer_list<CwSMember> members)
        { return CwSTypeDesc::InitStruct (name, std::span (members.begin (), members.size ())); };
        return std::vector {
            make ("DataChange", {{"iFlags", integer}}),
            make ("DataValidate", {{"iFlags", integer}}),
            make ("DataCustomAction", {{"sAction", text}}),
            make ("DataFindText", {{"sFind", text}, {"iMode", integer}}),
            make ("DataColumnTreeEvent", {{"iEvent", integer},
                                          {"iActNode", integer},
                                          {"iId", integer},
                                          {"iStartNode", integer},
                                          {"bCopy", boolean}}),
            make ("DataColumnTreeSortEx", {{"trColumnTree", CwSTypeDesc::InitTree ()},
                                           {"iNode1", integer},
                                           {"iNode2", integer},
                                           {"iColumn", integer}}),
            make ("DataFormatTextLink", {{"sId", text}}),
            make ("DataTextSel", {{"iStart", integer}, {"iEnd", integer}}),
            make ("DataFindCol", {{"sFind", text}, {"iCol", integer}}),
        };
    }();
    return structs;
}
}

std::span<const CwSTypeDesc> CmCompoDataExt::Structs () const
{
    return structTypes ();
}

CwSTypeDesc CmCompoDataExt::StructType (std::string_view name)
{
    // The name must be one of the table above, spelled exactly as there: the search result is used
    // directly, without a case for an unknown name.
    return *std::ranges::find (structTypes (), name, [] (CwSTypeDesc type) { return type.Detail ().name; });
}

CwSValue CmCompoDataExt::MakeStruct (CwSTypeDesc type, std::initializer_list<CwSValue> members)
{
    CwSValue value;
    // Values go in by position, without names or conversion: 3 and 7 for DataTextSel become iStart
    // = 3 and iEnd = 7. There may be no more of them than the type has members, and their order
    // must follow the table in structTypes.
    std::ranges::copy (members, value.Create<CwSStruct> (type).Values ().begin ());
    return value;
}

std::span<const CwSConstDef> CmCompoDataExt::Constants () const
{
    constexpr auto number = [] (const char* name, std::int64_t value) {
        return CwSConstDef {name, value, nullptr, 0};
    };
    constexpr auto text = [] (const char* name, const char* value) { return CwSConstDef {name, value, nullptr, 0}; };
    // Numbers are unique within a group at most: DataCTEMenu, DataCTEPosCenter and DataCTEKeyAlt
    // are all 2. Where an enumerator exists it is used here, so that script and C++ code cannot
    // drift apart.
    static constexpr CwSConstDef constants[] = {
        number ("DataClear", CmCompoDataChange::Clear),
        number ("DataDef", CmCompoDataChange::Default),
        number ("DataInit", CmCompoDataChange::Init),
        number ("DataNull", CmCompoDataChange::Null),
        number ("DataValue", CmCompoDataChange::Value),
        number ("DataCTECheckDragTarget", 5),
        number ("DataCTEDblclk", 3),
        number ("DataCTENodeMarked", 13),
        number ("DataCTEFinishDrag", 6),
        number ("DataCTEInit", 8),
        number ("DataCTEValidate", 10),
        number ("DataCTEMenu", 2),
        number ("DataCTEKeyDown", 9),
        number ("DataCTETimer", 11),
        number ("DataCTEPosCenter", 2),
        number ("DataCTEPosLower", 3),
        number ("DataCTEPosUpper", 1),
        number ("DataCTEKeyControl", 1),
        number ("DataCTEKeyShift", 4),
        number ("DataCTEKeyAlt", 2),
        number ("DataCTEPreshowMenu", 1),
        number ("DataCTESelChanged", 7),
        number ("DataCTESortColumn", 12),
        number ("DataCTEStartDrag", 4),
        number ("DataCTSCollapsed", 2),
        number ("DataCTSExpanded", 1),
        number ("DataCTSNone", 0),
        number ("DataCTSortRecursive", 1),
        number ("DataCTSortDescending", 2),
        number ("DataFTUp", CmCompoDataFind::Up),
        number ("DataFTDown", CmCompoDataFind::Down),
        number ("DataFTChangeText", CmCompoDataFind::Typed),
        text ("DataDialogActionOk", "(Ok)"),
        text ("DataDialogActionOk1", "(Ok1)"),
        text ("DataDialogActionOk2", "(Ok2)"),
        text ("DataDialogActionOk3", "(Ok3)"),
        text ("DataDialogActionOk4", "(Ok4)"),
        text ("DataDialogActionOk5", "(Ok5)"),
        text ("DataDialogActionCancel", "(Cancel)"),
        text ("DataDialogActionCancel1", "(Cancel1)"),
        text ("DataDialogActionCancel2", "(Cancel2)"),
        text ("DataDialogActionCancel3", "(Cancel3)"),
        text ("DataDialogActionCancel4", "(Cancel4)"),
        text ("DataDialogActionCancel5", "(Cancel5)"),
        text ("DataDialogActionCancelForce", "(CancelForce)"),
        text ("DataDialogActionNext", "(Next)"),
        text ("DataDialogActionPrev", "(Prev)"),
        text ("DataDialogActionFinish", "(Finish)"),
        text ("DataDialogActionReset", "(Reset)"),
        number ("DataFindBackward", CuFindCursor::Backward),
        number ("DataFindWrap", CuFindCursor::Wrap),
        number ("DataFindCurrentLine", CuFindCursor::CurrentLine),
    };
    return constants;
}

bool CmCompoDataExt::CheckHandler (CmCompoDataEvents allowed) const
{
    // One common event is enough. Handlers can nest, and running_ then holds the outer event as
    // well as the inner one, so a function allowed in either of them passes. Validate2 never shows
    // up here, since Running records it as Validate.
    if ((running_ & allowed).any ())
        return true;
    // The newest line stands on top.
    for (const CmCompoDataEventRow& row : CmCompoDataEventRows () | std::views::reverse)
        if (allowed.test (static_cast<std::size_t> (row.event)))
            CuFail (0, "   [*]", row.name);
    // Comes after the rows so that it ends up above them. With A and B allowed, in this order in
    // the table, the calls are B, A, heading, and the message reads heading, A, B.
    return CuFail (12264, {"Diese Funktion darf nur innerhalb der folgenden Einsprungspunkte aufgerufen werden:",
                           "This function may only be called from within the following entry points:"});
}
