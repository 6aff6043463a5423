#include "base/CwDynDll.h"

#include "base/CuFail.h"

std::shared_ptr<platform::Library> CwDynDll::Library ()
{
    const std::lock_guard lock (mutex_);
    if (!library_)
        library_ = platform::loadLibrary (name_, kind_ == Kind::Companion);
    return library_;
}

bool CwDynDll::Load ()
{
    return Library () != nullptr;
}

bool CwDynDll::LoadOrReport (int id)
{
    return Load () || CuFail (id ? id : 18101,
                              {"Fehler beim Zugriff auf die Bibliothek \"[*]\": [*]",
                               "Couldn't access the library \"[*]\": [*]"},
                              name_, CuSysError ("LoadLibrary"));
}

void CwDynDll::Unload ()
{
    const std::lock_guard lock (mutex_);
    library_.reset ();
}

platform::LibraryFunction CwDynDll::Find (std::string_view function, int id, Report report)
{
    const bool tellsLibrary = report == Report::Library || report == Report::Both;
    if (!(tellsLibrary ? LoadOrReport (id) : Load ()))
        return nullptr;
    const std::shared_ptr<platform::Library> library = Library ();
    const platform::LibraryFunction found = library ? library->find (function) : nullptr;
    if (found || report == Report::Nothing || report == Report::Library)
        return found;

    const CuText missing {"Die Funktion \"[*]\" der DLL \"[*]\" wurde nicht gefunden.",
                          "Could not find the function \"[*]\" in DLL \"[*]\"."};
    const CuText missingInSystem {"Die Funktion \"[*]\" der DLL \"[*]\" wurde nicht gefunden; die gewünschte "
                                  "Funktionalität steht auf dem aktuellen Betriebssystem nicht zur Verfügung.",
                                  "Could not find the function \"[*]\" in DLL \"[*]\"; the required functionality is "
                                  "not available on your operating system's version."};
    CuFail (id ? id : 18102, kind_ == Kind::Companion ? missing : missingInSystem, function, name_);
    return nullptr;
}
