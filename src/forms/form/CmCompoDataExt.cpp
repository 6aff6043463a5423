#include "forms/form/CmCompoDataExt.h"

#include "base/CuFail.h"
#include "base/CuFindCursor.h"
#include "forms/form/CmCompoData.h"
#include "forms/functions/CmCompoDataFunctions.h"

#include <algorithm>
#include <ranges>

using namespace CmCompoDataFunctions;

std::span<const CwSFuncDef> CmCompoDataExt::Functions () const
{
    static constexpr char magic[] = "MS'sName'OS'sParam1'OS'sParam2'OS'sParam3'OS'sParam4'OS'sParam5'OS'sParam6'"
                                    "OS'sParam7'OS'sParam8'";
    constexpr std::uint16_t open = CwSFuncDef::Unrestricted, hidden = CwSFuncDef::Unrestricted | CwSFuncDef::Hidden;
    // clang-format off
    static const CwSFuncDef functions[] = {
        {"DataInternalMagic", "S", "Vo", magic, DataInternalMagic, hidden},
        {"DataExtendedCommand", "S", "Vo", magic, DataInternalMagic, hidden},
        {"DataColumnTree_GetNodeState", "I", "Vo", "MI'iHandle'", DataColumnTree_GetNodeState, open},
        {"DataColumnTree_GetTree", "Tr", "Vo", "OS'sVar'", DataColumnTree_GetTree, open},
        {"DataColumnTree_SelectNode", "Vo", "Vo", "MI'iHandle'", DataColumnTree_SelectNode, open},
        {"DataColumnTree_GetActNode", "I", "Vo", "OS'sVar'", DataColumnTree_GetActNode, open},
        {"DataColumnTree_LoadState", "Vo", "Vo", "OS'sVar'", DataColumnTree_LoadState, open},
        {"DataColumnTree_SetHeader", "Vo", "Vo", "MLiI'liWidth'OS'sVar'OB'bForce'OB'bEnlarge'", DataColumnTree_SetHeader, open},
        {"DataColumnTree_Sort", "Vo", "Vo", "OS'sCallback'OI'iParent'OB'bRecursive'", DataColumnTree_Sort, open},
        {"DataColumnTree_SortEx", "Vo", "Vo", "OS'sVar'OS'sCallback'OI'iParent'OI'iColumn'OI'iFlags'OLiI'liSortTypes'", DataColumnTree_SortEx, open},
        {"DataColumnTree_GetSortColumn", "I", "Vo", "OS'sVar'", DataColumnTree_GetSortColumn, open},
        {"DataColumnTree_LockWnd", "Vo", "Vo", "MB'bLock'", DataColumnTree_LockWnd, open},
        {"DataColumnTree_SetNodeState", "Vo", "Vo", "MI'iHandle'MI'iState'OB'bRecursive'", DataColumnTree_SetNodeState, open},
        {"DataColumnTree_SetTimer", "Vo", "Vo", "OI'iMilli'", DataColumnTree_SetTimer, open},
        {"DataCombo_SetText", "Vo", "Vo", "OS'sVar'OMaSS'mssText'", DataCombo_SetText, open},
        {"DataDialogAction", "Vo", "Vo", "MS'sAction'", DataDialogAction, open},
        {"DataSetFocus", "Vo", "Vo", "OS'sVar'", DataSetFocus, open},
        {"DataLoadStr", "S", "Vo", "MS'sId'", DataLoadStr, open},
        {"DataFindInCtrl", "Vo", "Vo", "MS'sVar'OS'sFind'OI'iFlags'OLiI'liSearchCol'OI'iStartLine'OLiUDataFindCol.0'luFindCol'", DataFindInCtrl, open},
        {"DataCurrentDataCfg", "S", "Vo", "", DataCurrentDataCfg, open},
        {"DataEnable", "Vo", "Vo", "OS'sVar'OB'bEnable'OB'bExcludeText'", DataEnable, open},
        {"DataFormatText_Reset", "Vo", "Vo", "OS'sVar'", DataFormatText_Reset, open},
        {"DataGetGlobal", "A", "Vo", "MS'sName'", DataGetGlobal, open},
        {"DataGetValue", "UccDataVar.0", "Vo", "OS'sVar'", DataGetValue, open},
        {"DataLabel_SetText", "Vo", "Vo", "OS'sVar'OS'sText'", DataLabel_SetText, open},
        {"DataList_SetText", "Vo", "Vo", "OS'sVar'OMaSS'mssText'", DataList_SetText, open},
        {"DataSetActionButton", "Vo", "Vo", "OS'sVar'OS'sIcon'OS'sTooltip'", DataSetActionButton, open},
        {"DataSetGlobal", "Vo", "Vo", "MS'sName'MA'aValue'", DataSetGlobal, open},
        {"DataSetMenuButton", "Vo", "Vo", "OS'sVar'OTa2S'tsText'OLiI'liMarked'", DataSetMenuButton, open},
        {"DataSetTimer", "Vo", "Vo", "OI'iMilli'OS'sVar'", DataSetTimer, open},
        {"DataGetCfgFile", "S", "Vo", "", DataGetCfgFile, open},
        {"DataGetTextWidth", "I", "Vo", "MS'sText'OS'sVar'", DataGetTextWidth, open},
        {"DataSetValue", "Vo", "Vo", "OS'sVar'OS'sVal'OB'bNull'OS'sExtended'OI'iCursorDelta'", DataSetValue, open},
        {"DataShow", "Vo", "Vo", "OS'sVar'OB'bShow'", DataShow, open},
        {"DataSlider_Change", "Vo", "Vo", "OS'sVar'OI'iMin'OI'iMax'OI'iLineSize'OI'iPageSize'", DataSlider_Change, open},
        {"DataText_GetSel", "UDataTextSel.0", "Vo", "OS'sVar'", DataText_GetSel, open},
        {"DataText_SetSel", "Vo", "Vo", "OS'sVar'OI'iStart'OI'iEnd'", DataText_SetSel, open},
        {"DataText_Insert", "Vo", "Vo", "OS'sVar'OS'sInsert'", DataText_Insert, open},
        {"DataExplorer_ExpandTreeNodes", "Vo", "Vo", "OS'sVar'OB'bExpand'OB'bAll'", DataExplorer_ExpandTreeNodes, open},
    };
    // clang-format on
    return functions;
}

namespace
{
const std::vector<CwSTypeDesc>& structTypes ()
{
    constexpr auto integer = CwSType::Integer, text = CwSType::String, boolean = CwSType::Bool;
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
    return *std::ranges::find (structTypes (), name, [] (CwSTypeDesc type) { return type.Detail ().name; });
}

std::span<const CwSConstDef> CmCompoDataExt::Constants () const
{
    constexpr auto number = [] (const char* name, std::int64_t value) {
        return CwSConstDef {name, value, nullptr, 0};
    };
    constexpr auto text = [] (const char* name, const char* value) { return CwSConstDef {name, value, nullptr, 0}; };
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
    if ((running_ & allowed).any ())
        return true;
    // The newest line stands on top.
    for (const CmCompoDataEventRow& row : CmCompoDataEventRows () | std::views::reverse)
        if (allowed.test (static_cast<std::size_t> (row.event)))
            CuFail (0, "   [*]", row.name);
    return CuFail (12264, {"Diese Funktion darf nur innerhalb der folgenden Einsprungspunkte aufgerufen werden:",
                           "This function may only be called from within the following entry points:"});
}
