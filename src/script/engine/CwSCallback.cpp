// Calls from built-ins back into the script.
//
// A built-in that has many questions for a function, as a sort has, does not enter and leave the loop for each of them.
// The outer call starts a run whose code is a loop itself: call the function, then ask the built-in for the next
// arguments.
#include "base/CuStr.h"
#include "script/engine/CwSCallTexts.h"
#include "script/engine/CwSMachine.h"
#include "script/value/CwSList.h"
#include "script/value/CwSSortSteps.h"

#include <algorithm>
#include <utility>

namespace
{
std::string shownName (const CwSScriptFunction& function)
{
    return std::string (StripStructNameSuffix (function.node->name));
}

// A number is written as a bare integer, while any other value is constructed in the cell. The
// cell must therefore hold no live value beforehand, and whoever gives up such a cell has to
// destroy the value in it, but not a number.
void place (CwSCell* cell, CwSTypeDesc type, const CwSValue& value) noexcept
{
    if (CwSIsNumber (type.Type ()))
        cell->i = value.GetInteger ();
    else
        new (cell) CwSValue (value);
}

// Calls the function for as long as the built-in has arguments for it.
std::unique_ptr<CwSBody> codeOf (const CwSScriptFunction& function)
{
    auto body = std::make_unique<CwSBody> ();
    body->code = {{.op = CwSOp::Call, .p = &function},
                  {.op = CwSOp::Ask, .a = 1},
                  {.op = CwSOp::Exit, .b = static_cast<CwSPlace> (CwSType::Integer)}}; // which nobody takes
    // The tables run parallel to the code, with one entry for each instruction; -1 in held means
    // that the instruction has no holders.
    body->nodes.resize (body->code.size ());
    body->held.resize (body->code.size (), -1);
    // The run begins at Ask, not at Call, so that Next can put the first arguments into the frame
    // before the function is called.
    body->start = 1;
    body->cells = function.parametersEnd + 2u;
    // The function lets go of its arguments, unless it is not even entered.
    for (CwSPlace value = function.valuesFrom; value < function.parametersEnd; value += 2)
    {
        // The holders form a chain: each new one keeps the former head, and held[0] then points to
        // the new one. With valuesFrom 4 and parametersEnd 8 the entries are {4, -1} and {6, 0},
        // and held[0] ends as 1.
        body->holders.push_back ({value, body->held[0]});
        body->held[0] = static_cast<std::int32_t> (body->holders.size () - 1);
    }
    return body;
}
}

CwSOuterCall::CwSOuterCall (CwSMachine& machine, const CwSScriptFunction& function, std::size_t arguments)
    : machine_ (machine), function_ (function), count_ (arguments)
{
    // The code is built at the first call from a built-in and then kept with the function. It does
    // not depend on the number of arguments, so later calls with another count can use it too.
    if (!function.outerCall)
        function.outerCall = codeOf (function);
}

bool CwSOuterCall::Run ()
{
    const auto parameters = function_.node->parameters;
    const auto isOptional = [] (const CwSVarDecl* parameter) { return parameter->value != nullptr; };
    // Too many arguments fail, and so does a left-out parameter without a default value. With two
    // arguments for three parameters, the third needs a default. The size is compared first
    // because subspan must not start behind the end.
    if (count_ > parameters.size () || !std::ranges::all_of (parameters.subspan (count_), isOptional)) [[unlikely]]
        return FailCount ();
    const bool ok = machine_.Execute (*function_.outerCall, machine_.FreePlace (), nullptr, this);
    machine_.engine_.inCallback_ = false;
    return ok;
}

// The parameters that get no value: they count as left out.
void CwSOuterCall::PutRest (CwSCell* frame) noexcept
{
    const std::size_t count = function_.parameters.size ();
    // Number parameters lie below valuesFrom and need no construction. The others get an empty
    // value, because the function will let go of them like of any argument.
    for (std::size_t i = count_; i < count; ++i)
        if (function_.parameters[i] >= function_.valuesFrom)
            new (frame + function_.parameters[i]) CwSValue;
    // One bit for each parameter says whether it was given, 64 to a cell. With 66 arguments for 70
    // parameters the first cell becomes -1 and the second 3. A full cell is a case of its own,
    // since a shift by 64 is not defined.
    for (std::size_t i = 0; i < count; i += 64)
        frame[function_.given + i / 64].i = count_ >= i + 64 ? -1
                                            : count_ <= i    ? 0
                                                             : (std::int64_t (1) << (count_ - i)) - 1;
    // An argument can be passed and still count as left out: index 66 clears bit 2 of the second
    // cell.
    for (const std::size_t i : leftOut_)
        frame[function_.given + i / 64].i &= ~(std::int64_t (1) << i % 64);
    // The same object serves the next call of the run, whose arguments are judged anew.
    leftOut_.clear ();
}

bool CwSOuterCall::FailCount ()
{
    const std::size_t count = function_.node->parameters.size ();
    return machine_.Report (14648,
                            count == 1 ? CuFormat (CwSOneParameter, shownName (function_))
                                       : CuFormat (CwSManyParameters, shownName (function_), count),
                            nullptr, false);
}

// Arguments must be put in order from 0 on, because PutConverted destroys those before the one
// that fails. A value of the right type is placed without the extra copy that PutConverted takes
// for its conversion.
bool CwSOuterCall::Put (CwSCell* frame, std::size_t argument, const CwSValue& value)
{
    const CwSTypeDesc type = function_.node->parameters[argument]->type;
    if (!value.HasType (type)) [[unlikely]]
        return PutConverted (frame, argument, value);
    place (frame + function_.parameters[argument], type, value);
    return true;
}

bool CwSOuterCall::PutConverted (CwSCell* frame, std::size_t argument, CwSValue value)
{
    const CwSTypeDesc type = function_.node->parameters[argument]->type;
    // A value that is not given is left unconverted where the parameter has a default. It is still
    // placed below, so the cell is filled, and PutRest clears its bit.
    if (!value.IsGiven () && function_.node->parameters[argument]->value)
        leftOut_.push_back (argument);
    else if (!Convert (value, type))
    {
        CuFail (0, CwSBadParameter, argument + 1, shownName (function_));
        // The function will not be entered, so it cannot let go of the arguments already placed.
        // For a failure at index 2 the loop visits 1 and 0; the failed one was not placed yet.
        while (argument-- > 0)
            if (!CwSIsNumber (function_.node->parameters[argument]->type.Type ()))
                reinterpret_cast<CwSValue&> (frame[function_.parameters[argument]]).~CwSValue ();
        return false;
    }
    place (frame + function_.parameters[argument], type, value);
    return true;
}

CwSValue CwSOuterCall::Result (CwSCell* frame) const
{
    CwSValue result;
    // A number is passed on together with its declared type, any other result with Void. A
    // function without a result yields the empty value.
    if (const CwSType type = function_.node->result.Type (); type != CwSType::Void)
        CwSMachine::Give (frame, CwSIsNumber (type) ? type : CwSType::Void, &result);
    return result;
}

// An error in it has no place of its own: that of the built-in which calls is named anyway.
bool CwSOuterCall::Convert (CwSValue& value, CwSTypeDesc type)
{
    return CwSValue::ConvertToType (0, value, type) || machine_.ReportNested (nullptr, CwSNotAssigned);
}

// ---- A single call

bool CwSMachine::Call (const CwSScriptFunction& function, std::span<const CwSValue> arguments, CwSValue& result)
{
    // Next is asked twice here: first it puts the arguments, then it fetches the result and ends
    // the run. It returns false both at the regular end and when an argument does not fit, so
    // hasFailed_ has to tell the two apart for Call.
    class Once : public CwSOuterCall
    {
    public:
        Once (CwSMachine& machine, const CwSScriptFunction& function, std::span<const CwSValue> arguments,
              CwSValue& result)
            : CwSOuterCall (machine, function, arguments.size ()), arguments_ (arguments), result_ (result)
        {
        }

        bool Call () { return Run () && !hasFailed_; }

    private:
        bool Next (CwSCell* frame) override
        {
            if (std::exchange (isCalled_, true))
            {
                result_ = Result (frame);
                return false;
            }
            for (std::size_t i = 0; i < arguments_.size () && !hasFailed_; ++i)
                hasFailed_ = !Put (frame, i, arguments_[i]);
            return !hasFailed_;
        }

        const std::span<const CwSValue> arguments_;
        CwSValue& result_;
        bool isCalled_ = false, hasFailed_ = false;
    };
    return Once (*this, function, arguments, result).Call ();
}

// ---- LIST.Sort

namespace
{
// Answers the questions of a sort, as many as possible within one run: Next hands over the result
// for the last pair and puts the next pair into the frame.
class SortOrder : private CwSOuterCall, public CwSList::SortCB
{
public:
    SortOrder (CwSMachine& machine, const CwSScriptFunction& function) : CwSOuterCall (machine, function, 2) {}

    void Answer (CwSSortSteps& steps) override
    {
        steps_ = &steps;
        // With fewer than two parameters a place stays 0, but Run then fails on the count before
        // Next could use it.
        for (std::size_t i = 0; i < 2 && i < function_.parameters.size (); ++i)
            places_[i] = function_.parameters[i];
        // Numbers can go straight into the cells if their type is that of all parameters, optional
        // further ones included. Otherwise Put converts them one by one.
        areNumbers_ = steps.AreNumbers () &&
                      std::ranges::all_of (function_.node->parameters, [&] (const CwSVarDecl* parameter)
                                           { return steps.ValueOf (steps.First ()).HasType (parameter->type); });
        while (steps.IsAsking ())
        {
            // What goes wrong for one pair mostly does so for the next: it is said once.
            std::optional<CuMsgSuppress> quiet;
            if (steps.HasFailed ())
                quiet.emplace ();
            // A new run has no result in its frame yet, so its first Next must not look for one.
            hasAsked_ = false;
            Run ();
            // Run's return value is not needed: if a question is still open after it, something
            // went wrong.
            if (!steps.IsAsking ())
                break;
            CuFail (0,
                    {"Beim Aufruf des Callbacks \"[*]\" ist ein Fehler aufgetreten:",
                     "An error occurred when calling the callback \"[*]\":"},
                    shownName (function_));
            if (machine_.Engine ().HasEnded ())
                steps.Stop ();
            else
                steps.Fail ();
        }
    }

private:
    // Ends the run with the question open when it has failed.
    bool Next (CwSCell* frame) override
    {
        // False from TakeAnswer means either that the sort has no more questions or that the
        // result could not be used. Answer tells them apart by whether a question is still open.
        if (std::exchange (hasAsked_, true) && !TakeAnswer (frame))
            return false;
        const CwSSortSteps::Element &first = steps_->First (), &second = steps_->Second ();
        if (!steps_->AreNumbers ())
            return Put (frame, 0, *first.value) && Put (frame, 1, *second.value);
        if (!areNumbers_)
            return Put (frame, 0, steps_->ValueOf (first)) && Put (frame, 1, steps_->ValueOf (second));
        frame[places_[0]].i = first.number;
        frame[places_[1]].i = second.number;
        return true;
    }

    bool TakeAnswer (CwSCell* frame)
    {
        if (function_.node->result.Type () == CwSType::Integer) [[likely]]
            return steps_->Answer (frame->i);
        CwSValue result = Result (frame);
        // If the conversion fails, the steps get no answer, which keeps the question open and so
        // marks the failure.
        return Convert (result, CwSType::Integer) && steps_->Answer (result.GetInteger ());
    }

    CwSSortSteps* steps_ = nullptr;
    CwSPlace places_[2] {};
    bool areNumbers_ = false, hasAsked_ = false;
};
}

// An unknown function, or one not declared as a callback, fails before the list is touched.
bool CwScript::SortList (CwSList& list, bool ascending, std::string_view callback)
{
    const CwSScriptFunction* const function = FindFunction (callback);
    if (!function)
        return CuFail (14688, CwSUndefinedFunction, callback);
    if (!function->node->isCallback)
        return CuFail (14688, CwSNoCallback, callback);
    SortOrder order (*machine_, *function);
    return list.Sort (ascending, &order);
}
