// Compares documentation with what it documents: the kind of each block, and the names in it.
#include "script/engine/CwSCheckFile.h"

#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "script/loading/CwSProgram.h"
#include "script/parser/CwSDocTags.h"

#include <algorithm>

namespace
{
class Checker
{
public:
    Checker (const CwSLoadedFile& file, std::vector<CwSMsg>& messages) : file_ (file), messages_ (messages) {}

    void Check ()
    {
        for (const CwSConcept* const one : file_.lists.concepts)
            CheckBlock (one->documentation, CwSDocTag::Concept, one->line);
        for (const CwSFunc* const function : file_.lists.functions)
            if (!function->documentation.empty ())
                CheckFunction (*function);
        for (const CwSStructDecl* const structure : file_.lists.structs)
            if (!structure->documentation.empty ())
                CheckStruct (*structure);
        for (const CwSVarDecl* const variable : file_.lists.variables)
            if (!variable->documentation.empty ())
                CheckBlock (variable->documentation, variable->isConst ? CwSDocTag::Const : CwSDocTag::Dim,
                            variable->line);
        for (const CwSDocRange* const range : file_.lists.ranges)
            CheckBlock (range->documentation, range->isConst ? CwSDocTag::ConstRange : CwSDocTag::DimRange,
                        range->line);
    }

private:
    template <class... Arguments>
    void Add (std::uint32_t line, const CuText& pattern, Arguments&&... arguments)
    {
        messages_.push_back ({.file = file_.path,
                              .line = line,
                              .severity = CwSMsg::Severity::Warning,
                              .code = CwSWarning::Documentation,
                              .text = CuFormat (pattern, arguments...)});
    }

    void CheckBlock (CwSDoc documentation, CwSDocTag expected, std::uint32_t line)
    {
        if (documentation.empty ())
            Add (line,
                 {"Ungültiges Objekt: Es wird ein Dokumentationsblock [*] erwartet, aber das Objekt hat keine "
                  "Dokumentation.",
                  "Invalid object: expecting a [*] documentation block, but found an object without any "
                  "documentation."},
                 DocTagName (expected));
        else if (documentation[0].tag != expected)
            Add (
                documentation[0].line,
                {"Ungültiger Dokumentationsblock: Es wird ein Block [*] erwartet, gefunden wurde aber ein Block [*].",
                 "Invalid documentation block: expecting a [*] block, but found a [*] block."},
                DocTagName (expected), DocTagName (documentation[0].tag));
    }

    static auto FindEntry (CwSDoc documentation, CwSDocTag tag, std::string_view name)
    {
        return std::ranges::find_if (documentation, [&] (const CwSDocEntry& entry)
                                     { return entry.tag == tag && CuStrIEqual (entry.text, name); });
    }

    static bool HasName (CwSNodeList<CwSVarDecl> declarations, std::string_view name)
    {
        return std::ranges::any_of (declarations, [name] (const CwSVarDecl* declaration)
                                    { return CuStrIEqual (StripStructNameSuffix (declaration->name), name); });
    }

    void CheckFunction (const CwSFunc& node)
    {
        const CwSDoc documentation = node.documentation;
        const std::string_view name = StripStructNameSuffix (node.name);
        CheckBlock (documentation, CwSDocTag::Function, node.line);

        const auto result = std::ranges::find (documentation, CwSDocTag::Result, &CwSDocEntry::tag);
        const bool givesValue = node.result.Type () != CwSType::Void;
        if (givesValue && result == documentation.end ())
            Add (node.line,
                 {"Die Funktion \"[*]\" hat einen Rückgabewert, der nicht dokumentiert ist.",
                  "The function \"[*]\" has a return value which is not documented."},
                 name);
        if (!givesValue && result != documentation.end ())
            Add (result->line,
                 {"Die Funktion \"[*]\" hat keinen Rückgabewert, die Dokumentation verweist aber auf einen solchen.",
                  "The function \"[*]\" does not have a return value, but the documentation references one."},
                 name);

        for (const CwSDocEntry& entry : documentation)
            if (entry.tag == CwSDocTag::Parameter && !HasName (node.parameters, entry.text))
                Add (entry.line,
                     {"Der Parameter \"[*]\" ist dokumentiert, aber nicht in der Funktionsdefinition enthalten.",
                      "The parameter \"[*]\" is documented, but not contained in the function definition."},
                     entry.text);
        for (const CwSVarDecl* const parameter : node.parameters)
            CheckParameter (*parameter, documentation, name);
    }

    // "#Default" behind a parameter says that the call may leave it out.
    void CheckParameter (const CwSVarDecl& parameter, CwSDoc documentation, std::string_view function)
    {
        const std::string_view name = StripStructNameSuffix (parameter.name);
        const auto entry = FindEntry (documentation, CwSDocTag::Parameter, name);
        if (entry == documentation.end ())
            return Add (parameter.line,
                        {"Die Funktion \"[*]\" definiert den Parameter \"[*]\", aber die Dokumentation dazu fehlt.",
                         "The function \"[*]\" defines the parameter \"[*]\", but documentation is missing."},
                        function, name);
        const auto next = entry + 1;
        const bool hasDefault = next != documentation.end () && next->tag == CwSDocTag::Default;
        if (parameter.value && !hasDefault)
            Add (parameter.line,
                 {"Der Standardwert des optionalen Parameters \"[*]\" der Funktion \"[*]\" ist nicht dokumentiert.",
                  "The default value of the optional parameter \"[*]\" in function \"[*]\" is not documented."},
                 name, function);
        if (!parameter.value && hasDefault)
            Add (next->line,
                 {"Der notwendige Parameter \"[*]\" der Funktion \"[*]\" ist als optional dokumentiert.",
                  "The mandatory parameter \"[*]\" in function \"[*]\" is documented as being optional."},
                 name, function);
    }

    void CheckStruct (const CwSStructDecl& node)
    {
        const CwSDoc documentation = node.documentation;
        CheckBlock (documentation, CwSDocTag::Struct, node.line);
        for (const CwSDocEntry& entry : documentation)
            if (entry.tag == CwSDocTag::Element && !HasName (node.members, entry.text))
                Add (entry.line,
                     {"Das Element \"[*]\" ist dokumentiert, aber nicht in der Strukturdefinition enthalten.",
                      "The element \"[*]\" is documented, but not contained in the structure definition."},
                     entry.text);
        for (const CwSVarDecl* const member : node.members)
            if (FindEntry (documentation, CwSDocTag::Element, StripStructNameSuffix (member->name)) ==
                documentation.end ())
                Add (member->line,
                     {"Die Struktur \"[*]\" definiert das Element \"[*]\", aber die Dokumentation dazu fehlt.",
                      "The structure \"[*]\" defines the element \"[*]\", but documentation is missing."},
                     StripStructNameSuffix (node.name), StripStructNameSuffix (member->name));
    }

    const CwSLoadedFile& file_;
    std::vector<CwSMsg>& messages_;
};
}

void CheckProgramDocumentation (const CwSProgram& program, std::vector<CwSMsg>& messages)
{
    for (const CwSLoadedFile& file : program.files)
        Checker (file, messages).Check ();
}
