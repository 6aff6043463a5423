// PRIVATE declarations belong to their file: they get names that no other file can write, and so do their uses.
#pragma once

#include "base/CuMemPool.h"
#include "script/parser/CwSSyntaxTree.h"

// Behind the name as written stands "#" and a number, which StripStructNameSuffix takes away for people. A name that a
// function declares itself keeps its meaning there.
void RenamePrivateNames (CwSFileLists& file, CuMemPool& pool);
