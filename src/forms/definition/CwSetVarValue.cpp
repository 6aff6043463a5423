// Values on their way between controls and the world outside, and the programs that may refuse them.
#include "base/CuFail.h"
#include "base/CuSysError.h"
#include "files/CuDrive.h"
#include "files/CuFile.h"
#include "files/CuPath.h"
#include "files/CuTempName.h"
#include "forms/definition/CwSetVarDefinition.h"
#include "platform/files/drives.h"
#include "platform/names.h"
#include "platform/ui/windows.h"
#include "programs/CuProcess.h"

#include <QApplication>
#include <QScopeGuard>

namespace
{
// The program gets the value, the name of the variable and the name of a file for what it has to say.
bool passesProgram (const CwSetVarVar& variable, const std::string& value, QWidget* window)
{
    const platform::InputBlock block (window);
    if (window)
        QApplication::setOverrideCursor (Qt::WaitCursor);
    const auto restore = qScopeGuard (
        [window]
        {
            if (window)
                QApplication::restoreOverrideCursor ();
        });
    const std::string file = CuPath::MakeTempName (CuTempName::InTempDir);
    const auto hostFile = platform::hostPath ({file});
    if ((CuDrive::FileExists (file) && !CuDrive::DeleteFileForced (file)) || !hostFile)
        return CuFail (10826, {"Fehler beim Löschen der temporären Ausgabedatei zur Überprüfung der Variablen.",
                               "Couldn't delete the temporary file used for validation of a variable."});
    const CuStuff::StartResult result = CuStuff::StartProcess (
        CuPath::FromHostForm (variable.checkCommand),
        std::vector<std::string> {value, variable.config, platform::fromHostText (*hostFile)},
        CuStuff::StartHidden | CuStuff::StartWait, {.exitCode = 1, .isOver = [&] { return block.isCancelled (); }});
    if (result.systemError) // its report shows the value, which may be a password
    {
        CuMsgLines::ClearError ();
        CuFail (0, "[*]: [*]", variable.checkCommand, CuSysError (result.systemError, ""));
    }
    if (!result)
        return CuFail (10825, {"Das externe Programm zur Überprüfung der Variable konnte nicht aufgerufen werden.",
                               "Couldn't start the external program for validation of a variable."});
    std::string complaint;
    {
        const CuMsgSuppress quiet;
        if (CuDrive::FileExists (file))
        {
            if (result.exitCode != 0)
                complaint = CuFile::ReadAllLines (file).value_or ("");
            CuDrive::DeleteFileForced (file);
        }
    }
    if (result.exitCode == 0)
        return true;
    if (block.isCancelled ())
        complaint =
            CuPickText ({"Die Prüfung des Wertes wurde abgebrochen.", "The check of the value has been cancelled."});
    else if (complaint.empty ())
        complaint = CuPickText ({"Der eingegebene Wert ist unzulässig.", "Invalid input data."});
    return CuFail (10827, complaint);
}
}

bool CwSetVarDefinition::ValidateInput (const CwSetVarVar& variable, const CwSetVarInput& input) const
{
    const auto check = variable.kind->check;
    const std::string complaint = check ? check (variable, input) : input.complaint;
    if (complaint.empty ())
        return true;
    CuMsgLines::ClearError ();
    return CuFail (10801, complaint);
}

std::optional<std::string> CwSetVarDefinition::GetValueFromControl (const CwSetVarVar& variable,
                                                                    const CwSetVarInput& input, bool validate) const
{
    if (validate && !ValidateInput (variable, input))
        return {};
    const auto valueOf = variable.kind->valueOf;
    auto value = valueOf ? valueOf (variable, input) : input.Text ();
    if (!value || !validate || variable.checkCommand.empty ())
        return value;
    return passesProgram (variable, *value, window_) ? std::move (value) : std::nullopt;
}

CwSetVarDefinition::ControlState CwSetVarDefinition::ValueToControlState (const CwSetVarVar& variable,
                                                                          const std::optional<CwDataVar>& value) const
{
    const CwSetVarKind& kind = *variable.kind;
    const std::string* const text = value ? &value->value : nullptr;
    ControlState state;
    if (kind.role != CwSetVarKind::Role::Field)
        state.raw = "1";
    else if (kind.stateOf)
        state.raw = kind.stateOf (variable, text);
    else
        state.raw = text ? *text : std::string ();
    if (!value)
        return state;
    state.isNull = value->isNull || (kind.isNoValue && kind.isNoValue (*text));
    state.extended = value->extended;
    return state;
}

CwSetVarDefinition::ControlState CwSetVarDefinition::TakeInitialValue (CwSetVarVar& variable,
                                                                       std::optional<CwDataVar> value) const
{
    variable.initialValue = std::move (value);
    return ValueToControlState (variable, variable.ignoresInitialValue ? std::nullopt : variable.initialValue);
}
