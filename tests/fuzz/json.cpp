// Reads any input as JSON, as the text of a tree and as a query of management data. What was read is written and read
// again, and must be the same.
#include "report/CuMsgSink.h"
#include "script/builtins/values/CwSWmiStore.h"
#include "script/value/CwSTree.h"

#include <cstdlib>
#include <memory>

extern "C" int LLVMFuzzerTestOneInput (const unsigned char* data, std::size_t size)
{
    const CuMsgSuppress quiet;
    const std::string text (reinterpret_cast<const char*> (data), size);
    CwSTree tree, again;
    if (text.find ('\0') == text.npos && tree.JsonParse (text, 0))
    {
        const std::string json (tree.JsonFormat (0).value ().GetString ());
        if (!again.JsonParse (json, 0) || again.JsonFormat (0).value ().GetString () != json)
            std::abort ();
    }
    if (const std::unique_ptr<CwSTree> read (CwSTree::ParseTreeValue (text)); read)
    {
        const std::string written = read->GetText ().value ();
        const std::unique_ptr<CwSTree> back (CwSTree::ParseTreeValue (written));
        if (!back || back->GetText () != written)
            std::abort ();
        read->JsonFormat (0);
    }
    std::vector<CwSWmiStore::Object> found;
    CwSWmiStore::Query (text, found);
    return 0;
}
