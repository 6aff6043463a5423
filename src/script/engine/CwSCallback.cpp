// Calls from built-ins back into the script.
//
// The arguments are there already, as values. They get their declared types and go to the places where the function
// expects them; the rest is done by the loop as for any call.
#include "base/CuStr.h"
#include "script/engine/CwSMachine.h"
#include "script/value/CwSList.h"

namespace
{
std::string shownName (const CwSScriptFunction& function)
{
    return std::string (StripStructNameSuffix (function.node->name));
}
}

CwSOuterCall::CwSOuterCall (CwSMachine& machine, const CwSScriptFunction& function, std::size_t arguments)
    : machine_ (machine),
      function_ (function),
      frame_ (machine.FreePlace ()),
      count_ (arguments),
      fits_ (arguments <= function.node->parameters.size ())
{
    const auto parameters = function.node->parameters;
    converted_.resize (parameters.size ());
    body_.cells = function.cells + 2;
    for (std::size_t i = 0; i < parameters.size (); ++i)
    {
        fits_ = fits_ && (i < count_ || parameters[i]->value);
        types_.push_back (parameters[i]->type);
        Emit (CwSIsNumber (types_[i].Type ()) ? CwSOp::Nop : CwSOp::CopyK, function.parameters[i]).p = &converted_[i];
    }
    // Numbers are put to their places before the call begins, so the code starts behind them.
    while (body_.start < body_.code.size () && body_.code[body_.start].op == CwSOp::Nop)
        ++body_.start;
    if (function.given != CwSNowhere)
        for (std::size_t i = 0; i < parameters.size (); i += 64)
            Emit (CwSOp::LoadK, function.given + i / 64).k = count_ >= i + 64 ? -1
                                                             : count_ <= i    ? 0
                                                                           : (std::int64_t (1) << (count_ - i)) - 1;
    Emit (CwSOp::Call).p = &function;
    const CwSType result = function.node->result.Type ();
    if (result == CwSType::Void)
        Emit (CwSOp::CopyK).p = &body_.literals.emplace_back ();
    Emit (CwSOp::Exit).b = CwSIsNumber (result) ? static_cast<CwSPlace> (result) : 0;
}

CwSInstruction& CwSOuterCall::Emit (CwSOp op, CwSPlace a)
{
    body_.nodes.push_back (nullptr);
    body_.held.push_back (-1);
    return body_.code.emplace_back (CwSInstruction {op, a, 0, 0, {}});
}

// An argument that does not have the type of its parameter. Null after a message.
const CwSValue* CwSOuterCall::Converted (std::size_t argument, const CwSValue& value)
{
    converted_[argument] = value;
    if (machine_.Convert (converted_[argument], {types_[argument], {}}))
        return &converted_[argument];
    CuFail (0,
            {"Parameter #[*] der Funktion \"[*]\" hat einen ungültigen Wert:",
             "Parameter #[*] of function \"[*]\" has an invalid value:"},
            argument + 1, shownName (function_));
    return nullptr;
}

bool CwSOuterCall::FailCount ()
{
    return machine_.Report (14648,
                            types_.size () == 1 ? CuFormat ({"Die Funktion \"[*]\" erwartet einen Parameter",
                                                             "The function \"[*]\" expects one parameter"},
                                                            shownName (function_))
                                                : CuFormat ({"Die Funktion \"[*]\" erwartet [*] Parameter",
                                                             "The function \"[*]\" expects [*] parameters"},
                                                            shownName (function_), types_.size ()),
                            nullptr, false);
}

bool CwSOuterCall::Call (const CwSValue* const* arguments, CwSValue& result)
{
    if (!fits_) [[unlikely]]
        return FailCount ();
    CwSInstruction* place = body_.code.data ();
    for (std::size_t i = 0; i < count_; ++i, ++place)
    {
        const CwSValue* value = arguments[i];
        if (!value->HasType (types_[i])) [[unlikely]]
        {
            value = Converted (i, *value);
            if (!value)
                return false;
        }
        if (place->op == CwSOp::Nop)
            frame_[place->a].i = value->GetInteger ();
        else
            place->p = value;
    }
    const bool ok = machine_.Execute (body_, frame_, &result);
    machine_.engine_.inCallback_ = false;
    return ok;
}

bool CwSMachine::Call (const CwSScriptFunction& function, std::span<const CwSValue> arguments, CwSValue& result)
{
    std::vector<const CwSValue*> places;
    for (const CwSValue& argument : arguments)
        places.push_back (&argument);
    return CwSOuterCall (*this, function, places.size ()).Call (places.data (), result);
}

// ---- LIST.Sort

class CwSMachine::SortOrder : public CwSList::SortCB
{
public:
    SortOrder (CwSMachine& machine, const CwSScriptFunction& function)
        : machine_ (machine), function_ (function), call_ (machine, function, 2)
    {
    }

    bool Compare (const CwSValue& first, const CwSValue& second, int& order) override
    {
        const CwSValue* const arguments[] {&first, &second};
        CwSValue result;
        if (call_.Call (arguments, result) && !machine_.engine_.endRequested_ &&
            (result.Is (CwSType::Integer) || machine_.Convert (result, {CwSType::Integer, {}})))
        {
            // Only the sign counts: the difference of two file sizes may be too long for an int.
            order = (result.GetInteger () > 0) - (result.GetInteger () < 0);
            return true;
        }
        return Fail ();
    }

    static std::unique_ptr<CwSList::SortCB> Find (CwScript& engine, std::string_view name)
    {
        const CwSScriptFunction* const function = engine.machine_->FindFunction (name);
        if (function && function->node->isCallback)
            return std::make_unique<SortOrder> (*engine.machine_, *function);
        if (function)
            CuFail (14688,
                    {"Bei der Funktion \"[*]\" handelt es sich nicht um einen Callback.",
                     "Function \"[*]\" is not a callback."},
                    name);
        else
            CuFail (14688, {"Unbekannte Funktion \"[*]\"", "Undefined function \"[*]\""}, name);
        return nullptr;
    }

private:
    [[gnu::cold]] bool Fail () const
    {
        return CuFail (0,
                       {"Beim Aufruf des Callbacks \"[*]\" ist ein Fehler aufgetreten:",
                        "An error occurred when calling the callback \"[*]\":"},
                       shownName (function_));
    }

    CwSMachine& machine_;
    const CwSScriptFunction& function_;
    CwSOuterCall call_;
};

const bool CwSMachine::isKnownToLists = (CwSList::SortCB::find = SortOrder::Find, true);
