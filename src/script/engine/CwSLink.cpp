// Linking: before anything runs, the files of a program become one. Structures are made known, declared types get their
// members, functions get their places in the tables, and the global variables their first values, file by file.
#include "base/CuStr.h"
#include "script/engine/CwSCheck.h"
#include "script/parser/CwSWalkTree.h"
#include "script/value/CwSStructMan.h"

static const CwSInstruction prepare {CwSOp::Prepare}; // stands for the code of functions that have none yet

// Makes the types of declarations known, wherever they stand, until one of them fails.
class CwSMachine::ResolvesTypes : public CwSWalkTree
{
public:
    explicit ResolvesTypes (CwSMachine& machine) : machine_ (machine) {}

    bool hasFailed = false;

    void VisitVarDecl (CwSVarDecl& node) override
    {
        hasFailed = hasFailed || !machine_.ResolveType (node.type, node);
    }

private:
    void VisitAssign (CwSAssign&) override {}
    void VisitExpr (CwSExpr&) override {}

    // The profiler gives nothing back, so it can only be started by a statement.
    void VisitFuncCall (CwSFuncCall& node) override
    {
        machine_.isMeasured_ |= CuStrIEqual (node.name, "ProfilerStart");
    }

    CwSMachine& machine_;
};

CwSScriptFunction* CwSMachine::FindFunction (std::string_view name) const
{
    const auto found = functionNames_.find (name);
    return found == functionNames_.end () ? nullptr : found->second;
}

CwSGlobal* CwSMachine::FindGlobal (std::string_view name) const
{
    const auto found = globalNames_.find (name);
    return found == globalNames_.end () ? nullptr : found->second;
}

// Why a name is not known that one of the program's declarations has. Empty without one.
static std::string declaredLater (const CwSProgram* program, auto CwSFileLists::*declarations, std::string_view name)
{
    if (program)
        for (const CwSLoadedFile& file : program->files)
            for (const auto* const declaration : file.lists.*declarations)
                if (CuStrIEqual (declaration->name, name))
                    return CuFormat ({". Bekannt wird sie erst hinter ihrer Deklaration in der Datei \"[*]\", Zeile "
                                      "[*]; die Hauptdatei kommt zuerst, dann die Dateien, die sie benutzt",
                                      ". It becomes known behind its declaration in file \"[*]\", line [*]; the "
                                      "main file comes first, then the files that it uses"},
                                     file.path, declaration->line);
    return {};
}

std::string CwSMachine::WhyUnknown (std::string_view variable) const
{
    return declaredLater (program_, &CwSFileLists::variables, variable) + missingLibraries_;
}

bool CwSMachine::Link (const CwSProgram& program)
{
    program_ = &program;
    DropCode ();
    functions_.clear ();
    functionNames_.clear ();
    isMeasured_ = false;
    isDebugged_ = !check && !program.files.empty () && FindDebugger (program.files.front ().path);

    CwScriptAdd& host = engine_.Host ();
    host.extensions.Unload (this);
    if (!host.extensions.Load (this, program, *engine_.structs_,
                               {host.GetExtensionDllDir (), host.GetCabinetPath (), !host.MayUseSystem ()},
                               check != nullptr))
        return false;
    missingLibraries_ = host.extensions.ExplainLoadFailures (program.missingLibraries);

    for (const CwSLoadedFile& file : program.files)
        for (CwSStructDecl* const declaration : file.lists.structs)
            if (linkedFile_ = file.path; !LinkStruct (*declaration))
                return false;
    ResolvesTypes types (*this);
    for (const CwSLoadedFile& file : program.files)
    {
        linkedFile_ = file.path;
        types.VisitVarDeclList (file.lists.variables);
        if (types.hasFailed)
            return false;
    }
    for (const CwSLoadedFile& file : program.files)
        for (CwSFunc* const function : file.lists.functions)
        {
            linkedFile_ = file.path;
            if (!ResolveType (function->result, *function))
                return false;
            types.VisitFunc (*function);
            if (types.hasFailed)
                return false;
            AddFunction (file, *function);
        }
    for (const CwSLoadedFile& file : program.files)
        for (const CwSVarDecl* const declaration : file.lists.variables)
            if (linkedFile_ = file.path; !LinkGlobal (*declaration))
                return false;

    // Code that ran for the first values did not see the later variables.
    DropCode ();
    linkedFile_ = program.files.empty () ? std::string () : program.files.front ().path;
    linked_ = nullptr;
    return true;
}

void CwSMachine::Unlink ()
{
    program_ = nullptr;
    DropCode ();
    functions_.clear ();
    functionNames_.clear ();
    printed_.clear ();
    linked_ = nullptr;
    engine_.eventHandler_ = nullptr;
    engine_.Host ().extensions.Unload (this);
}

void CwSMachine::UnlinkGlobals () noexcept
{
    globalNames_.clear ();
    globals_.clear ();
}

void CwSMachine::AddFunction (const CwSLoadedFile& file, const CwSFunc& node)
{
    CwSScriptFunction& function = functions_.emplace_back ();
    function.start = &prepare;
    function.node = &node;
    function.file = &file;
    CwSPlaceParameters (function);
    functionNames_.emplace (node.name, &function);
}

void CwSMachine::DropCode ()
{
    sharedTexts_.clear ();
    if (!stack_->run)
        dropped_.clear ();
    for (CwSScriptFunction& function : functions_)
        if (function.body)
        {
            function.start = &prepare;
            dropped_.push_back (std::move (function.body));
        }
}

// ---- Types

bool CwSMachine::ResolveType (CwSTypeDesc& type, const CwSObject& node)
{
    linked_ = &node;
    if (type.Resolve (*engine_.structs_))
        return true;
    const CwSMessage message = CwSMessage::Take ();
    CwSTypeDesc unknown = type;
    while (unknown.Type () != CwSType::Struct && unknown.Type () != CwSType::Void)
        unknown = unknown.GetElementType ();
    const std::string reason = declaredLater (program_, &CwSFileLists::structs, unknown.Detail ().name);
    return Report (14719, message.text + reason + missingLibraries_, &node, true);
}

bool CwSMachine::LinkStruct (CwSStructDecl& declaration)
{
    ResolvesTypes types (*this);
    types.VisitVarDeclList (declaration.members);
    if (types.hasFailed)
        return false;
    std::vector<CwSMember> members;
    for (const CwSVarDecl* member : declaration.members)
        members.push_back ({member->name, member->type});
    const CwSTypeDesc type = CwSTypeDesc::InitStruct (declaration.name, members);
    const std::optional<CwSTypeDesc> known = engine_.structs_->FindStruct (declaration.name);
    const auto isSame = [] (const CwSMember& a, const CwSMember& b)
    { return CuStrICmp (a.name, b.name) == 0 && a.type.IsIdentical (b.type); };
    if (!known)
        engine_.structs_->AddStruct (type);
    else if (!std::ranges::equal (known->Detail ().members, members, isSame))
        return Report (14652,
                       CuFormat ({"Die Struktur \"[*]\" ist bereits mit anderem Inhalt deklariert",
                                  "Struct \"[*]\" is already declared with different content"},
                                 StripStructNameSuffix (declaration.name)),
                       &declaration, false);
    else if (check)
        check->KnownStruct (declaration);
    return true;
}

// ---- Global variables

bool CwSMachine::LinkGlobal (const CwSVarDecl& declaration)
{
    if (engine_.endRequested_) // by an earlier one, which is no error
        return true;
    linked_ = &declaration;
    const std::string_view name = StripStructNameSuffix (declaration.name);
    const auto firstValue = [&] (CwSValue& value)
    {
        if (check)
            return check->FirstValue (declaration, value);
        if (declaration.value && !Evaluate (*declaration.value, &value))
            return false;
        if (declaration.value && !engine_.endRequested_)
            return Convert (value, {declaration.type, {}});
        value.InitFromType (declaration.type);
        return true;
    };
    CwSGlobal* const known = FindGlobal (declaration.name);
    if (!known)
    {
        CwSValue value;
        if (!firstValue (value))
            return false;
        CwSGlobal& global =
            globals_.emplace_back (CwSGlobal {std::string (declaration.name), std::move (value), declaration.type,
                                              declaration.isConst, linkedFile_, declaration.line});
        globalNames_.emplace (global.name, &global);
        return true;
    }

    if (!known->type.IsIdentical (declaration.type))
        return Report (
            14652,
            CuFormat ({"Die globale Variable \"[*]\" ist bereits mit dem Typ [*] definiert; sie kann nicht mit "
                       "dem Typ [*] neu definiert werden",
                       "The global variable \"[*]\" is already defined as type [*]; it cannot be redefined as "
                       "type [*]"},
                      name, known->type.GetName (), declaration.type.GetName ()),
            &declaration, false);
    if (known->isConst != declaration.isConst)
        return Report (
            14652,
            CuFormat ({"Der globale Bezeichner \"[*]\" ist sowohl als Variable als auch als Konstante definiert",
                       "Global identifier \"[*]\" is defined as both variable and constant"},
                      name),
            &declaration, false);
    if (!known->isConst && !check)
        return true; // the first declaration counts

    CwSValue value;
    if (!firstValue (value))
        return false;
    const auto isSame = [&]
    {
        const CuMsgSuppress quiet; // a check does not know all values, so some cannot be compared
        return value.Compare (known->value) == 0;
    };
    if (isSame () || (check && !(value.IsGiven () && known->value.IsGiven ())))
    {
        if (check)
            check->DefinedAgain (declaration, *known);
        return true;
    }
    CwSValue first = known->value;
    if (!CwSValue::ConvertToType (0, first, CwSType::String) || !CwSValue::ConvertToType (0, value, CwSType::String))
        return ReportNested (&declaration);
    const std::string text =
        CuFormat ({"Die globale Variable \"[*]\" ist bereits mit dem Wert [*] initialisiert; eine zweite "
                   "Definition mit dem Wert [*] wird nicht unterstützt",
                   "The global variable \"[*]\" is already inizialized with value [*]; a second definition "
                   "with value [*] is not supported"},
                  name, first.GetString (), value.GetString ());
    if (known->isConst)
        return Report (14652, text, &declaration, false);
    check->OtherValue (declaration, text);
    return true;
}
