// All files of a program share their names: two functions, structures, repositories or internal scripts of one name
// are an error, wherever they stand.
#pragma once

#include "script/loading/CwSProgram.h"

// False after a message for each pair, of the first kind that has any.
bool CheckMultipleDefinitions (const CwSProgram& program);
