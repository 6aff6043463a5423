// Calls of built-ins, and loops over containers.
//
// A built-in finds its arguments in a row on the C++ stack. They are lent: the bits of each value, without a share in
// it, since what they stand for stays where it is until the call has ended.
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSSignature.h"
#include "script/engine/CwSLower.h"
#include "script/engine/CwSRepoLink.h"
#include "script/value/CwSArray.h"

#include <array>
#include <cstddef>
#include <vector>

namespace
{
class Arguments
{
public:
    Arguments (const CwSOperands& operands, CwSCell* frame) : count_ (operands.size ())
    {
        if (count_ > few_.size () / sizeof (CwSValue))
            many_.resize (count_ * sizeof (CwSValue));
        for (std::size_t i = 0; i < count_; ++i)
        {
            void* const place = begin () + i;
            const CwSOperand& operand = operands[i];
            switch (operand.kind)
            {
            case CwSOperand::Kind::None: new (place) CwSValue; break;
            case CwSOperand::Kind::Integer: new (place) CwSValue (CwSValue::Integer (frame[operand.place].i)); break;
            case CwSOperand::Kind::Float: new (place) CwSValue (CwSValue::Float (frame[operand.place].f)); break;
            case CwSOperand::Kind::Bool: new (place) CwSValue (CwSValue::Bool (frame[operand.place].i)); break;
            case CwSOperand::Kind::Literal: operand.literal->LendTo (place); break;
            default: reinterpret_cast<CwSValue&> (frame[operand.place]).LendTo (place);
            }
            if (operand.isWrapped)
                begin ()[i].Wrap ();
        }
    }
    Arguments (const Arguments&) = delete;
    Arguments& operator= (const Arguments&) = delete;

    CwSValue* begin () noexcept
    {
        return reinterpret_cast<CwSValue*> (many_.empty () ? few_.data () : many_.data ());
    }
    std::size_t size () const noexcept { return count_; }

private:
    std::size_t count_;
    alignas (CwSValue) std::array<std::byte, 8 * sizeof (CwSValue)> few_;
    std::vector<std::byte> many_;
};
}

bool CwSMachine::CallBuiltin (const CwSBuiltinCall& call, CwSCell* frame, CwSPlace place)
{
    return CallRecord (*call.record, call, frame, place, nullptr);
}

// The object that a method works on stays alive even if a callback of the script removes it from its container.
bool CwSMachine::CallMethod (const CwSBuiltinCall& call, CwSCell* frame, CwSPlace place, CwSValue& receiver)
{
    const CwSFuncDef* record = call.record;
    if (!record)
    {
        const CwSTypeDesc type = CwSTypeDesc::InitFromValue (receiver);
        record = CwSFindMethod (call.name, type);
        if (!record)
            return Fail (14644,
                         {"Die Methode \"[*]\" ist für Objekte vom Typ [*] nicht definiert",
                          "Method \"[*]\" is not defined for objects of type [*]"},
                         call.name, type.GetName ());
    }
    if (!IsRefTypeCode (receiver.GetType ()))
        return CallRecord (*record, call, frame, place, &receiver);
    CwSValue pinned = receiver;
    return CallRecord (*record, call, frame, place, &pinned);
}

bool CwSMachine::CallRecord (const CwSFuncDef& record, const CwSBuiltinCall& call, CwSCell* frame, CwSPlace place,
                             CwSValue* receiver)
{
    engine_.usedDriveMask = 0;
    CwSValue result;
    {
        Arguments arguments (call.operands, frame);
        std::vector<CwSValue> converted;
        CwSCall data {&engine_, receiver, arguments.begin (), arguments.size (), false, result};
        if (!call.record)
        {
            converted.assign (arguments.begin (), arguments.begin () + arguments.size ());
            if (!ConvertArguments (record, converted))
                return false;
            data.arguments = converted.data ();
            data.count = converted.size ();
        }
        CwScriptAdd& host = engine_.Host ();
        if (!host.CheckSystemAccess (record.flags & CwSFuncDef::Unrestricted, record.name) ||
            !host.CallFunction (record, data))
            return ReportNested (Here ());
    }
    for (const CwSOperand& operand : call.operands)
        if (operand.kind == CwSOperand::Kind::Owned)
            reinterpret_cast<CwSValue&> (frame[operand.place]).~CwSValue ();

    if (place == CwSNowhere)
        return true;
    // Code behind the call counts on the declared type; a function that has set nothing gives its default value.
    if (call.result.Type () != CwSType::Void && !result.HasType (call.result))
    {
        const CuMsgSuppress quiet;
        if (result.GetType () == CwSType::Void || !CwSValue::ConvertToType (0, result, call.result))
            result.InitFromType (call.result);
    }
    if (CwSIsNumber (call.result.Type ()))
        frame[place].i = result.GetInteger ();
    else
        new (frame + place) CwSValue (std::move (result));
    return true;
}

// For a method that could not be known before.
bool CwSMachine::ConvertArguments (const CwSFuncDef& record, std::vector<CwSValue>& arguments)
{
    const CwSSignature& signature = CwSSignature::Of (record);
    const std::size_t count = signature.params.size ();
    if (arguments.size () > count && !signature.isOpen)
        return count == 1 ? Fail (14647,
                                  {"Die Funktion \"[*]\" erwartet einen Parameter",
                                   "The function \"[*]\" expects one parameter"},
                                  record.name)
                          : Fail (14647,
                                  {"Die Funktion \"[*]\" erwartet [*] Parameter",
                                   "The function \"[*]\" expects [*] parameters"},
                                  record.name, count);
    arguments.resize (std::max (arguments.size (), count));
    for (std::size_t i = 0; i < count; ++i)
    {
        const CwSParam& parameter = signature.params[i];
        if (!arguments[i].IsGiven () && !parameter.isMandatory)
            continue;
        const bool converted = arguments[i].IsGiven ()
                                   ? Convert (arguments[i], {parameter.type, {}})
                                   : Fail (14647, {"Bitte geben Sie einen Wert für den Parameter an.",
                                                   "Please specify a value for the parameter."});
        if (!converted)
            return CuFail (0,
                           {"Parameter #[*] der Funktion \"[*]\" hat einen ungültigen Wert:",
                            "Parameter #[*] of function \"[*]\" has an invalid value:"},
                           i + 1, record.name);
    }
    return true;
}

// ---- FOR EACH: `position` holds how far the loop is, the cell behind it how many elements there were

bool CwSMachine::EachStart (const CwSEach& each, CwSValue& container, CwSCell* position)
{
    container.UnwrapAll ();
    const CwSType type = container.GetType ();
    if (type != CwSType::Tree && each.hasStartNode)
        return Fail (14649, {"STARTNODE kann nur bei Iterationen über einen Baum verwendet werden.",
                             "STARTNODE can only be used in iterations over a tree."});
    if (each.isRepository)
    {
        position[0].i = 0;
        return container.Get<CwSRepoLink> ().CheckRepository () || ReportNested (Here ());
    }
    CwSTypeDesc element = CwSType::Integer;
    switch (type)
    {
    case CwSType::Tree:
        if (each.variable.Type () != CwSType::Integer)
            return Fail (14649, {"FOR EACH mit einem Baum benötigt eine Ganzzahl als Kontrollvariable.",
                                 "FOR EACH with a tree requires an integer as control variable."});
        return each.hasStartNode || Fail (14649, {"FOR EACH mit einem Baum benötigt einen Startknoten.",
                                                  "FOR EACH with a tree requires a start node."});
    case CwSType::Array:
        position[1].i = container.Get<CwSArray> ().GetCount ();
        element = container.Get<CwSArray> ().GetElementType ();
        break;
    case CwSType::List:
    case CwSType::ValueList:
        position[1].i = container.Get<CwSList> ().GetCount ();
        element = container.Get<CwSList> ().GetElementType ();
        break;
    case CwSType::Table:
        position[1].i = container.Get<CwSTable> ().GetRowCount () * container.Get<CwSTable> ().GetColumnCount ();
        element = container.Get<CwSTable> ().GetElementType ();
        break;
    case CwSType::Map:
    {
        CwSMap& map = container.Get<CwSMap> ();
        element = map.GetKeyType ();
        CwSValue walk;
        walk.Create<CwSMap::Walk> (map);
        container = std::move (walk);
        break;
    }
    default:
        return Fail (14649, {"FOR EACH kann nur auf Container-Werte angewendet werden.",
                             "FOR EACH can be used only on container values."});
    }
    position[0].i = 0;
    if (type == CwSType::ValueList || element.IsIdentical (each.variable))
        return true;
    CwSValue sample = CwSValue::Default (element);
    return Convert (sample, {each.variable, {}});
}

CwSMachine::EachResult CwSMachine::EachNext (CwSValue& container, CwSCell* position, CwSCell* target)
{
    const auto give = [&] (const CwSValue& value)
    {
        new (target) CwSValue (value);
        return EachResult::Found;
    };
    const std::int64_t at = position[0].i;
    switch (container.GetType ())
    {
    case CwSType::Hidden:
    {
        const CwSMap::Entry* const entry = container.Get<CwSMap::Walk> ().Next ();
        return entry ? give (entry->key) : EachResult::End;
    }
    case CwSType::RepoLink:
        return container.Get<CwSRepoLink> ().MoveOn (position[0].i) ? EachResult::Found : EachResult::End;
    case CwSType::Tree: return EachResult::End;
    case CwSType::Array:
        if (at >= position[1].i)
            return EachResult::End;
        ++position[0].i;
        return give (*container.Get<CwSArray> ().Find (at));
    default: break;
    }
    if (at >= position[1].i)
        return EachResult::End;
    ++position[0].i;
    CwSValue* const element =
        container.Is (CwSType::Table)
            ? container.Get<CwSTable> ().GetCellAddress (at / container.Get<CwSTable> ().GetColumnCount (),
                                                         at % container.Get<CwSTable> ().GetColumnCount ())
            : container.Get<CwSList> ().GetValueAddress (at);
    if (element)
        return give (*element);
    ReportNested (Here ());
    return EachResult::Failed;
}
