// The functions by which handlers work with their form; CmCompoDataExt lists them with their arguments.
#pragma once

#include "script/catalogue/CwSFuncDef.h"

namespace CmCompoDataFunctions
{
// The names in this namespace share the single type CwSFunction, so a declaration here says
// nothing of the arguments a handler passes, and a change to that type reaches all of them.
CwSFunction DataInternalMagic, DataGetGlobal, DataSetGlobal, DataLoadStr, DataDialogAction;
CwSFunction DataGetValue, DataSetValue, DataEnable, DataShow, DataSetFocus, DataSetTimer, DataFindInCtrl;
CwSFunction DataExplorer_ExpandTreeNodes;
CwSFunction DataLabel_SetText, DataCombo_SetText, DataList_SetText, DataSlider_Change, DataFormatText_Reset;
CwSFunction DataText_GetSel, DataText_SetSel, DataText_Insert;
CwSFunction DataSetActionButton, DataSetMenuButton;
// The part before the underscore names the control a function belongs to, which keeps equal verbs
// such as SetText apart.
CwSFunction DataColumnTree_GetNodeState, DataColumnTree_GetTree, DataColumnTree_SelectNode, DataColumnTree_GetActNode,
    DataColumnTree_LoadState, DataColumnTree_SetHeader, DataColumnTree_Sort, DataColumnTree_SortEx,
    DataColumnTree_GetSortColumn, DataColumnTree_LockWnd, DataColumnTree_SetNodeState, DataColumnTree_SetTimer;
CwSFunction DataCurrentDataCfg, DataGetCfgFile, DataGetTextWidth;
}
