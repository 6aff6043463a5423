// Declarations. USES and the others that name a file stand alone on their line; with PrintOneLine, only the heads of
// functions and structures are left.
#include "base/CuStr.h"
#include "script/parser/CwSPrinter.h"

// Picks the function for the kind of a node and prints nothing for kinds that are no declarations.
// Declarations with a block or a value have functions of their own. Those that only name a file
// share the two helpers below, and those that are nothing but documentation go through `document`.
void CwSPrinter::Declaration (const CwSObject& node, int indent)
{
    // File descriptions, file versions and concepts consist of documentation alone, so with
    // PrintOneLine nothing of them is printed.
    const auto document = [&] (CwSDoc documentation)
    {
        if (!Has (PrintOneLine))
            Documentation (documentation);
    };
    // Prints what stands alone on its line.
    const auto line = [&] (auto print)
    {
        Indent (indent);
        print ();
        // The parenthesis is closed here because `File` leaves it open, so that further words can
        // still follow the file name inside it.
        Add (")");
        EndLine ();
    };
    const auto extension = [&] (const CwSExtDll& library)
    {
        File ("EXTENSIONDLL", library.file);
        Add (library.complainIfMissing ? "" : " DONTCOMPLAINMISSING");
    };
    switch (node.kind)
    {
    case CwSNodeKind::VarDecl: Variable (node.As<CwSVarDecl> (), indent); break;
    case CwSNodeKind::Func: Function (node.As<CwSFunc> (), indent); break;
    case CwSNodeKind::StructDecl: Struct (node.As<CwSStructDecl> (), indent); break;
    case CwSNodeKind::RepoDecl: Repository (node.As<CwSRepoDecl> (), indent); break;
    case CwSNodeKind::UsesDecl: line ([&] { File ("USES", node.As<CwSUsesDecl> ().file); }); break;
    case CwSNodeKind::LibDecl: line ([&] { Library (node.As<CwSLibDecl> ()); }); break;
    case CwSNodeKind::ExtDll: line ([&] { extension (node.As<CwSExtDll> ()); }); break;
    case CwSNodeKind::DynLibDecl:
        line ([&, &list = node.As<CwSDynLibDecl> ()] { File (list.isPattern ? "LIBPAT" : "LIBLIST", list.file); });
        break;
    case CwSNodeKind::DynDll:
        line ([&, &list = node.As<CwSDynDll> ()]
              { File (list.isPattern ? "EXTENSIONDLLPAT" : "EXTENSIONDLLLIST", list.file); });
        break;
    case CwSNodeKind::FileDesc: document (node.As<CwSFileDesc> ().documentation); break;
    case CwSNodeKind::FileVer: document (node.As<CwSFileVer> ().documentation); break;
    case CwSNodeKind::Concept: document (node.As<CwSConcept> ().documentation); break;
    // The declarations of a range stand between its documentation and "#EndRange", in the order of
    // the list. That closing tag must come last, since it ends what the documentation applies to.
    case CwSNodeKind::DocRange:
        document (node.As<CwSDocRange> ().documentation);
        for (const CwSVarDecl* const declaration : node.As<CwSDocRange> ().declarations)
            Variable (*declaration, indent);
        Add ("\n#EndRange\n");
        break;
    case CwSNodeKind::IntScript:
        Indent (indent);
        IntScript (node.As<CwSIntScript> ());
        break;
    default: break; // expressions and statements
    }
}

// Prints variables, constants, parameters and members alike. Only a declaration that is a
// statement gets an indent, the words in front and a line end; for the others the caller has to
// supply what stands around them.
void CwSPrinter::Variable (const CwSVarDecl& node, int indent)
{
    const bool isDocumented = !node.documentation.empty () && !Has (PrintOneLine);
    // Shortens the output itself, so it also removes blanks and line ends that earlier calls have
    // written.
    const auto trim = [&] { out_.resize (CuTrimRight (out_).size ()); };
    if (isDocumented)
    {
        // Trimming first gives exactly one blank line in front, whatever stood there. The second
        // trim removes the blank line that `Documentation` leaves at its end, so the declaration
        // follows directly. With PrintNoTexts there is no block, and the second trim takes the
        // blank line away again.
        trim ();
        Add ("\n\n");
        Documentation (node.documentation);
        trim ();
        Add ("\n");
    }
    if (node.isStatement)
    {
        Indent (indent);
        Add (node.isPrivate ? "PRIVATE " : "");
        // CONST takes the place of DIM, and a type in front needs neither. So a plain variable x
        // reads "DIM x AS ..." or, with its type first, the name of the type and then x.
        Add (node.isConst ? "CONST " : node.typeFirst ? "" : "DIM ");
    }
    if (node.typeFirst)
        (out_ += node.type.GetName ()) += ' ';
    Add (node.isUnusedOk ? "*" : "");
    Name (node.name);
    if (!node.typeFirst)
        (out_ += " AS ") += node.type.GetName ();
    Optional (" = ", node.value);
    if (node.isStatement)
        EndLine ();
    if (isDocumented)
        Add ("\n");
}

// Prints a function or a callback. With PrintOneLine it stops behind the head and adds no line
// end. PrintOneLine alone gives "FUNCTION f ()", and together with PrintFullHead the parameters
// and the result stand there too.
void CwSPrinter::Function (const CwSFunc& node, int indent)
{
    if (!Has (PrintOneLine))
        Documentation (node.documentation);
    Indent (indent);
    Add (node.isPrivate ? "PRIVATE " : "");
    Add (node.isCallback ? "CALLBACK " : "FUNCTION ");
    Name (node.name);
    Add (" (");
    if (ShowsHead ())
        for (std::string_view separator; const CwSVarDecl* const parameter : node.parameters)
        {
            // The separator is empty for the first parameter and ", " from the second on, so that
            // no comma stands at either end.
            Add (std::exchange (separator, ", "));
            Variable (*parameter, 0);
        }
    Add (")");
    // A function without a result has the type Void, which is shown by leaving out the AS part.
    if (ShowsHead () && node.result.Type () != CwSType::Void)
        (out_ += " AS ") += node.result.GetName ();
    if (Has (PrintOneLine))
        return;

    Add ("\n");
    for (const CwSVarDecl* const local : node.locals)
        Variable (*local, indent + 2);
    // A blank line parts the locals from the statements, but only where there are locals.
    Add (node.locals.empty () ? "" : "\n");
    Statements (node.body, indent + 2);
    if (!node.finallyPart.empty ())
    {
        Add ("\n");
        Line (indent + 2, "FINALLY");
        Statements (node.finallyPart, indent + 4);
        Line (indent + 2, "ENDFINALLY");
    }
    Line (indent, node.isCallback ? "ENDCALLBACK" : "ENDFUNCTION");
    Add ("\n");
}

void CwSPrinter::Struct (const CwSStructDecl& node, int indent)
{
    if (!Has (PrintOneLine))
        Documentation (node.documentation);
    Indent (indent);
    Add (node.isPrivate ? "PRIVATE STRUCT " : "STRUCT ");
    Name (node.name);
    // With PrintOneLine alone the head ends behind the name. If PrintFullHead is set too, the
    // members follow on lines of their own.
    if (!ShowsHead ())
        return;
    Add ("\n");
    for (const CwSVarDecl* const member : node.members)
    {
        // A member is not printed as a statement, so `Variable` would not indent it or end its
        // line. Both happen here.
        Indent (indent + 2);
        Variable (*member, 0);
        Add ("\n");
    }
    Add ("ENDSTRUCT\n");
}

void CwSPrinter::Repository (const CwSRepoDecl& node, int indent)
{
    Indent (indent);
    Add ("REPOSITORY ");
    // The two properties share one pair of parentheses: GLOBAL comes first when both are set, and
    // without either there are no parentheses at all.
    if (node.isGlobal || node.isCaseSensitive)
        Add (!node.isCaseSensitive ? "(GLOBAL) " : node.isGlobal ? "(GLOBAL CASESENSITIVE) " : "(CASESENSITIVE) ");
    Name (node.name);
    if (!ShowsHead ())
        return;
    for (const CwSRepoColumn& column : node.columns)
    {
        // Each column starts with the line end of what stands before it. So the head needs none of
        // its own, and the closing line begins with one.
        Add ("\n");
        Indent (indent + 2);
        ((out_ += column.name) += column.isList ? " AS LIST OF " : " AS ") += CwSTypeDesc (column.type).GetName ();
        Add (column.isKey ? " KEY" : "");
    }
    Add ("\nENDREPOSITORY\n");
}

// Writes the keyword, an opening parenthesis and the quoted file. The caller must close the
// parenthesis, as `line` in `Declaration` does.
void CwSPrinter::File (std::string_view keyword, std::string_view file)
{
    (out_ += keyword) += " (";
    Quoted (file);
}

void CwSPrinter::Library (const CwSLibDecl& node)
{
    File ("LIB", node.file);
    Add (node.complainIfMissing ? "" : " DONTCOMPLAINMISSING");
    if (node.filters.empty ())
        return;
    Add (" FILTER ");
    // Without texts the word FILTER stays, to show that the library is filtered, but the filters
    // themselves are strings and are left out.
    if (Has (PrintNoTexts))
        return;
    for (std::string_view separator; const std::string_view filter : node.filters)
    {
        Add (std::exchange (separator, ", "));
        Quoted (filter);
    }
}

void CwSPrinter::IntScript (const CwSIntScript& node)
{
    (out_ += "@---IntScript: PowerShell ") += node.name;
    if (!node.file.empty () && !Has (PrintNoTexts))
        ((out_ += " \"") += node.file) += '"';
    if (Has (PrintOneLine))
        return;
    Add ("\n");
    // The body goes out unchanged and without an indent, since it is the text of another language.
    if (!node.body.empty ())
        (out_ += node.body) += '\n';
    Add (node.isClosed ? "@---IntScript: END\n\n\n" : "\n\n");
}
