/*
 * Checks a script program without running it and collects what it finds in messages. CheckProgram
 * links the program, looks at the names of the globals, lowers and examines the functions and
 * finally searches for unused names. Where types meet, methods such as Operator, Conversion and
 * Index make example values and let the machine try the step on them, so that its own errors
 * become the findings. The place of a finding comes from node and the machine's linkedFile_, which
 * must be set before anything is reported. The check is registered with the machine for its whole
 * life.
 */
#include "script/engine/CwSCheck.h"

#include "base/CuStr.h"
#include "files/CuPath.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/engine/CwSLower.h"
#include "script/engine/CwSSharedElements.h"
#include "script/engine/CwSUnusedNames.h"
#include "script/loading/CwSLoader.h"
#include "script/value/CwSList.h"
#include "script/value/CwSPathOf.h"
#include "script/value/CwSStructMan.h"

#include <algorithm>
#include <set>

using namespace CwSWarning;

namespace
{
constexpr CuText takenByLibrary {
    "Der Name \"[*]\" ist bereits durch eine DLL definiert und kann hier nicht neu definiert werden",
    "The name \"[*]\" is already defined by a DLL, and cannot be redefined here"};
constexpr CuText takenByLanguage {
    "Der Name \"[*]\" ist bereits durch QTZ definiert und kann hier nicht neu definiert werden",
    "The name \"[*]\" is already defined by QTZ, and cannot be redefined here"};
constexpr CuText takenByProgram {
    "Der Name \"[*]\" ist bereits durch das aktuelle Programm als QTZ-Erweiterung definiert "
    "und kann hier nicht neu definiert werden",
    "The name \"[*]\" is already defined by the current program as a QTZ extension, and "
    "cannot be redefined here"};

// Works on a copy of the value and keeps the error of a failed conversion from being reported, so
// it answers a question without leaving a finding.
bool fitsQuietly (CwSValue value, CwSTypeDesc type)
{
    const CuMsgSuppress quiet;
    return CwSValue::ConvertToType (ConvCheckOnly, value, type);
}

// As texts, 10 stands before 9, and 1.9 is not the version 1.9.0.0.
constexpr bool isMisleading (CwSOperator op, CwSType text, CwSType other) noexcept
{
    // Looks at one direction only, with the text first, so callers have to ask a second time with
    // the types swapped.
    const bool isOrder = op == CwSOperator::Less || op == CwSOperator::LessEqual || op == CwSOperator::Greater ||
                         op == CwSOperator::GreaterEqual;
    if (text != CwSType::String || (!isOrder && op != CwSOperator::Equal && op != CwSOperator::NotEqual))
        return false;
    switch (other)
    {
    // Equality with an Integer is not flagged, since 10 and "10" are also equal as texts. An order
    // is, as "10" stands before "9".
    case CwSType::Integer: return isOrder;
    case CwSType::Float:
    case CwSType::Date:
    case CwSType::Time:
    case CwSType::DateTime:
    case CwSType::Version: return true;
    default: return false;
    }
}

// Whether a function can end without a RETURN: it cannot, when it always fails or ends the script.
class FindsEnd : public CwSWalkTree
{
public:
    bool found = false;

    void VisitStmnt (CwSStmnt& node) override
    {
        // One such statement anywhere in the tree is enough, even in a single branch, so a
        // function that returns on just some of its paths is not reported. Any Loop counts as
        // well, without a look at whether it can be left.
        found = found || node.type == CwSStmntKind::Return || node.type == CwSStmntKind::End ||
                node.type == CwSStmntKind::EndAll || node.type == CwSStmntKind::Loop;
        CwSWalkTree::VisitStmnt (node);
    }
    void VisitFuncCall (CwSFuncCall& node) override { found = found || CuStrIEqual (node.name, "Throw"); }
};

// Forms are defined by lists of texts, and two texts without a comma between them are one: "Config=Name" "Title=Name:".
class FindsJoinedEntries : public CwSWalkTree
{
public:
    // These point into the tree of the program, which must live as long as they are used.
    std::vector<const CwSLit*> found;

    void VisitExpr (CwSExpr& node) override
    {
        // One entry has one equals sign. "Config=Name" and "Title=Name:" without a comma become
        // "Config=NameTitle=Name:", which has two and is found.
        if (node.kind == CwSNodeKind::Lit)
            if (const auto& literal = node.As<CwSLit> (); literal.type == CwSLitKind::String &&
                                                          CuStartsWith (literal.text, "Config=") &&
                                                          std::ranges::count (literal.text, '=') > 1)
                found.push_back (&literal);
        CwSWalkTree::VisitExpr (node);
    }
};
}

// Keeps a reference to the engine's machine, so the engine has to outlive the check.
CwSCheck::CwSCheck (CwScript& engine) : machine_ (*engine.machine_)
{
    machine_.check = this;
}

CwSCheck::~CwSCheck ()
{
    // What CheckProgram linked is undone here and not at its end, so the machine stays linked
    // while the check exists. The pointer to the check is cleared last, after both steps of
    // unlinking.
    machine_.Unlink ();
    machine_.UnlinkGlobals ();
    machine_.check = nullptr;
}

bool CwSCheck::CheckProgram (const CwSProgram& program, std::string_view mainFile)
{
    mainFile_ = mainFile;
    // Linking comes first, because the steps below work on the machine's functions. If it fails,
    // nothing further is checked, and a message still waiting is added as an error without a
    // place.
    if (!machine_.Link (program))
    {
        CwSMessage rest = CwSMessage::Take (); // of extension libraries
        if (!rest.text.empty ())
            Error (rest.id, std::move (rest.text), nullptr);
        return false;
    }
    CheckGlobals (program);
    for (CwSScriptFunction& function : machine_.functions_)
        CheckFunction (function);
    CheckUse (program);
    // True says that the checks were carried out, not that they found nothing: findings are in
    // messages.
    return true;
}

void CwSCheck::CheckFunction (CwSScriptFunction& function)
{
    const CwSFunc& declaration = *function.node;
    const CwSExtensions& extensions = machine_.engine_.Host ().extensions;
    // File and node are set before the first Notice, which would otherwise name the place of the
    // function before.
    machine_.linkedFile_ = function.file->path;
    node = &declaration;
    const bool isOfProgram = extensions.FindFunction (declaration.name);
    // A function whose name is taken gets this one warning, and its body is not looked at. If both
    // the program and a DLL have the name, the program is named.
    if (isOfProgram || extensions.FindLibraryFunction (declaration.name))
        return Notice (TakenName, isOfProgram ? takenByProgram : takenByLibrary,
                       StripStructNameSuffix (declaration.name));

    CwSLowerFunction (machine_, function);
    // Lowering can leave node somewhere inside the function; the finding about a missing result
    // belongs to its declaration.
    node = &declaration;
    FindsEnd end;
    end.VisitStmntList (declaration.body);
    // A RETURN in the FINALLY part counts as one in the body.
    end.VisitStmntList (declaration.finallyPart);
    // A missing result is an error, unlike the notices around it, which are warnings. Functions
    // declared without a result are exempt.
    if (declaration.result.Type () != CwSType::Void && !end.found)
        machine_.Fail (14648, CwSNoResult, StripStructNameSuffix (declaration.name), declaration.result.GetName ());

    FindsJoinedEntries joined;
    joined.VisitStmntList (declaration.body);
    for (const CwSLit* const literal : joined.found)
    {
        // Moves the place from the function to the text itself, so that the warning names its
        // line.
        node = literal;
        Notice (JoinedEntries,
                {"Der Text \"[*]\" enthält mehrere Einträge; vermutlich fehlt ein Komma",
                 "The text \"[*]\" holds several entries; a comma is probably missing"},
                literal->text);
    }

    for (const CwSSharedElement& element : CwSFindSharedElements (declaration))
    {
        node = element.node;
        Notice (
            SharedElement,
            {"Jeder Durchlauf der Schleife fügt hier dasselbe Objekt \"[*]\" ein; ein DIM in geschweiften Klammern "
             "oder Clone gibt ihm ein eigenes",
             "Each pass of the loop adds the same object \"[*]\" here; a DIM within braces or Clone gives it one of "
             "its own"},
            element.variable);
    }
}

void CwSCheck::CheckGlobals (const CwSProgram& program)
{
    for (const CwSLoadedFile& file : program.files)
        for (const CwSVarDecl* const declaration : file.lists.variables)
        {
            // The globals come from several files, so the file has to be set along with the node.
            machine_.linkedFile_ = file.path;
            node = declaration;
            Declaration (declaration->name);
        }
}

// Has the unused names searched for in the whole program; for each one found, the function given
// here sets the place and writes the warning.
void CwSCheck::CheckUse (const CwSProgram& program)
{
    CwSUnusedNames names (
        [this] (const CwSUnusedNames::Name& name)
        {
            using Kind = CwSUnusedNames::Kind;
            constexpr CuText local {
                "Die lokale Variable \"[*]\" ist deklariert, wird aber (außer bei der Zuweisung von "
                "Werten) in der Funktion nicht verwendet",
                "The local variable \"[*]\" is declared but not used (except for assignment of "
                "values) within the function"};
            constexpr CuText parameter {
                "Der Funktionsparameter \"[*]\" ist deklariert, wird aber im Skript nicht verwendet",
                "The function parameter \"[*]\" is declared but not used within the script"};
            constexpr CuText global {
                "Die globale Variable \"[*]\" ist deklariert, wird aber (außer bei der Zuweisung "
                "von Werten) im Skript nicht verwendet",
                "The global variable \"[*]\" is declared but not used (except for assignment of "
                "values) within the script"};
            node = name.declaration;
            machine_.linkedFile_ = name.file;
            // The kind itself is used as the code of the warning, so the values of Kind must stay
            // in step with the warning codes.
            Notice (static_cast<int> (name.kind),
                    name.kind == Kind::Local       ? local
                    : name.kind == Kind::Parameter ? parameter
                                                   : global,
                    StripStructNameSuffix (name.declaration->name));
        });
    names.Check (program);
}

// ---- Findings

bool CwSCheck::Error (int id, std::string line, const CwSObject* where)
{
    const bool hasPlace = where && where->line != 0 && !machine_.linkedFile_.empty ();
    messages.push_back ({.file = hasPlace ? machine_.linkedFile_ : "",
                         .line = hasPlace ? where->line : 0,
                         .code = id,
                         .text = std::move (line)});
    // The result is false in every case, so that a caller can report and fail in one statement.
    return false;
}

void CwSCheck::AddNotice (int code, std::string_view text)
{
    Error (code, machine_.Line (text, node), node);
    // Error adds exactly one message, as an error; this turns that last one into a warning.
    messages.back ().severity = CwSMsg::Severity::Warning;
}

// Drops the first character, raises the next and adds a colon: " call of Sort" becomes "Call of
// Sort: ". An empty source stays empty, so no lone colon appears before a message.
std::string CwSCheck::Context (std::string source)
{
    if (source.empty ())
        return source;
    source.erase (0, 1);
    source[0] = CuToUpper (source[0]);
    return source + ": ";
}

void CwSCheck::Raised (int id, std::string_view text, std::string_view explanation)
{
    machine_.Report (id, text, node, false);
    // Relies on Report having added its finding to messages; the explanation then becomes the line
    // above it.
    if (!explanation.empty ())
        messages.back ().text.insert (0, std::string (explanation) + '\n');
}

// Turns the errors from index since on into warnings. The caller notes the size of messages before
// the part that CatchAll covers, so earlier findings keep their severity. Warnings among the later
// ones are passed over and get no addition to their text.
void CwSCheck::Suppress (std::size_t since)
{
    for (CwSMsg& message : std::span (messages).subspan (since))
    {
        if (message.severity != CwSMsg::Severity::Error)
            continue;
        message.severity = CwSMsg::Severity::Warning;
        // The addition brings its own full stop: "Failed." becomes "Failed (the error is
        // suppressed by CatchAll)."
        if (message.text.ends_with ('.'))
            message.text.pop_back ();
        message.text += CuPickText (
            {" (der Fehler wird durch CatchAll unterdrückt).", " (the error is suppressed by CatchAll)."});
    }
}

// Lets the machine try what it would do. The lines that it adds to an error belong to the finding.
template <class Work>
void CwSCheck::Try (Work work)
{
    // The count shows afterwards whether the work added a finding, and the node is kept because
    // the work may move it.
    const std::size_t count = messages.size ();
    const CwSObject* const here = node;
    // Throws away lines left from before, which would otherwise end up in this finding.
    CwSMessage::Take ();
    work ();
    node = here;
    const CwSMessage lines = CwSMessage::Take ();
    // Without a new finding there is nothing that the lines could belong to, and they are dropped.
    // Otherwise they go in front of the last message.
    if (!lines.text.empty () && messages.size () > count)
        messages.back ().text.insert (0, lines.text + '\n');
}

// ---- Types that meet

// Nothing where the type says too little, or its first value would fill the memory.
bool CwSCheck::Example (const Operand& operand, CwSValue& value)
{
    constexpr std::uint64_t most = 10000;
    if (!operand.type || operand.type->Type () == CwSType::Any)
        return false;
    // A literal stands for itself, so its actual value is tried and not just its type.
    if (operand.literal && operand.literal->IsGiven ())
    {
        value = *operand.literal;
        return true;
    }
    const CwSTypeDesc type = *operand.type;
    if (type.Type () != CwSType::ValueList && type.IsGenericContainer ())
        return false;
    // A size of 0 counts as 1, so that it does not hide the others. An array of 200 by 100 has
    // 20000 elements, more than the limit, and gets no example; one of 100 by 100 just gets one.
    std::uint64_t count = 1;
    for (const std::uint32_t size : type.Detail ().sizes)
        count *= std::max (size, 1u);
    if (type.Type () == CwSType::Array && count > most)
        return false;
    value.InitFromType (type);
    return true;
}

void CwSCheck::Operator (CwSOperator op, const Operand& left, const Operand& right)
{
    CwSValue a, b;
    // With the operator None the right operand is not asked for an example, and b stays empty. In
    // all other cases both sides need one, or nothing is checked.
    if (!Example (left, a) || (op != CwSOperator::None && !Example (right, b)))
        return;
    // Either side can be the text, so both orders are tried. The warning then names the type of
    // the side that is not a String.
    if (isMisleading (op, a.GetType (), b.GetType ()) || isMisleading (op, b.GetType (), a.GetType ()))
        Notice (
            ComparedAsText,
            {"Ein Wert vom Typ [*] wird hier Zeichen für Zeichen mit einem String verglichen; bitte wandeln Sie den "
             "String vorher um",
             "A value of type [*] is compared with a string here, character by character; please convert the string "
             "first"},
            CwSTypeDesc::InitFromValue (a.Is (CwSType::String) ? b : a).GetName ());
    if (b.Is (CwSType::Integer))
        b.SetInteger (1); // what it will be is not known: no division by zero
    else if (b.Is (CwSType::Float))
        b.SetFloat (1);
    Try ([&] { machine_.ApplyOperator (op, a, b); });
}

void CwSCheck::Conversion (const Operand& value, CwSTypeDesc type, std::string_view explanation)
{
    CwSValue example;
    // Without an example the conversion is passed over silently, as nothing certain can be said
    // about it.
    if (Example (value, example))
        Try ([&] { machine_.Convert (example, {type, std::string (explanation)}, ConvCheckOnly); });
}

void CwSCheck::Member (const Type& base, const CwSStep& step)
{
    CwSValue example;
    // DynStruct is left out, so a member that its first value lacks is not reported.
    if (Example ({base}, example) && !example.Is (CwSType::DynStruct))
        Try ([&] { machine_.ReachMember (example, step); });
}

void CwSCheck::Index (const Type& base, const CwSStep& step, std::span<const Type> keys)
{
    CwSValue example;
    if (!Example ({base}, example))
        return;
    std::vector<CwSValue> values (keys.size ());
    // A wrong number of keys settles the matter, and the loop is then skipped. The type can be
    // read here because Example has already refused a missing one.
    bool isWrong = CwSCountDimensions (*base) != keys.size ();
    for (std::size_t i = 0; i < keys.size () && !isWrong; ++i)
        isWrong = Example ({keys[i]}, values[i]) &&
                  !fitsQuietly (values[i], base->Type () == CwSType::Map ? base->GetKeyType () : CwSType::Integer);
    // The machine is called just to word an error that is already certain. Trying it every time
    // would judge an index by its example value, though the real one is known only when the script
    // runs.
    if (isWrong)
        Try ([&] { machine_.ReachIndex (example, step, values.data (), values.size ()); });
}

void CwSCheck::Each (const Operand& container, const CwSEach& each)
{
    CwSValue example;
    // EachStart needs somewhere to keep its position; these cells start at zero and are dropped
    // after the attempt.
    CwSCell position[2] {};
    if (Example (container, example))
        Try ([&] { machine_.EachStart (each, example, position); });
}

CwSValue CwSCheck::ValueList (std::span<const Operand> items) const
{
    auto* const list = new CwSList (CwSTypeDesc::InitValueList ());
    CwSValue result;
    // The list is handed to the result before it is filled; from here on it is reached through
    // list but belongs to the result.
    result.SetObject (list, CwSType::ValueList);
    for (const Operand& item : items)
    {
        CwSValue value;
        // The answer is ignored on purpose: an item without an example stays empty but is still
        // added, so the list keeps its length.
        Example (item, value);
        if (!value.IsAny ())
            value.Wrap ();
        list->Add (std::move (value));
    }
    return result;
}

// Only a value that stands there is known. Others have the type of the declaration.
bool CwSCheck::FirstValue (const CwSVarDecl& declaration, CwSValue& value)
{
    // A declaration without a value begins with the first value of its type.
    if (!declaration.value)
    {
        value.InitFromType (declaration.type);
        return true;
    }
    // Lowering the expression brings up its findings. What the expression yields is not taken from
    // here: for anything but a plain literal, value stays as the caller passed it.
    CwSLowerer (machine_, nullptr).FirstValue (*declaration.value, declaration.type);
    const CwSExpr& expression = *declaration.value;
    if (expression.kind != CwSNodeKind::Lit || expression.As<CwSLit> ().type == CwSLitKind::ValueList)
        return true;
    // The lowering above was already given the type to convert to, so a failure is not reported
    // from here as well. The value then becomes void, and the result is still true.
    const CuMsgSuppress quiet;
    value = CwSLiteralValue (expression.As<CwSLit> ());
    if (!CwSValue::ConvertToType (0, value, declaration.type))
        value.SetVoid ();
    return true;
}

// ---- What runs, but hardly as it was meant

void CwSCheck::DefinedAgain (const CwSVarDecl& declaration, const CwSGlobal& first)
{
    // The warning stands at the later definition, while its text leads to the file and line of the
    // first.
    node = &declaration;
    Notice (DefinedTwice,
            {"Die globale Variable \"[*]\" ist mehrfach definiert. Andere Definition in der Datei \"[*]\", "
             "Zeile [*]",
             "The global variable \"[*]\" is defined multiple times. Other definition in file \"[*]\", "
             "line [*]"},
            StripStructNameSuffix (declaration.name), first.file, first.line);
}

void CwSCheck::OtherValue (const CwSVarDecl& declaration, std::string_view text)
{
    node = &declaration;
    AddNotice (GivenOtherValue, text);
}

void CwSCheck::KnownStruct (const CwSStructDecl& declaration)
{
    // Finds out who owns the name: a record without an origin belongs to the language, one with an
    // origin to a DLL, and a name with no record at all is put down to the program. Case does not
    // matter in the comparison.
    const std::vector<CwSStructMan::Record> structs = machine_.engine_.Structs ().Structs ();
    const auto known = std::ranges::find_if (structs, [&] (const CwSStructMan::Record& record)
                                             { return CuStrIEqual (record.type.Detail ().name, declaration.name); });
    node = &declaration;
    Notice (TakenName,
            known == structs.end ()  ? takenByProgram
            : known->origin.empty () ? takenByLanguage
                                     : takenByLibrary,
            StripStructNameSuffix (declaration.name));
}

void CwSCheck::Call (const CwSFuncDef& record)
{
    // A refusal is reported but does not end the method, so a function can be both refused and
    // named as deprecated.
    if (!machine_.engine_.Host ().CheckSystemAccess (record.flags & CwSFuncDef::Unrestricted, record.name))
        machine_.ReportNested (node);
    if (record.flags & CwSFuncDef::Deprecated)
        Notice (
            DeprecatedFunction,
            {"Die Funktion \"[*]\" ist veraltet und sollte in neuen Skripten nicht mehr verwendet werden. Bitte "
             "entnehmen Sie der Hilfe, welche Funktion Sie stattdessen verwenden können",
             "The function \"[*]\" is deprecated and should no longer be used by new scripts. Please refer to the "
             "help file for an alternative function to use instead"},
            record.name);
}

// Looks whether the file has such a function. What it does there is for a check of that file.
void CwSCheck::CallInFile (const CwSFuncCall& call, std::span<const Operand> arguments)
{
    if (!machine_.engine_.Host ().CheckSystemAccess (false, "CALL ... IN"))
        return static_cast<void> (machine_.ReportNested (&call));
    // Only a string literal tells which file is meant. For any other expression the call is left
    // unchecked, with a warning in place of an error.
    const CwSLit* const literal = call.inFile->kind == CwSNodeKind::Lit ? &call.inFile->As<CwSLit> () : nullptr;
    if (!literal || literal->type != CwSLitKind::String)
        return Notice (
            UncheckedCall,
            {"Der Aufruf einer externen Funktion konnte nicht geprüft werden, da die Zieldatei als Ausdruck "
             "angegeben ist",
             "Couldn't check an external function call since the target file is specified as an expression"});
    // A relative path is resolved against the main file, not against the file in which the call
    // stands.
    const std::string path = CuPath::MakeAbsolute (CwSPathOf (literal->text), mainFile_, false);
    if (!CuPathExists (path))
        return Notice (UncheckedCall,
                       {"Der Aufruf einer externen Funktion konnte nicht geprüft werden, da die Zieldatei nicht "
                        "existiert",
                        "Couldn't check an external function call since the target file does not exist"});

    // The loaded program ends with this method, so nothing found in it may be kept by pointer.
    CwSProgram program;
    const CuMsgSuppress quiet; // what it lacks is for a check of that file, too
    if (!CwSLoader (machine_.engine_.Pool (), machine_.engine_.Host ()).LoadScriptFile (path, program))
        return static_cast<void> (machine_.ReportNested (&call));
    // Names are compared without regard to case, and the first function that matches decides; a
    // later one of the same name is not looked at.
    for (const CwSLoadedFile& file : program.files)
        for (const CwSFunc* const function : file.lists.functions)
            if (CuStrIEqual (function->name, call.name))
                return CheckArguments (*function, arguments);
    machine_.Fail (14644, CwSUndefinedFunction, call.name);
}

void CwSCheck::CheckArguments (const CwSFunc& function, std::span<const Operand> arguments)
{
    const std::size_t count = function.parameters.size ();
    // The same rule as in CwSOuterCall::Run: no more arguments than parameters, and a default
    // value for each one left out. With one argument for three parameters, the second and third
    // need a default.
    bool fits = arguments.size () <= count;
    for (std::size_t i = arguments.size (); i < count && fits; ++i)
        fits = function.parameters[i]->value;
    // A wrong count is the only finding then, and the types of the arguments are not compared.
    if (!fits)
        return static_cast<void> (count == 1 ? machine_.Fail (14648, CwSOneParameter, function.name)
                                             : machine_.Fail (14648, CwSManyParameters, function.name, count));
    for (std::size_t i = 0; i < arguments.size (); ++i)
    {
        // The members of a structure that only the other file declares are not known here.
        CwSTypeDesc type = function.parameters[i]->type;
        // A structure unknown to this engine cannot be resolved. That matters for a value list,
        // whose items would have to be matched with members, so just this pairing is skipped.
        const bool isKnown = type.Resolve (machine_.engine_.Structs ());
        if (isKnown || !arguments[i].type || arguments[i].type->Type () != CwSType::ValueList)
            Conversion (arguments[i], type, {});
    }
}

void CwSCheck::Unnamed (std::size_t position)
{
    Notice (
        UnnamedArgument,
        {"Der [*]. Parameter in diesem Aufruf hat keinen Namen und folgt auf einen benannten Parameter; dies kann zu "
         "unerwartetem Verhalten führen",
         "The [*]. parameter in this call is unnamed and follows a named parameter; this might result in "
         "unexpected behaviour"},
        position);
}

// The first pair of equal values.
void CwSCheck::Cases (const CwSSelect& select, std::span<const CwSValue* const> values)
{
    const CuMsgSuppress quiet;
    // Orders the cases by type and then by value, so 5 and "5" never count as the same case. Where
    // two values cannot be compared, their positions decide, which keeps them distinct.
    const auto isBefore = [&] (std::size_t a, std::size_t b)
    {
        const CwSType type = values[a]->GetType (), other = values[b]->GetType ();
        if (type != other)
            return type < other;
        const std::optional<int> order = values[a]->Compare (*values[b]);
        return order ? *order < 0 : a < b;
    };
    // Holds positions, not values. An insertion is refused when an equal value is already there,
    // and the iterator then leads to the earlier case. For the values 3, 7, 3 position 2 meets
    // position 0, and the warning names the third and the first case.
    std::set<std::size_t, decltype (isBefore)> known (isBefore);
    for (std::size_t later = 0; later < values.size (); ++later)
    {
        // Cases without a known value have to be skipped before the insertion, because the
        // comparison reads through the pointers.
        if (!values[later] || !values[later]->IsGiven ())
            continue;
        if (const auto [earlier, isNew] = known.insert (later); !isNew)
            return Notice (
                SameCase,
                {"Die [*]. CASE-Anweisung in Zeile [*] gibt denselben Wert an wie die [*]. CASE-Anweisung in "
                 "Zeile [*]",
                 "The [*]. case statement in line [*] specifies the same value as the [*]. case statement "
                 "in line [*]"},
                later + 1, select.cases[later].line, *earlier + 1, select.cases[*earlier].line);
    }
}

// Warns if a constant of the program or of a DLL already has this name; the program is asked
// first, and one warning is enough. The caller sets node and file beforehand, as CheckGlobals
// does.
void CwSCheck::Declaration (std::string_view name)
{
    const CwSExtensions& extensions = machine_.engine_.Host ().extensions;
    if (extensions.FindConstant (name))
        Notice (TakenName, takenByProgram, StripStructNameSuffix (name));
    else if (extensions.FindLibraryConstant (name))
        Notice (TakenName, takenByLibrary, StripStructNameSuffix (name));
}
