// The windows that a script describes in a table: each row has the number of a control, a pattern for the class and one
// for the text. The first row is the window itself, the others must stand in it.
#pragma once

#include "programs/CwIdentWin.h"
#include "script/engine/CwScript.h"
#include "script/value/CwSTable.h"

// What watches the windows for a script.
struct CwSWindowWatch : CwSState
{
    CwIdentWin windows;
};

CwWindowRequest CwSWindowRequest (const CwSTable& table, std::string_view ownerClass, std::string_view ownerTitle);

// The window that fits, now or within the time in milliseconds; 0 where there is none. Nothing after a message.
std::optional<platform::WindowId> CwSFindWindow (CwScript& engine, const CwWindowRequest& request,
                                                 std::uint32_t patience);
