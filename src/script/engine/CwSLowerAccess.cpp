// Variables, constants, and the way to members and elements.
//
// All indexes are computed before the way to the value is gone, since they can call functions of the script, which
// might move what lies on the way. Then each step goes on from where the last one ended, and the end of the way is read
// or written at once.
#include "script/catalogue/CwSCatalogue.h"
#include "script/engine/CwSLower.h"
#include "script/extension/CwScriptExtDll.h"
#include "script/value/CwSMap.h"

#include <algorithm>

// ---- Types

std::size_t CwSCountDimensions (CwSTypeDesc type)
{
    switch (type.Type ())
    {
    // Sizes of 0 are unused dimensions: sizes 3, 4, 0 count as 2. LowerKeys compares this number
    // with the indexes given.
    case CwSType::Array: return std::ranges::count_if (type.Detail ().sizes, [] (auto size) { return size != 0; });
    case CwSType::Table: return 2;
    case CwSType::List:
    case CwSType::ValueList:
    case CwSType::Map: return 1;
    default: return 0;
    }
}

// What an element of an access leads to; nothing where only the running script can tell.
CwSLowerer::Type CwSLowerer::TypeOfElement (const Type& base, const CwSAccessElem& element, bool isFirst) const
{
    // The first element's name is the variable itself, so `base` is already its type. Later names
    // select a member of `base`.
    Type type = base;
    if (type && !isFirst)
    {
        const int member = type->Type () == CwSType::Struct ? type->Detail ().FindMember (element.name) : -1;
        if (member < 0)
            return std::nullopt;
        type = type->Detail ().members[member].type;
    }
    if (!type || element.indices.empty ())
        return type;
    // What lies in a generic container or a tree has no type known here, and a structure is
    // entered by a name, not an index.
    const CwSType code = type->Type ();
    if (type->IsGenericContainer () || !IsContainerTypeCode (code) || code == CwSType::Struct ||
        code == CwSType::Tree)
        return std::nullopt;
    return type->GetElementType ();
}

// Finds the type without writing code or raising an error. The lookup order has to match that of
// LowerAccess and FindStart, or the type found here could belong to another thing than the value
// read there.
CwSLowerer::Type CwSLowerer::TypeOfAccess (const CwSVarAccess& access)
{
    const std::string_view name = access.elements[0].name;
    Type type;
    if (const EngineVariable* const variable = FindEngineVariable (access))
        return variable->type;
    if (const Variable* const local = FindLocal (name))
        type = local->type;
    else if (const auto constant = FindConstant (name))
        type = constant->type;
    else if (const auto variable = FindVariable (name))
        type = variable->type;
    else
        return std::nullopt;
    // Once a type is unknown it stays unknown for the rest of the access. The address comparison
    // picks out the first element.
    for (const CwSAccessElem& element : access.elements)
        type = TypeOfElement (type, element, &element == access.elements.data ());
    return type;
}

// ---- Reading

std::optional<CwSLowerer::Constant> CwSLowerer::FindConstant (std::string_view name) const
{
    const CwSExtensions& extensions = machine_.Engine ().Host ().extensions;
    // The first hit wins: the language comes before the host's records, and these before the
    // extension libraries.
    const CwSConstDef* record = FindBuiltinConstant (name);
    if (!record)
        record = extensions.FindConstant (name);
    if (record)
        return Constant {record->value.Type (), record};
    if (const auto constant = extensions.FindLibraryConstant (name))
        return Constant {constant->constant->type, nullptr, *constant};
    return std::nullopt;
}

bool CwSLowerer::IsConstant (std::string_view name)
{
    // A local variable hides a constant of the same name, so such a name does not count as
    // constant.
    if (FindLocal (name))
        return false;
    const CwSGlobal* const global = machine_.FindGlobal (name);
    return FindConstant (name) || (global && global->isConst);
}

// A fixed value becomes a literal right here. A record with `compute` gets an instruction instead,
// so its value is found each time the code runs.
CwSLowerer::Value CwSLowerer::ReadConstant (const Constant& constant)
{
    if (!constant.record || !constant.record->compute)
    {
        const CwSValue* const value = FixedValue (constant);
        return value ? code_.Literal (*value) : code_.Nothing ();
    }
    const CwSPlace place = code_.ReserveValue ();
    code_.EmitP (CwSOp::Constant, constant.record, place);
    return code_.FromTagged (constant.type, place);
}

const CwSValue* CwSLowerer::FixedValue (const Constant& constant)
{
    if (constant.record)
        return code_.Literal (constant.record->value.Get ()).literal;
    // This comes before the library is asked for its value. Constants with a record do not need
    // it.
    ForbidInCallback (14641, {"Innerhalb von Callbacks kann nicht auf globale Konstanten von Extension-DLLs "
                              "zugegriffen werden.",
                              "Global constants of extension DLLs cannot be accessed in callbacks."});
    const auto& [library, record] = constant.ofLibrary;
    const CwSValue* const value = library->GetValue (*record);
    // The library leaves the reason for a missing value as a pending message, which is taken and
    // raised here. Callers only have to handle the null.
    if (!value)
    {
        CwSMessage message = CwSMessage::Take ();
        RaiseText (message.id, std::move (message.text));
    }
    return value;
}

// Tries the cheap cases first, which need no way: engine variables, plain locals and constants.
// Everything else, a plain global variable too, goes through Reach and is read at the end of the
// way.
CwSLowerer::Value CwSLowerer::LowerAccess (const CwSVarAccess& access, CwSPlace wanted)
{
    const CwSAccessElem& first = access.elements[0];
    if (const EngineVariable* const variable = FindEngineVariable (access))
    {
        const CwSPlace place = code_.ReserveValue ();
        code_.Emit (CwSOp::SystemGet, place, variable->number);
        return code_.FromTagged (variable->type, place);
    }
    if (access.IsPlain ())
    {
        // The local's own place is the result, without a copy. Whoever uses it later reads what
        // the variable holds then.
        if (const Variable* const local = FindLocal (first.name))
            return {local->type, local->place};
        if (const auto constant = FindConstant (first.name))
            return ReadConstant (*constant);
        // Only a constant global may be taken as a literal. An ordinary one can change while the
        // script runs, so it has to be read through the way below.
        if (const auto variable = FindVariable (first.name);
            variable && variable->global && variable->global->isConst)
        {
            CheckGlobal ();
            return {variable->type, CwSNowhere, false, &variable->global->value};
        }
    }

    Temporaries used (code_);
    code_.KeepApart (wanted);
    // Reading passes false, so that looking up a missing key does not add an entry to a map.
    const Way way = Reach (access, false);
    if (way.failed)
        return code_.Nothing ();
    // A type that is unknown counts as no number, so the result is then read as a whole value,
    // which takes two places instead of one.
    const bool isNumber = way.type && CwSIsNumber (way.type->Type ());
    // A number can go straight to the wanted place. Without keys to free, the first temporary is
    // used again; otherwise the result gets a place of its own, since those keys still occupy
    // theirs until FreeKeys.
    const CwSPlace place = isNumber && wanted != CwSNowhere ? wanted
                           : way.keys.empty ()              ? used.First ()
                                                            : code_.Reserve (isNumber ? 1 : 2);
    if (isNumber)
        code_.EmitEnd (CwSOp::GetNumber, place);
    else
        code_.Emit (CwSOp::GetValue, place);
    FreeKeys (way);
    return used.Leave (way.type, place);
}

// Callbacks may run on another thread: they see nothing that the whole script shares.
void CwSLowerer::CheckGlobal ()
{
    ForbidInCallback (14641, {"Innerhalb von Callback-Funktionen kann nicht auf globale Variablen und Konstanten "
                              "zugegriffen werden.",
                              "Global variables and constants cannot be accessed in callback functions."});
}

// ---- The way to a value

void CwSLowerer::FreeKeys (const Way& way)
{
    // Frees in the reverse order of reserving. With no keys the loop does not start, as the test
    // comes before the decrement.
    for (std::size_t i = way.keys.size (); i-- > 0;)
        code_.Free (way.keys[i]);
}

CwSLowerer::KeyKind CwSLowerer::KindOf (CwSType key) noexcept
{
    return key == CwSType::String         ? KeyKind::Text
           : key == CwSType::Float        ? KeyKind::Float
           : CwSMap::IsNumberInside (key) ? KeyKind::Number
                                          : KeyKind::Value;
}

// The key of a map with keys of just this type. A number lies behind the head of a value that has one inside.
CwSLowerer::Key CwSLowerer::LowerKey (const CwSExpr& expression, CwSType type)
{
    // The caller has made sure that the expression has just this type, so nothing is converted to
    // another key type here.
    const KeyKind kind = KindOf (type);
    const Value value = Lower (expression);
    // A bare number owns nothing, so the key's `value` stays empty and LowerKeys has nothing to
    // keep for freeing.
    if (CwSIsNumber (type))
        return {kind, kind == KeyKind::Float ? code_.AsFloat (value) : code_.AsNumber (value)};
    const Value key = code_.AsValue (value);
    // A value at place 10 has its head there and its content at 11. A key of kind Number points to
    // 11, the other kinds to 10.
    return {kind, static_cast<CwSPlace> (key.place + (kind == KeyKind::Number)), key};
}

// The keys of one element, in the form that its step takes.
CwSLowerer::Keys CwSLowerer::LowerKeys (const CwSAccessElem& element, const Type& container, Way& way)
{
    const std::size_t count = element.indices.size ();
    // Void stands for a container of which nothing useful is known. It shuts out both quick forms
    // below and leads to AtIndex.
    const CwSType code = container && !container->IsGenericContainer () ? container->Type () : CwSType::Void;
    const bool areNumbers = std::all_of (element.indices.begin (), element.indices.end (),
                                         [&] (const CwSExpr* index)
                                         { return IsSame (TypeOf (*index), CwSType::Integer); });
    // The count must fit exactly: one index on an array with two dimensions takes the general
    // form. A map is left out because its integer index is a key, not a position.
    if (areNumbers && code != CwSType::Void && code != CwSType::Map && count == CwSCountDimensions (*container))
    {
        if (count == 1)
            return {code == CwSType::Array ? CwSOp::AtArray : CwSOp::AtList,
                    code_.AsNumber (Lower (*element.indices[0]))};
        if (count == 2 && code == CwSType::Array)
        {
            const CwSPlace row = code_.AsNumber (Lower (*element.indices[0]));
            return {CwSOp::AtGrid, row, code_.AsNumber (Lower (*element.indices[1]))};
        }
        // The instruction gets only the first place, so the indexes must lie side by side: three
        // of them from place 20 are in 20, 21 and 22. A table with two indexes comes here as well.
        const CwSPlace place = code_.Reserve (count);
        for (std::size_t k = 0; k < count; ++k)
            Into (*element.indices[k], CwSType::Integer, place + k);
        return {CwSOp::AtArrays, place};
    }
    if (code == CwSType::Map && count == 1 && IsSame (TypeOf (*element.indices[0]), container->GetKeyType ()))
    {
        const CwSType type = container->GetKeyType ().Type ();
        // A literal text needs no register. ToElement hands it to the step as `key`.
        if (const CwSLit* const text = type == CwSType::String ? SingleLiteral (*element.indices[0]) : nullptr)
            return {.op = CwSOp::AtMapConst, .text = LowerLiteral (*text).literal};
        const Key key = LowerKey (*element.indices[0], type);
        if (key.value.isOwned)
            way.keys.push_back (key.value);
        // The kind's number selects the instruction, counted in groups of CwSStepForms from
        // AtMapText. The order of KeyKind must therefore agree with the order of those
        // instructions; Value has AtMap.
        return {key.kind == KeyKind::Value ? CwSOp::AtMap
                                           : CwSFormOf (CwSOp::AtMapText, int (key.kind) * CwSStepForms),
                key.place};
    }
    // The general form decides at run time, so each index is stored with its type in two places:
    // two indexes from place 30 start at 30 and 32. All of them are kept in `way.keys` for
    // freeing.
    const CwSPlace place = code_.Reserve (2 * count);
    for (std::size_t k = 0; k < count; ++k)
    {
        const CwSPlace own = place + 2 * k;
        code_.PutTagged (Lower (*element.indices[k]), own);
        way.keys.push_back (code_.Temporary (std::nullopt, own));
    }
    return {CwSOp::AtIndex, place};
}

// Where the way to a value begins. Nothing when there is no such variable, which is raised.
std::optional<CwSLowerer::Value> CwSLowerer::FindStart (std::string_view name)
{
    if (const Variable* const local = FindLocal (name))
        return Value {local->type, local->place};
    if (const auto constant = FindConstant (name))
    {
        const CwSValue* const value = FixedValue (*constant);
        return value ? std::optional (Value {constant->type, CwSNowhere, false, value}) : std::nullopt;
    }
    if (const auto variable = FindVariable (name))
    {
        if (!variable->global)
            return Value {variable->type, variable->place};
        CheckGlobal ();
        // The literal here is a pointer to the global's current storage, not a fixed value. It
        // makes Reach begin with AtGlobal.
        return Value {variable->type, CwSNowhere, false, &variable->global->value};
    }
    RaiseText (14641, CuFormat ({"Undefinierte Variable \"[*]\"", "Undefined variable \"[*]\""},
                                StripStructNameSuffix (name)) +
                          machine_.WhyUnknown (name));
    return std::nullopt;
}

void CwSLowerer::ToMember (const Type& structure, std::string_view name, CwSStep& step)
{
    const int member =
        structure && structure->Type () == CwSType::Struct ? structure->Detail ().FindMember (name) : -1;
    // With a known structure the member's number is settled now. Otherwise AtName looks for the
    // name at run time, which the step finds through its access and element number.
    if (member >= 0)
    {
        step.type = *structure;
        step.member = member;
        return code_.EmitStep (CwSOp::AtMember, step);
    }
    code_.EmitP (CwSOp::AtName, &step);
    if (CwSCheck* const check = Check ())
        check->Member (structure, step);
}

void CwSLowerer::ToElement (const Type& base, const CwSAccessElem& element, const Keys& keys, CwSStep& step)
{
    step.key = keys.text;
    // This relies on the order in CwSOp: instructions from AtList on take their keys in fixed
    // places, while those before it, such as AtIndex, also need the number of indexes.
    if (keys.op >= CwSOp::AtList)
        code_.EmitStep (keys.op, step, keys.place, keys.column);
    else
        code_.EmitP (keys.op, &step, keys.place, element.indices.size ());
    // Only the general form is reported to the check. For the others, LowerKeys has already
    // compared the types of the indexes.
    if (CwSCheck* const check = keys.op == CwSOp::AtIndex ? Check () : nullptr)
    {
        std::vector<Type> types;
        for (const CwSExpr* const index : element.indices)
            types.push_back (TypeOf (*index));
        // Passing the element without its indexes gives the type of the container itself, not of
        // what the indexes lead to.
        check->Index (TypeOfElement (base, {element.name, {}}, step.element == 0), step, types);
    }
}

// Leaves the loop at the value; a map gets missing entries where `create` is set.
CwSLowerer::Way CwSLowerer::Reach (const CwSVarAccess& access, bool create)
{
    const At at (code_, access);
    // FindStart has raised the error already; `failed` tells the caller to write no read or write
    // for this access.
    const std::optional<Value> start = FindStart (access.elements[0].name);
    if (!start)
        return {.failed = true};

    // First all keys.
    const std::span<const CwSAccessElem> elements = access.elements;
    std::vector<Keys> keys (elements.size ());
    std::vector<Type> types (elements.size ()); // in front of each element
    Way way {start->type};
    // For `a.b[i]`, `types[1]` is the type of `a`, and LowerKeys gets the type of `b` as
    // container. Afterwards `way.type` is that of the element, which is what the caller receives.
    for (std::size_t i = 0; i < elements.size (); ++i)
    {
        types[i] = way.type;
        if (!elements[i].indices.empty ())
            keys[i] = LowerKeys (elements[i], TypeOfElement (way.type, {elements[i].name, {}}, i == 0), way);
        way.type = TypeOfElement (way.type, elements[i], i == 0);
    }

    // The way, now that the indexes are there.
    if (start->literal)
        code_.EmitP (CwSOp::AtGlobal, start->literal);
    else
        code_.Emit (CwSOp::AtPlace, code_.AsValue (*start).place);
    for (std::size_t i = 0; i < elements.size (); ++i)
    {
        // The instruction holds a pointer to its step, so the step is given to the emitter to
        // keep. An element with both a name and indexes gets two steps with the same number.
        const auto step = [&] () -> CwSStep& {
            return code_.Keep (CwSStep {&access, i, create});
        };
        // The member comes before its indexes: `a.b[2]` goes to `a`, then to `b`, then to the
        // element. The first name needs no step, since the way starts there.
        if (i > 0)
            ToMember (types[i], elements[i].name, step ());
        if (!elements[i].indices.empty ())
            ToElement (types[i], elements[i], keys[i], step ());
    }
    // The keys in the way still belong to the caller, who frees them after using its end, as
    // LowerAccess does with FreeKeys.
    return way;
}
