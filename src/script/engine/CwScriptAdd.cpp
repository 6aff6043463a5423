#include "script/engine/CwScriptAdd.h"

#include "script/engine/CwSExtCall.h"

CwScriptAdd::~CwScriptAdd () = default;

CwSWindows* CwScriptAdd::Windows ()
{
    FailUnsupported ();
    return nullptr;
}

std::optional<std::string> CwScriptAdd::GetConfigVar (std::string_view)
{
    FailUnsupported ();
    return std::nullopt;
}

bool CwScriptAdd::GetConfigList (CwSMap&, std::uint32_t)
{
    return FailUnsupported ();
}

// ---- Finishing. The types are those that scripts name: ccLogOff, ccPowerOff; all others restart the machine.

std::string CwSFinishParam::GetTitle () const
{
    return !title.empty () ? title
           : type == 0     ? CuFormat ({"Benutzer abmelden", "Logoff user"})
           : type == 8     ? CuFormat ({"Computer ausschalten", "Power off computer"})
                           : CuFormat ({"Neustart", "Reboot"});
}

std::string CwSFinishParam::GetText () const
{
    if (!text.empty ())
        return text;
    if (type == 0)
        return CuFormat ({"Der aktuelle Benutzer muss abgemeldet werden, um die ausstehenden Änderungen "
                          "durchzuführen.\n\nBitte schließen Sie alle laufenden Anwendungen.",
                          "The current user has to be logged off to process the pending changes.\n\nPlease close all "
                          "running applications."});
    if (type == 8)
        return CuFormat ({"Der Computer muss ausgeschaltet werden, um die ausstehenden Änderungen "
                          "durchzuführen.\n\nBitte schließen Sie alle laufenden Anwendungen.",
                          "The computer has to be switched off to process the pending changes.\n\nPlease close all "
                          "running applications."});
    return CuFormat ({"Der Computer muss neu gestartet werden, um alle notwendigen Änderungen durchzuführen.\n\nBitte "
                      "schließen Sie alle laufenden Anwendungen, um den Computer neu zu starten.",
                      "The machine must be rebooted to process all necessary changes.\n\nPlease close all running "
                      "applications to reboot the machine."});
}

bool CwScriptAdd::CallFunction (const CwSFuncDef& record, CwSCall& call)
{
    return record.flags & CwSFuncDef::InLibrary ? CallExtensionFunction (record, call) : CallBuiltin (record, call);
}

bool CwScriptAdd::FailSystemAccess (std::string_view function)
{
    return CuFail (14752,
                   {"Die Funktion \"[*]\" kann in diesem Zusammenhang nicht aufgerufen werden, da hier kein "
                    "Systemzugriff erlaubt ist.",
                    "The function \"[*]\" cannot be called in this context, since system access is denied here."},
                   function);
}

bool CwScriptAdd::FailUnsupported ()
{
    return CuFail (14703, {"Diese Funktion wird von diesem Programm nicht unterstützt.",
                           "This function is not supported by this program."});
}

bool CwScriptAdd::SetDataGlobal (std::string_view name, const CwSValue& value)
{
    CwSValue copy;
    if (!copy.CopyFrom (value))
        return false;
    copy.UnwrapAll ();
    copy.UnshareTypes ();
    if (const auto known = dataGlobals_.find (name); known != dataGlobals_.end ())
        known->second = std::move (copy);
    else
        dataGlobals_.emplace (name, std::move (copy));
    return true;
}

const CwSValue* CwScriptAdd::GetDataGlobal (std::string_view name) const
{
    const auto known = dataGlobals_.find (name);
    return known == dataGlobals_.end () ? nullptr : &known->second;
}
