// What the tests of values share.
#pragma once

#include "report/CuMsgSink.h"
#include "script/value/CwSValue.h"

#include <gtest/gtest.h>

#include <ostream>
#include <string>
#include <string_view>

inline CwSTypeDesc typeOf (std::string_view code)
{
    return CwSTypeDesc::InitFromCode (code).value ();
}

// A value from a type code and its text, as stored files and structures hold it.
inline CwSValue valueOf (std::string_view code, std::string_view text)
{
    CwSValue value = CwSValue::String (text);
    EXPECT_TRUE (CwSValue::ConvertToType (ConvParseText, value, typeOf (code))) << code << ' ' << text;
    return value;
}

inline std::string textOf (CwSValue value)
{
    EXPECT_TRUE (CwSValue::ConvertToType (0, value, CwSType::String));
    return std::string (value.GetString ());
}

// The messages of this thread since the last call, newest first.
inline std::string takeMessages ()
{
    std::string text (CuThreadContext::Get ().details.Peek ());
    CuMsgSink::ClearError ();
    while (!text.empty () && text.back () == '\n')
        text.pop_back ();
    return text;
}
