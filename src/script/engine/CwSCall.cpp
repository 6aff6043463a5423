// Calls of built-ins, and loops over containers.
//
// A built-in finds its arguments in a row on the C++ stack. They are lent: the bits of each value, without a share in
// it, since what they stand for stays where it is until the call has ended.
#include "script/catalogue/CwSCatalogue.h"
#include "script/catalogue/CwSSignature.h"
#include "script/engine/CwSLower.h"
#include "script/engine/CwSRepoLink.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSPiece.h"
#include "script/value/CwSTable.h"
#include "script/value/CwSTree.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <vector>

namespace
{
// Builds one argument in raw memory. A kind that is left out becomes an empty value, so the row
// keeps one place for each operand.
void lend (const CwSOperand& operand, CwSCell* frame, CwSValue* place)
{
    using Kind = CwSOperand::Kind;
    const CwSCell& cell = frame[operand.place];
    // This counts on the order of Kind: from Value on, the operand is a finished CwSValue, either
    // the literal or two cells of the frame. The kinds before it are bare cells that first need a
    // tag.
    if (operand.kind >= Kind::Value)
        (operand.literal ? *operand.literal : reinterpret_cast<const CwSValue&> (cell)).LendTo (place);
    else if (operand.kind == Kind::Integer)
        new (place) CwSValue (CwSValue::Integer (cell.i));
    else if (operand.kind == Kind::None)
        new (place) CwSValue;
    else
        new (place) CwSValue (operand.kind == Kind::Float ? CwSValue::Float (cell.f) : CwSValue::Bool (cell.i));
    if (operand.isWrapped && !place->IsAny ()) // what another call has returned may be one already
        place->Wrap ();
}

// Unsigned on purpose: a position of 0 less 1 becomes a huge number, so one comparison with the
// upper end refuses it as well.
std::uint64_t numberOf (const CwSOperand& operand, const CwSCell* frame) noexcept
{
    return static_cast<std::uint64_t> (operand.literal ? operand.literal->GetInteger () : frame[operand.place].i);
}
}

// Lends the operands, calls the function, releases the operands that the instruction owns and
// stores the result. When the call fails, nothing is released or written here: the owned operands
// stay in the frame.
bool CwSMachine::CallBuiltin (const CwSBuiltinCall& call, CwSCell* frame, CwSPlace place, const CwSFuncDef* record,
                              CwSValue* receiver)
{
    constexpr std::size_t few = 8;
    alignas (CwSValue) std::byte room[few * sizeof (CwSValue)];
    std::unique_ptr<std::byte[]> more;
    const std::size_t count = call.operands.size ();
    if (count > few) [[unlikely]]
        more = std::make_unique<std::byte[]> (count * sizeof (CwSValue));
    // The row is bare memory in which no destructor runs. That suits lent bits, since destroying
    // them would give back a share that was never taken.
    CwSValue* const arguments = reinterpret_cast<CwSValue*> (more ? more.get () : room);
    for (std::size_t i = 0; i < count; ++i)
        lend (call.operands[i], frame, arguments + i);

    engine_.usedDriveMask = 0;
    CwSValue result;
    CwSCall data {&engine_, receiver, arguments, count, false, result};
    // Without a record in the call, the method was found only now from its receiver. Its arguments
    // have not been matched to parameters yet, which CallConverted does first.
    if (!(call.isPrivileged ? CallPrivileged (*record, data)
          : call.record     ? CallRecord (*record, data)
                            : CallConverted (*record, data, call.names)))
        return false;
    // This has to come before the result is stored: if the result goes to the place of an owned
    // operand, the loop would otherwise destroy the result.
    for (const CwSOperand& operand : call.operands)
        if (operand.kind == CwSOperand::Kind::Owned)
            reinterpret_cast<CwSValue&> (frame[operand.place]).~CwSValue ();

    if (place == CwSNowhere)
        return true;
    // The type code decides for simple values. A container also has its full type compared,
    // because a list of the wrong element type would carry the right code.
    if (call.resultCode != CwSType::Void &&
        (!result.Is (call.resultCode) || (IsContainerTypeCode (call.resultCode) && !result.HasType (call.result))))
        [[unlikely]]
        FitResult (result, call.result);
    if (CwSIsNumber (call.resultCode))
        frame[place].i = result.GetInteger ();
    else
        new (frame + place) CwSValue (std::move (result));
    return true;
}

// What Left and Mid give for positions inside the text. False, with nothing done, where the call itself has to look.
bool CwSMachine::CutPiece (const CwSBuiltinCall& call, CwSCell* frame, CwSPlace result)
{
    const CwSOperands& operands = call.operands;
    const auto positionAt = [&] (std::size_t i) { return numberOf (operands[i], frame); };
    CwSValue& place = reinterpret_cast<CwSValue&> (frame[operands[0].place]);
    const CwSValue& source = operands[0].literal ? *operands[0].literal : place;
    const std::string_view text = source.GetString ();

    // The first letter tells the two forms apart: with 'L' the operands are text and count,
    // otherwise text, position and count.
    const bool isLeft = call.record->name[0] == 'L';
    // Positions count from 1. For "abcdef" with position 3 and count 2, the start is 2 and the
    // piece is "cd".
    const std::uint64_t start = isLeft ? 0 : positionAt (1) - 1;
    const std::size_t length = isLeft ? 1 : 2;
    const std::uint64_t wanted = length < operands.size () && operands[length].kind != CwSOperand::Kind::None
                                     ? positionAt (length)
                                     : text.size ();
    // A negative count is huge as unsigned and fails the second test, which also keeps start +
    // wanted from wrapping round. A start exactly at the end passes and gives an empty piece.
    if (start > text.size () || wanted > 0xFFFFFFFF || CwSIsNearOther (source.GetText (), start) ||
        CwSIsNearOther (source.GetText (), start + wanted))
        return false;
    // A count that reaches past the end is cut down by substr: from start 4 in six characters, a
    // count of 5 gives two.
    const std::string_view piece = text.substr (start, wanted);
    // The piece is still a view into the source, so the new value must be made before the operand
    // is released. Where nothing is cut off, the source value itself is taken.
    CwSValue cut = piece.size () == text.size () ? source : CwSPieceOf (piece);
    if (operands[0].kind == CwSOperand::Kind::Owned)
        place.~CwSValue ();
    new (frame + result) CwSValue (std::move (cut));
    return true;
}

// False, with nothing done, where the list has no such element. What goes with it may hold the last share in the list.
bool CwSMachine::RemoveElement (const CwSBuiltinCall& call, const CwSCell* frame, CwSValue& list)
{
    // Position 0 wraps round to the largest number and is refused below, like one behind the end.
    const std::uint64_t position = numberOf (call.operands[0], frame) - 1;
    if (std::cmp_greater_equal (position, list.Get<CwSList> ().GetCount ()))
        return false;
    const CwSValue pinned = list;
    return pinned.Get<CwSList> ().Remove (static_cast<std::int64_t> (position));
}

bool CwSMachine::CallRecord (const CwSFuncDef& record, CwSCall& call)
{
    CwScriptAdd& host = engine_.Host ();
    // A refused access skips both attempts and goes straight to ReportNested. CallAgainByService
    // gets its turn only after CallFunction has failed.
    return (host.CheckSystemAccess (record.flags & CwSFuncDef::Unrestricted, record.name) &&
            (host.CallFunction (record, call) || CallAgainByService (record, call))) ||
           ReportNested (Here ());
}

// Code behind a call counts on the declared type; a function that has set nothing gives its default value.
void CwSMachine::FitResult (CwSValue& result, CwSTypeDesc type)
{
    // A conversion that fails here is no error for the script, because the default value takes the
    // place of the result.
    const CuMsgSuppress quiet;
    if (result.GetType () == CwSType::Void || !CwSValue::ConvertToType (0, result, type))
        result.InitFromType (type);
}

// The script ends between a call and what would have used its result. The tables still list the arguments, which are
// gone.
void CwSMachine::DropResult (const CwSBuiltinCall& call, CwSCell* frame, CwSPlace place) noexcept
{
    // The result goes first: if it lies in the place of an owned operand, clearing that cell
    // beforehand would lose it. A number has nothing to release.
    if (place != CwSNowhere && !CwSIsNumber (call.resultCode))
        reinterpret_cast<CwSValue&> (frame[place]).~CwSValue ();
    for (const CwSOperand& operand : call.operands)
        if (operand.kind == CwSOperand::Kind::Owned)
            frame[operand.place].i = 0;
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
            return Fail (14644, CwSUndefinedMethod, call.name, type.GetName ());
    }
    // A value that is no reference is handed over as it stands, not as a copy, so a change made by
    // the method lands in the receiver itself.
    if (!IsRefTypeCode (receiver.GetType ()))
        return CallBuiltin (call, frame, place, record, &receiver);
    CwSValue pinned = receiver;
    return CallBuiltin (call, frame, place, record, &pinned);
}

// Brings arguments to the parameters that they name.
bool CwSMachine::PlaceArguments (const CwSFuncDef& record, std::span<const std::string_view> names,
                                 std::vector<CwSValue>& arguments)
{
    // `names` runs beside `arguments`, with an empty name where an argument has none.
    const std::vector<CwSParam>& parameters = CwSSignature::Of (record).params;
    // Room for both: arguments beyond the parameters keep their places, and CallConverted decides
    // whether they are allowed.
    std::vector<CwSValue> placed (std::max (parameters.size (), names.size ()));
    for (std::size_t i = 0; i < names.size (); ++i)
    {
        // An argument without a name stays where it is. With parameters sFile and iFlags, the
        // names "iFlags", "sFile" send the first argument to place 1 and the second to place 0.
        std::size_t place = i;
        if (!names[i].empty ())
            place = std::ranges::find_if (parameters,
                                          [&] (const CwSParam& one) { return CuStrIEqual (one.name, names[i]); }) -
                    parameters.begin ();
        // An argument without a name may well stand at this index: it is the first of the further
        // ones.
        if (place == parameters.size () && !names[i].empty ())
            return Fail (14647, CwSNoSuchParameter, record.name, names[i]);
        // With an unnamed first argument and a second one named after the first parameter, both
        // want place 0, and the message speaks of parameter 1.
        if (placed[place].IsGiven ())
            return Fail (14647, CwSTakenParameter, place + 1);
        placed[place] = std::move (arguments[i]);
    }
    arguments = std::move (placed);
    return true;
}

// For a method that could not be known before: the arguments still have their own types.
bool CwSMachine::CallConverted (const CwSFuncDef& record, CwSCall& call, std::span<const std::string_view> names)
{
    // Copies, because reordering and converting must not touch the lent row or what it stands for.
    std::vector<CwSValue> arguments (call.arguments, call.arguments + call.count);
    const CwSSignature& signature = CwSSignature::Of (record);
    const std::size_t count = signature.params.size ();
    if (!names.empty () && !PlaceArguments (record, names, arguments))
        return false;
    if (arguments.size () > count && !signature.isOpen)
        return count == 1 ? Fail (14647, CwSOneParameter, record.name)
                          : Fail (14647, CwSManyParameters, record.name, count);
    // Noted before the row is lengthened, to tell an argument left out in the middle from one
    // missing at the end. With two arguments for three mandatory parameters, index 2 counts as
    // missing.
    const std::size_t places = arguments.size ();
    arguments.resize (std::max (arguments.size (), count));
    for (std::size_t i = 0; i < count; ++i)
    {
        const CwSParam& parameter = signature.params[i];
        // An optional parameter stays empty, and the function sees that it was not given.
        if (!arguments[i].IsGiven () && !parameter.isMandatory)
            continue;
        const bool converted = arguments[i].IsGiven ()
                                   ? Convert (arguments[i], {parameter.type, {}})
                                   : Fail (14647, i < places ? CwSNeededParameter : CwSMissingParameter);
        // The cause has been reported by now; this adds which parameter of which function it was.
        if (!converted)
            return CuFail (0, CwSBadParameter, i + 1, record.name);
    }
    // The call now points into the local vector, which lives until CallRecord has returned. The
    // count includes the places of omitted parameters.
    call.arguments = arguments.data ();
    call.count = arguments.size ();
    return CallRecord (record, call);
}

// ---- FOR EACH: `position` holds how far the loop is, the cell behind it how many elements there were, for a tree
// which node followed, and for a repository which one it is

constexpr std::int64_t beforeFirst = -1;

// Checks once, before the first pass, whether the loop can run at all, and prepares the two cells
// from which EachNext goes on.
bool CwSMachine::EachStart (const CwSEach& each, CwSValue& container, CwSCell* position)
{
    container.UnwrapAll ();
    const CwSType type = container.GetType ();
    if (type != CwSType::Tree && each.hasStartNode)
        return Fail (14649, {"STARTNODE kann nur bei Iterationen über einen Baum verwendet werden.",
                             "STARTNODE can only be used in iterations over a tree."});
    if (each.isRepository)
    {
        const CwSRepository* const repository = container.Get<CwSRepoLink> ().CheckRepository ();
        position[0].i = 0;
        position[1].i = reinterpret_cast<std::intptr_t> (repository);
        return repository || ReportNested (Here ());
    }
    CwSTypeDesc element = CwSType::Integer;
    switch (type)
    {
    case CwSType::Tree:
        if (each.variable.Type () != CwSType::Integer)
            return Fail (14649, {"FOR EACH mit einem Baum benötigt eine Ganzzahl als Kontrollvariable.",
                                 "FOR EACH with a tree requires an integer as control variable."});
        // The first cell is left alone, as it already holds the start node. The mark tells
        // EachNext to begin with that node and not with its sibling.
        position[1].i = beforeFirst;
        return each.hasStartNode || Fail (14649, {"FOR EACH mit einem Baum benötigt einen Startknoten.",
                                                  "FOR EACH with a tree requires a start node."});
    case CwSType::Array:
        position[1].i = container.Get<CwSArray> ().GetCount ();
        element = container.Get<CwSArray> ().GetElementType ();
        break;
    case CwSType::List:
    case CwSType::ValueList:
        position[1].i = static_cast<std::int64_t> (container.Get<CwSList> ().Values ().size ()); // read one by one
        element = container.Get<CwSList> ().GetElementType ();
        break;
    case CwSType::Table:
        // A table is walked as one row of cells: 2 rows of 3 columns make 6 passes.
        position[1].i = container.Get<CwSTable> ().GetRowCount () * container.Get<CwSTable> ().GetColumnCount ();
        element = container.Get<CwSTable> ().GetElementType ();
        break;
    case CwSType::Map:
    {
        CwSMap& map = container.Get<CwSMap> ();
        element = map.GetKeyType ();
        CwSValue walk;
        // The walk must be made before the container is overwritten, since `map` refers into it.
        // From then on the loop variable holds a walk of type Hidden, and EachNext asks that for
        // the keys.
        walk.Create<CwSMap::Walk> (map);
        container = std::move (walk);
        break;
    }
    default:
        return Fail (14649, {"FOR EACH kann nur auf Container-Werte angewendet werden.",
                             "FOR EACH can be used only on container values."});
    }
    position[0].i = 0;
    // A ValueList is let through without comparing types.
    if (type == CwSType::ValueList || element.IsIdentical (each.variable))
        return true;
    // One default value stands in for all elements: if it cannot become the type of the variable,
    // the loop fails before its first pass.
    CwSValue sample = CwSValue::Default (element);
    return Convert (sample, {each.variable, {}});
}

// Hands over one element for each call and moves the position on. Failed is returned after
// ReportNested, so the caller can tell an error from the plain end.
CwSMachine::EachResult CwSMachine::EachNext (CwSValue& container, CwSCell* position, CwSCell* target, CwSEachTo to)
{
    const auto give = [&] (const CwSValue& value)
    {
        CwSGiveElement (value, target, to);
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
    {
        const auto* const walked = reinterpret_cast<const CwSRepository*> (position[1].i);
        const auto found = container.Get<CwSRepoLink> ().MoveOn (position[0].i, walked);
        // An empty answer is an error; otherwise the value in it says whether there is another
        // line. `target` stays untouched, because the link has moved itself.
        if (found)
            return *found ? EachResult::Found : EachResult::End;
        ReportNested (Here ());
        return EachResult::Failed;
    }
    case CwSType::Tree:
    {
        // From the start node on, each with its next sibling. When the body deletes its node, the sibling that it had
        // before comes next.
        const CwSTree& tree = container.Get<CwSTree> ();
        // While the node is there, its sibling is asked for afresh, so one inserted behind it
        // during the body is visited too. If node 5 was deleted and 8 had been noted, the loop
        // goes on with 8.
        if (position[1].i != beforeFirst)
            position[0].i = tree.IsValidNode (at) ? *tree.GetNextSibling (at) : position[1].i;
        if (position[0].i == 0)
            return EachResult::End;
        // Noted before the body runs, because a deleted node can no longer be asked.
        const auto following = tree.GetNextSibling (position[0].i);
        if (!following)
        {
            ReportNested (Here ());
            return EachResult::Failed;
        }
        position[1].i = *following;
        return give (CwSValue::Integer (position[0].i));
    }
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
    // In a table of 3 columns, position 4 is row 1, column 1, both from 0. One that had no columns
    // at the start counts no cells and has ended above, before the division.
    CwSValue* const element =
        container.Is (CwSType::Table)
            ? container.Get<CwSTable> ().GetCellAddress (at / container.Get<CwSTable> ().GetColumnCount (),
                                                         at % container.Get<CwSTable> ().GetColumnCount ())
            : container.Get<CwSList> ().GetValueAddress (at);
    // The count dates from the start of the loop, and the body may have shortened the container
    // since. A null address ends the loop as failed.
    if (element)
        return give (*element);
    ReportNested (Here ());
    return EachResult::Failed;
}
