// An extension library for the tests, as its author would write one.
#include "script/extension/QtzExtension.h"

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>
#include <thread>

namespace
{
// The block comes from malloc, with one byte more for the closing zero. Nothing in this library
// frees it: it goes to whoever receives the result.
char* copyOf (const std::string& text)
{
    char* const copy = static_cast<char*> (std::malloc (text.size () + 1));
    return std::strcpy (copy, text.c_str ());
}

enum Type : std::uint16_t
{
    String = 1,
    Integer = 2,
    List = 13,
    Table = 15,
    Struct = 16,
    Any = 18
};

const QtzExtStruct structs[] = {{"SamplePair", "S'sName'I'iCount'"}};

// The last field names the exported function where it differs from the name for scripts:
// SamplePairOf leads to MakePair, and SampleForgets to SampleNothing. With null the two names are
// the same. SampleMissing is declared here without any function behind it.
const QtzExtFunction<CwSExtTypeV4> functions[] = {
    {"SampleJoin", {String}, "MS'sOne'OI'iTwo'OLiS'lsThree'", 0, nullptr},
    {"SamplePairOf", {Struct, "SamplePair"}, "MS'sName'", 0, "MakePair"},
    {"SampleAny", {Any}, "", 0, nullptr},
    {"SampleTable", {Table, nullptr, String}, "", 0, nullptr}, // of as many columns as it has
    {"SampleNothing", {}, "", 0x10, nullptr}, // would be allowed everywhere
    {"SampleFails", {Integer}, "OS'sText'", 0, nullptr},
    {"SampleForgets", {String}, "", 0, "SampleNothing"},
    {"SampleMissing", {}, "", 0, nullptr},
    {"SampleServes", {}, "", 0, nullptr},
    {"SampleLog", {}, "MS'sText'", 0, nullptr},
};

// As with the functions, the last field can name another export, here GetList. SampleGone has none
// at all.
const QtzExtConstant<CwSExtTypeV4> constants[] = {{"SampleNumber", {Integer}, nullptr},
                                                  {"SampleList", {List, nullptr, String}, "GetList"},
                                                  {"SampleGone", {String}, nullptr}};

// Its address goes out in info, and SampleJoin adds the present value to its result, so a test can
// see whether the 255 has been replaced.
std::uint8_t encoding = 255;
const QtzExtInfo info = {sizeof (QtzExtInfo),
                         QtzExtInfo::Magic,
                         4,
                         functions,
                         std::size (functions),
                         structs,
                         1,
                         constants,
                         std::size (constants),
                         QtzExtInfo::Is64Bit | QtzExtInfo::HasEncoding,
                         &encoding};
}

extern "C"
{
    const QtzExtInfo* QtzGetInfo ()
    {
        return &info;
    }

    // A file tells the test that the library was released in order.
    std::uint32_t QtzPreDetach (QtzCallInfo*)
    {
        // Each call adds one "x", so the length tells how often the library was detached. A
        // variable that is not set stays so.
        if (const char* const count = std::getenv ("SAMPLE_DETACHED"))
            setenv ("SAMPLE_DETACHED", (std::string (count) + "x").c_str (), 1);
        return 1;
    }

    // Shows how the arguments arrive: "a", null and "b" give the function's name followed by
    // ",a,-,b". The encoding is added only if a null follows the three declared arguments, so
    // ",255" at the end also proves that the list is closed.
    std::uint32_t SampleJoin (QtzCallInfo* call)
    {
        std::string text = call->function;
        for (const char* const* argument = call->arguments; argument < call->arguments + 3; ++argument)
            text += std::string (",") + (*argument ? *argument : "-");
        text += call->arguments[3] ? "" : "," + std::to_string (encoding);
        call->result = copyOf (text);
        // A second block for the host to take over besides the result; it is not freed here
        // either.
        call->secondBlock = std::malloc (10);
        return 1;
    }

    // Writes the structure as text: its name, then type, name and value of each member. "Ann"
    // becomes "SamplePair|S|sName|Ann|I|iCount|7".
    std::uint32_t MakePair (QtzCallInfo* call)
    {
        call->result = copyOf (std::string ("SamplePair|S|sName|") + call->arguments[0] + "|I|iCount|7");
        return 1;
    }

    std::uint32_t SampleAny (QtzCallInfo* call)
    {
        call->result = copyOf ("42");
        // The function is declared with Any, so the call itself has to say what type the result
        // has.
        call->resultType = {Integer};
        return 1;
    }

    std::uint32_t SampleTable (QtzCallInfo* call)
    {
        call->result = copyOf ("2|||||a|b");
        return 1;
    }

    // Reports success and leaves the result untouched. Under the name SampleForgets it therefore
    // stands for a function that promises a string and gives none.
    std::uint32_t SampleNothing (QtzCallInfo*)
    {
        return 1;
    }

    // Fails with a message number, yet may hand over a result as well, if the optional text was
    // given.
    std::uint32_t SampleFails (QtzCallInfo* call)
    {
        if (call->arguments[0])
            call->result = copyOf (call->arguments[0]);
        call->messageId = 20001;
        return 0;
    }

    std::uint32_t SampleServes (QtzCallInfo* call)
    {
        call->servesMessages ();
        // The same callback is called again from a second thread, which is joined so that it has
        // ended before the function returns.
        std::thread (call->servesMessages).join ();
        return 1;
    }

    std::uint32_t SampleLog (QtzCallInfo* call)
    {
        std::ofstream (call->logFile, std::ios::app) << call->arguments[0] << '\n';
        return 1;
    }

    // Returns "5" only if it is given the name of the constant; a "?" would show that another name
    // arrived.
    void* SampleNumber (const char* name)
    {
        return copyOf (std::strcmp (name, "SampleNumber") == 0 ? "5" : "?");
    }
    void* GetList (const char*)
    {
        return copyOf ("a|b");
    }
}
