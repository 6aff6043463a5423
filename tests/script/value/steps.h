// Methods called one after the other on one value, as a script does it.
#pragma once

#include "values.h"

#include "script/catalogue/CwSBuiltins.h"

#include <initializer_list>
#include <vector>

// Converts implicitly, so that a step can list plain literals and handles. The overloads for const
// char* and int are needed: a pointer would otherwise turn into a bool, and an int would fit
// std::int64_t and bool equally well.
struct Argument
{
    Argument (CwSValue value) : value (std::move (value)) {}
    Argument (const char* text) : value (CwSValue::String (text)) {}
    Argument (const std::string& text) : value (CwSValue::String (text)) {}
    Argument (std::int64_t number) : value (CwSValue::Integer (number)) {}
    Argument (int number) : Argument (std::int64_t {number}) {}
    Argument (bool flag) : value (CwSValue::Bool (flag)) {}

    CwSValue value;
};

struct Step
{
    CwSFunction* method;
    std::vector<Argument> arguments;
    std::string result; // its text, or the messages of a failure; empty for none
};

// The method gets the values in an array of their own but works on the caller's receiver; a Void
// result becomes an empty text.
inline std::string callMethod (CwSFunction* method, CwSValue& receiver, const std::vector<Argument>& given)
{
    std::vector<CwSValue> arguments;
    for (const Argument& argument : given)
        arguments.push_back (argument.value);
    CwSValue result;
    CwSCall call {nullptr, &receiver, arguments.data (), arguments.size (), false, result};
    if (!method (call))
        return takeMessages ();
    EXPECT_EQ (takeMessages (), "");
    return result.GetType () == CwSType::Void ? "" : textOf (result);
}

// Each step sees what the earlier ones did to receiver, and a wrong result does not stop the rest.
inline void runSteps (CwSValue& receiver, std::initializer_list<Step> steps)
{
    for (const Step& step : steps)
        EXPECT_EQ (callMethod (step.method, receiver, step.arguments), step.result)
            << "step " << &step - steps.begin ();
}
