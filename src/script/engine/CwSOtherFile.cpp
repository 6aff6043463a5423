// CALL ... IN: functions of other script files. Each call loads its file and runs it in an engine of its own, with
// fresh global variables, in the directory where the file lies.
#include "script/engine/CwSOtherFile.h"

#include "files/CuFileMask.h"
#include "files/CuPath.h"
#include "files/CuTempName.h"
#include "platform/files/privacy.h"
#include "platform/users/accounts.h"
#include "platform/users/rights.h"
#include "script/engine/CwSCallTexts.h"
#include "script/engine/CwSMachine.h"
#include "script/value/CwSPathOf.h"
#include "system/CuSystemDirs.h"
#include "text/CuSplitPath.h"

namespace
{
class WorkingDirectory
{
public:
    bool Enter (const std::string& directory)
    {
        if (directory.empty ())
            return true;
        before_ = CuStuff::GetCurrentDirectory ();
        return CuStuff::SetCurrentDirectory (directory, 14645);
    }

    // Somebody may have deleted the directory meanwhile.
    bool Leave () const
    {
        return before_.empty () || CuStuff::SetCurrentDirectory (before_) ||
               CuStuff::SetCurrentDirectory (CuPath::TempDir (), 14646);
    }

private:
    std::string before_;
};
}

std::string CwSPathOfCode (const CwScript& engine, std::string_view text)
{
    // What runs here could take on the program's rights again, whoever the script works as.
    const platform::ProgramRights own;
    std::string path = CwSPathOf (text);
    const bool isRelative = !path.starts_with ('\\') && CuStuff::SplitPath (path).drive.empty ();
    if (!isRelative || path.empty () || CuHasWildcards (path) || !platform::isAdministrator () ||
        platform::isOwnProgram ({path}) || !engine.Program ())
        return path;
    return CuPath::MakeAbsolute (path, engine.Program ()->files.front ().path, false);
}

// The first value names the file and takes the result, the others are the arguments. `breakOnFinish` is what the caller
// has set.
bool CwSMachine::CallInFile (const CwSFuncCall& call, std::span<CwSValue> values, std::int64_t breakOnFinish)
{
    const std::string file (values[0].GetString ());
    if (!engine_.Host ().CheckSystemAccess (false, "CALL ... IN"))
        return ReportNested (&call);
    const bool neededFinish = engine_.needsFinish_;
    CwScript child (CwScript::Globals::PerRun, engine_);
    child.logFile = CuPath::MakeAbsolute (child.logFile, CuStuff::GetCurrentDirectory (), true);
    ++child.externalDepth_;
    CwSValue result;
    const bool ok = child.machine_->RunFile (CwSPathOfCode (engine_, file), call.name, values.subspan (1), result);
    engine_.TakeOverChildState (child);
    isStopping_ = isStopping_ || child.machine_->isStopping_;
    if (!ok)
        return Report (CuThreadContext::Get ().LinesId (),
                       CuFormat ({"Die Funktion \"[*]\" der Datei \"[*]\" konnte nicht aufgerufen werden",
                                  "Couldn't call function \"[*]\" in file \"[*]\""},
                                 StripStructNameSuffix (call.name), file),
                       Here (), true);
    values[0] = std::move (result);
    for (CwSValue& argument : values.subspan (1))
        argument.SetVoid ();
    if (!neededFinish && engine_.needsFinish_ && (breakOnFinish == 1 || breakOnFinish == 2))
        engine_.endRequested_ = true;
    return !engine_.endRequested_;
}

bool CwSMachine::RunFile (std::string_view file, std::string_view name, std::span<const CwSValue> arguments,
                          CwSValue& result)
{
    CwSProgram program;
    WorkingDirectory directory;
    if (!engine_.LoadScriptFile (file, program))
        return false;
    bool ok = directory.Enter (CuStuff::SplitDirFile (program.files.front ().path).directory) &&
              engine_.PrepareProgram (program);
    if (ok && !engine_.HasEnded ())
        ok = CallOwn (name, arguments, result);
    ok = engine_.FinishRun (ok);
    return directory.Leave () && ok;
}

// A function of the file itself or of a library that it has loaded, never a built-in one.
bool CwSMachine::CallOwn (std::string_view name, std::span<const CwSValue> arguments, CwSValue& result)
{
    if (const CwSScriptFunction* const function = FindFunction (name))
        return Call (*function, arguments, result);
    CwSCall call {&engine_, nullptr, arguments.data (), arguments.size (), false, result};
    if (const CwSFuncDef* const record = engine_.Host ().extensions.FindLibraryFunction (name))
        return CallConverted (*record, call);
    return Report (14644, CuFormat (CwSUndefinedFunction, name) + missingLibraries_, nullptr, false);
}
