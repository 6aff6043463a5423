// Whatever can be read can be printed, and what is printed reads back as the same.
#include "report/CuMsgSink.h"
#include "script/parser/CwSParser.h"
#include "script/parser/CwSPrint.h"
#include "script/parser/CwSSource.h"

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <cstdlib>

namespace
{
// The pool comes from the caller, who keeps it for as long as the lists are in use. A source that
// cannot be prepared and one that cannot be parsed both give nullopt.
std::optional<CwSFileLists> parse (CuMemPool& pool, std::string_view text)
{
    const auto prepared = PrepareSource (pool, "C:\\fuzz.qtz", text);
    return prepared ? CwSParser (pool, *prepared, {.fileName = "C:\\fuzz.qtz"}).ParseFile () : std::nullopt;
}

// The member pointer names the list in which a printed node has to turn up again, so one template
// serves all kinds of nodes.
template <class Node>
void check (CwSNodeList<Node> nodes, CwSNodeList<Node> CwSFileLists::*list)
{
    for (const Node* const node : nodes)
    {
        CuMemPool pool;
        std::string printed, again;
        CwSPrint (printed, *node);
        CuMsgSink::ClearError ();
        // If the text is refused, or gives no node or several in this list, again stays empty, and
        // the comparison below reports it like any other difference.
        if (const auto lists = parse (pool, printed); lists && ((*lists).*list).size () == 1)
            CwSPrint (again, *((*lists).*list)[0]);
        if (again == printed)
            continue;
        std::fprintf (stderr, "%s\n--- reads back as:\n%s\n%s\n", printed.c_str (), again.c_str (),
                      std::string (CuThreadContext::Get ().details.Peek ()).c_str ());
        std::abort ();
    }
}
}

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    CuMsgSink::ClearError ();
    CuMemPool pool;
    const std::string_view text (reinterpret_cast<const char*> (data), size);
    if (text.find ('\0') != text.npos) // no file has any
        return 0;
    const auto lists = parse (pool, text);
    if (!lists)
        return 0;
    // Compared are two printed texts, never the input itself, whose spacing may differ. The nodes
    // are printed one by one, each parsed with a pool of its own.
    check (lists->functions, &CwSFileLists::functions);
    check (lists->structs, &CwSFileLists::structs);
    check (lists->repositories, &CwSFileLists::repositories);
    check (lists->variables, &CwSFileLists::variables);
    check (lists->libraries, &CwSFileLists::libraries);
    check (lists->extensions, &CwSFileLists::extensions);
    check (lists->versions, &CwSFileLists::versions);
    check (lists->concepts, &CwSFileLists::concepts);
    return 0;
}
