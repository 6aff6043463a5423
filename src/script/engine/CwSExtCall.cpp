/*
 * Carries out a call from a script to an extension library. CallExtensionFunction finds the entry,
 * turns the arguments into texts, fills a record with them and with what describe knows about the
 * script, and lets takeResult turn the text that comes back into the declared type. The record
 * owns what the library leaves in it and frees it at the end of the call. Two things outlast a
 * call: the entry, kept in the function's record, and the message pump of the thread, which
 * describe sets anew before the library runs.
 */
#include "script/engine/CwSExtCall.h"

#include "base/CuFail.h"
#include "base/CuModuleInfo.h"
#include "files/CuFileOut.h"
#include "platform/files/drives.h"
#include "script/engine/CwSWindows.h"
#include "script/engine/CwScript.h"
#include "script/extension/CwSExtType.h"
#include "script/extension/CwScriptExtDll.h"
#include "script/value/CwSStructMan.h"

#include <cstdlib>

namespace
{
constexpr int callId = 14714;

// The record of a call, with what the library has put into it.
class CallInfo : public QtzCallInfo
{
public:
    CallInfo () : QtzCallInfo {.size = sizeof (QtzCallInfo)} {}
    ~CallInfo ()
    {
        // Both blocks are released with free, so a library must get them from malloc of the same C
        // runtime, or leave them null.
        std::free (result);
        std::free (secondBlock);
    }
    CallInfo (const CallInfo&) = delete;
    CallInfo& operator= (const CallInfo&) = delete;

    std::string hostLogFile;
};

// What the library calls has no place for an object of ours. It may call from threads of its own, for which nothing
// waits, and what it lets work may call a library in turn.
thread_local std::function<void ()> messagePump;
void serveMessages ()
{
    // The pump is copied because it may let a script run that calls a library in turn. describe
    // then assigns messagePump, which would destroy the function while it is being executed. On a
    // thread that the library started itself, the variable is empty and nothing happens.
    if (const auto pump = messagePump)
        pump ();
}

// Tells the library about the script that calls it.
void describe (CwScript& engine, CallInfo& info)
{
    if (const auto file = engine.logFile.empty () ? std::nullopt : platform::hostPath ({engine.logFile}))
    {
        info.hostLogFile = *file;
        info.logFilter = engine.logFilter;
        info.logFile = info.hostLogFile.c_str ();
    }
    info.isSilent = engine.IsSilent ();
    // Cleared before the early return, so that a call without windows does not keep the pump of an
    // earlier script on this thread.
    messagePump = nullptr;
    CwSWindows* const windows = engine.Host ().WindowsSoFar ();
    if (!windows)
        return;
    info.window = windows->GetHostWnd ();
    if ((messagePump = windows->GetMessagePump ()))
        info.servesMessages = serveMessages;
    info.progressWindow = windows->GetProgressWnd (0);
    info.progressWindow2 = windows->GetProgressWnd (1);
    info.progressResult = reinterpret_cast<void*> (std::uintptr_t {windows->GetProgressResult ()});
}

QtzCallFunction* entryOf (const CwSExtFunction& function)
{
    // Looked up at the first call and then kept. A failed search is not kept, so the next call
    // searches again.
    QtzCallFunction* entry = function.entry;
    if (entry)
        return entry;
    entry = reinterpret_cast<QtzCallFunction*> (function.library->find (function.exportName));
    if (!entry)
        CuFail (
            callId,
            {"Die Funktion \"[*]\" kann nicht aufgerufen werden, da die QTZ-Erweiterungs-DLL keine Funktion mit dem "
             "Namen \"[*]\" exportiert.",
             "Function \"[*]\" cannot be called, as the QTZ extension DLL does not export a function with name "
             "\"[*]\"."},
            function.name, function.exportName);
    return function.entry = entry;
}

// What is left out is no text.
std::optional<std::vector<std::optional<std::string>>> textsOf (const CwSExtFunction& function, const CwSCall& call)
{
    const unsigned flags =
        ConvParseText | (function.flags & CwSFuncDef::PlainTexts ? ConvTypedAny : ConvUntypedMembers);
    std::vector<std::optional<std::string>> texts (call.count);
    for (std::size_t i = 0; i < call.count; ++i)
    {
        // Stays without a value and becomes a null pointer later, which the library can tell from
        // an empty text.
        if (!call.Has (i))
            continue;
        CwSValue text = call[i];
        if (!CwSValue::ConvertToType (flags, text, CwSType::String))
        {
            CuFail (0,
                    {"Der Parameter #[*] der Erweiterungsfunktion kann nicht konvertiert werden.",
                     "Parameter #[*] of extension function cannot be converted."},
                    i + 1);
            return std::nullopt;
        }
        texts[i] = text.GetString ();
    }
    return texts;
}

// A function that is declared with ANY says in each call what it gives.
bool convertDescribed (const QtzCallInfo& info, const CwSStructMan& structs, CwSValue& value)
{
    const auto type = info.resultType.type ? InitFromExtDesc (info.resultType, structs)
                                           : InitFromExtDesc (info.resultTypeV3, structs);
    return type && CwSValue::ConvertToType (ConvParseText, value, *type);
}

bool takeResult (const CwSExtFunction& function, const QtzCallInfo& info, const CwSStructMan& structs,
                 CwSValue& result)
{
    const CwSTypeDesc type = function.ownSignature.result;
    if (!info.result)
        return type.Type () == CwSType::Void ||
               CuFail (callId,
                       {"Die Erweiterungsfunktion hat den Typ [*], gibt aber keinen Wert zurück.",
                        "Extension function has type [*] but does not return a value."},
                       type.GetName ());

    if (type.Type () == CwSType::Void)
        return true;
    result.SetString (info.result);
    // The library gets the flags of the function and may change them during the call. If
    // PlainTexts was declared and is gone afterwards, the text is converted with ConvTypedAny, and
    // the described type is not consulted.
    const bool isTyped = function.flags & ~info.flags & CwSFuncDef::PlainTexts;
    if (!isTyped && type.Type () == CwSType::Any && !convertDescribed (info, structs, result))
        return false;
    return CwSValue::ConvertToType (ConvParseText | (isTyped ? ConvTypedAny : 0), result, type) ||
           CuFail (callId,
                   {"Der Rückgabewert der Erweiterungsfunktion kann nicht in den Rückgabetyp [*] der Funktion "
                    "konvertiert werden.",
                    "Return value of extension function cannot be converted into the function's return type [*]."},
                   type.GetName ());
}
}

bool CallExtensionFunction (const CwSFuncDef& record, CwSCall& call)
{
    const auto& function = static_cast<const CwSExtFunction&> (record);
    if (call.checkOnly)
        return CwSValue::ConvertToType (ConvCheckOnly, call.result, function.ownSignature.result);
    QtzCallFunction* const entry = entryOf (function);
    const auto texts = entry ? textsOf (function, call) : std::nullopt;
    if (!texts)
        return false;

    // These pointers lead into texts, which must stay unchanged until the entry has returned.
    std::vector<const char*> arguments;
    for (const auto& text : *texts)
        arguments.push_back (text ? text->c_str () : nullptr);
    arguments.push_back (nullptr);

    CallInfo info;
    info.function = function.name;
    info.arguments = arguments.data ();
    info.flags = function.flags;
    const CuModuleInfo version = CuModuleInfo::Find ("CwScript");
    info.engineVersion[0] = version.major;
    info.engineVersion[1] = version.minor;
    info.engineVersion[2] = version.build;
    if (call.engine)
        describe (*call.engine, info);
    // Written before each call, as the default encoding may have changed since the last one.
    if (function.encoding)
        *function.encoding = static_cast<std::uint8_t> (CuFileOut::DefaultEncoding ());

    if (entry (&info))
    {
        static const CwSStructMan programStructs;
        return takeResult (function, info, call.engine ? call.engine->Structs () : programStructs, call.result);
    }
    // After a failure, result holds the message instead of a value. Without one the call fails
    // silently.
    return info.result && CuFail (static_cast<int> (info.messageId), std::string_view (info.result));
}
