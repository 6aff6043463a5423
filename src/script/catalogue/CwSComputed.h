// The constants that tell about this machine and its user.
#pragma once

#include "platform/files/folders.h"
#include "script/value/CwSValue.h"

#include <algorithm>
#include <cstddef>

class CwScript;

// Without such a directory the text is empty, which is no failure.
bool CwSReadFolder (platform::Folder folder, CwSValue& result);
bool CwSReadEnvironment (const char* name, CwSValue& result);

template <platform::Folder folder>
bool CwSConstFolder (CwScript*, CwSValue& result)
{
    return CwSReadFolder (folder, result);
}

// A text as an argument of a template.
template <std::size_t size>
struct CwSName
{
    consteval CwSName (const char (&source)[size]) { std::copy_n (source, size, text); }
    char text[size];
};

template <CwSName name>
bool CwSConstEnvironment (CwScript*, CwSValue& result)
{
    return CwSReadEnvironment (name.text, result);
}

bool CwSConstComputerName (CwScript*, CwSValue& result);
bool CwSConstUserName (CwScript*, CwSValue& result);
