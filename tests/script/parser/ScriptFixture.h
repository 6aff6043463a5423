// Reads scripts for the tests, and writes expressions with every bracket that the tree implies.
#pragma once

#include "report/CuMsgSink.h"
#include "script/parser/CwSParser.h"
#include "script/parser/CwSSource.h"

#include <memory>
#include <optional>
#include <string>

struct ParsedScript
{
    std::unique_ptr<CuMemPool> pool = std::make_unique<CuMemPool> ();
    std::optional<CwSFileLists> lists;
    std::string messages; // oldest last, as users see them
};

inline ParsedScript parseScript (std::string_view text, std::string_view file = "C:\\t.qtz")
{
    ParsedScript script;
    CuMsgSink::ClearError ();
    if (const auto prepared = PrepareSource (*script.pool, file, text))
        script.lists = CwSParser (*script.pool, *prepared, {.fileName = std::string (file)}).ParseFile ();
    script.messages = CuThreadContext::Get ().details.Peek ();
    return script;
}

std::string showExpr (const CwSExpr* node);
std::string showStmnts (CwSStmnts statements);

// All that a file declares.
std::string showFile (const CwSFileLists& file);
