// Scripts come from other people: whatever the text, reading it ends with a tree or with messages.
#include "report/CuMsgSink.h"
#include "script/parser/CwSParser.h"
#include "script/parser/CwSSource.h"

#include <cstddef>
#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    const std::string_view text (reinterpret_cast<const char*> (data), size);
    CuMsgSink::ClearError ();
    CuMemPool pool;
    if (const auto prepared = PrepareSource (pool, "C:\\fuzz.qtz", text))
    {
        const bool isRead = CwSParser (pool, *prepared, {.fileName = "C:\\fuzz.qtz"}).ParseFile ().has_value ();
        if (!isRead && CuThreadContext::Get ().details.IsEmpty ())
            std::abort (); // a failure without a word
    }
    if (pool.Total () > 100 * size + 10000)
        std::abort ();

    // The same text as an expression that a script has made.
    CuMemPool callPool;
    CwSParser (callPool, callPool.StrDup (text)).ParseExpr ();
    return 0;
}
