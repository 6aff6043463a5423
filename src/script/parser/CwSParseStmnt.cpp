// Statements. Nothing separates them: one ends where its rule ends, and a list of them at the first word that begins
// none. Whoever reads a list then expects the word that closes it.
#include "base/CuDepthGuard.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/parser/CwSParseTexts.h"
#include "script/parser/CwSParser.h"

#include <algorithm>

// statements = { declaration | statement | FINALLY statements ENDFINALLY }
bool CwSParser::ParseStmnts (Body body, CwSStmnts& statements)
{
    const CuDepthGuard depth;
    if (!depth)
        return Fail (14618, CwSParseTexts::tooDeep);

    List<CwSStmnt> list (*this);
    while (true)
    {
        const CwSKeyword keyword = Peek ().keyword;
        if (body.locals && BeginsDeclaration (keyword))
        {
            if (!ParseLocal (body, list))
                return false;
            continue;
        }
        if (keyword == CwSKeyword::FINALLY)
        {
            if (!ParseFinally (body))
                return false;
            continue;
        }
        CwSStmnt statement;
        const Place start = Here ();
        if (!ParseStmnt (body, statement))
        {
            if (Failed () && keyword != CwSKeyword::None && start.at == behindEnd_)
                GoTo (start), ExplainEnd ();
            break;
        }
        list.Add (statement);
    }
    statements = list.Freeze ();
    return !Failed ();
}

// The first value of a local variable is an assignment at the place where the declaration stands.
bool CwSParser::ParseLocal (Body body, List<CwSStmnt>& statements)
{
    const Place start = Here ();
    CwSVarDecl* const declaration = ParseVarDecl (DeclContext::Local, false);
    if (!declaration)
        return false;
    body.locals->Add (declaration);
    if (!declaration->value)
        return true;

    CwSAssign* const assign = New<CwSAssign> (start);
    assign->target = AccessTo (start, declaration->name);
    assign->value = std::exchange (declaration->value, nullptr);
    CwSStmnt statement;
    statement.line = assign->line;
    statement.type = CwSStmntKind::Assign;
    statement.node = assign;
    statements.Add (statement);
    return true;
}

CwSVarAccess* CwSParser::AccessTo (Place place, std::string_view variable)
{
    CwSVarAccess* const access = New<CwSVarAccess> (place);
    access->elements = Keep (std::vector<CwSAccessElem> {{variable, {}}});
    return access;
}

// False where no statement stands, and after an error.
bool CwSParser::ParseStmnt (Body body, CwSStmnt& statement)
{
    using Kind = CwSStmntKind;
    const Place start = Here ();
    const CwSKeyword keyword = Peek ().keyword;
    statement.line = LineOf (start);

    const auto compound = [&] (Kind kind, CwSObject* (CwSParser::*parse) (Body))
    {
        statement.type = kind;
        openBlocks_.push_back (keyword);
        statement.node = (this->*parse) (body.Inner ());
        openBlocks_.pop_back ();
        return statement.node != nullptr;
    };
    const auto word = [&] (Kind kind)
    {
        statement.type = kind;
        return Take (keyword);
    };
    switch (keyword)
    {
    case CwSKeyword::TRY: return compound (Kind::Try, &CwSParser::ParseTry);
    case CwSKeyword::USING: return compound (Kind::Using, &CwSParser::ParseUsing);
    case CwSKeyword::IF: return compound (Kind::If, &CwSParser::ParseIf);
    case CwSKeyword::SELECT: return compound (Kind::Select, &CwSParser::ParseSelect);
    case CwSKeyword::DO: return compound (Kind::Loop, &CwSParser::ParseLoop);
    case CwSKeyword::FOR: return compound (Kind::For, &CwSParser::ParseFor);
    case CwSKeyword::RETURN: return ParseReturn (statement);
    case CwSKeyword::ENDLOOP: return word (Kind::EndLoop);
    case CwSKeyword::ENDFOR: return word (Kind::EndFor);
    case CwSKeyword::END:
    {
        word (Kind::End);
        const Place end = Cursor ();
        behindEnd_ = Here ().line == end.line ? Here ().at : nullptr;
        return true;
    }
    case CwSKeyword::ENDALL: return word (Kind::EndAll);
    default: break;
    }
    if (IsAt ('{'))
        return compound (Kind::Block, &CwSParser::ParseBlock);

    CwSExpr* const node = ParseAccessOrCall ();
    if (!node)
        return false;
    if (node->kind == CwSNodeKind::FuncCall)
    {
        statement.type = Kind::Call;
        statement.node = node;
        return true;
    }
    if (!Peek ().assigns && Peek ().op != CwSOperator::Equal)
    {
        GoTo (start);
        return false;
    }
    statement.type = Kind::Assign;
    statement.node = ParseAssign (start, node->As<CwSVarAccess> ());
    return statement.node;
}

// What neither begins a statement nor can follow the last one: `PrintLine "x"`, `i := 1`, `NEXT i`. A WHILE follows
// only behind DO and LOOP.
bool CwSParser::IsAtNonsense () noexcept
{
    const CwSKeyword keyword = Peek ().keyword;
    return !AtEnd () && (keyword == CwSKeyword::None || keyword == CwSKeyword::WHILE) && !IsAt ('}') && !IsAt ('#') &&
           !IsAt ('@');
}

// A misspelt `IFF (a)` reads as a call, and the error shows only at its ENDIF. Gives the word that would begin the
// block of the one here, when no such block is open.
CwSKeyword CwSParser::MissingBeginning () noexcept
{
    using enum CwSKeyword;
    const auto beginning = [] (CwSKeyword keyword)
    {
        switch (keyword)
        {
        case ELSE:
        case ELSEIF:
        case ENDIF: return IF;
        case CASE:
        case ENDSELECT: return SELECT;
        case LOOP: return DO;
        case NEXT: return FOR;
        case SUCCESS:
        case CATCH:
        case CATCHALL:
        case ENDTRY: return TRY;
        case ENDUSING: return USING;
        default: return None;
        }
    };
    const CwSKeyword wanted = beginning (Peek ().keyword);
    return std::ranges::find (openBlocks_, wanted) == openBlocks_.end () ? wanted : None;
}

// access ( "++" | "--" | ( "=" | "+=" | "-=" | "*=" | "/=" | "&=" | "^=" ) expression )
CwSObject* CwSParser::ParseAssign (Place start, CwSVarAccess& target)
{
    CwSAssign* const node = New<CwSAssign> (start);
    node->target = &target;
    switch (const CwSOperator op = TakeOperator ())
    {
    case CwSOperator::Increment: node->op = CwSOperator::Add; return node;
    case CwSOperator::Decrement: node->op = CwSOperator::Subtract; return node;
    case CwSOperator::Equal: node->op = CwSOperator::Assign; break;
    default: node->op = op;
    }
    node->value = ParseExpr ();
    return node->value ? node : nullptr;
}

// RETURN [ "(" [ expression ] ")" ]
bool CwSParser::ParseReturn (CwSStmnt& statement)
{
    Take (CwSKeyword::RETURN);
    statement.type = CwSStmntKind::Return;
    if (!Take ('('))
        return true;
    statement.node = ParseExpr (true);
    return !Failed () && (Take (')') || Fail (14625, CwSParseTexts::missingClose));
}

// FINALLY statements ENDFINALLY
bool CwSParser::ParseFinally (Body body)
{
    const Place start = Here ();
    Take (CwSKeyword::FINALLY);
    if (!body.finallyPart)
        return Fail (start, 14664, {"FINALLY ist hier nicht erlaubt", "FINALLY is not allowed here"});
    if (*body.finallyPart)
        return Fail (start, 14664,
                     {"Eine Funktion kann nicht mehr als eine FINALLY-Anweisung enthalten",
                      "A function may not contain more than one FINALLY statement"});
    if (!ParseStmnts ({}, body.finallyPart->emplace ()))
        return false;
    return Take (CwSKeyword::ENDFINALLY) || FailUnclosed (start, 14664,
                                                          {"Fehlendes ENDFINALLY am Ende des FINALLY-Blocks",
                                                           "Missing ENDFINALLY at end of FINALLY block"});
}

// "(" expression ")" statements, behind IF, ELSEIF, CASE, WHILE or UNTIL
bool CwSParser::ParseExprStmnts (Body body, CwSExprStmnts& part)
{
    part.line = LineOf (Here ());
    return ParseBrackets (14624, part.condition) && ParseStmnts (body, part.statements);
}

// IF part { ELSEIF part } [ ELSE statements ] ENDIF
CwSObject* CwSParser::ParseIf (Body body)
{
    const Place start = Here ();
    Take (CwSKeyword::IF);
    CwSIf* const node = New<CwSIf> (start);
    List<CwSExprStmnts> parts (*this);
    do
    {
        CwSExprStmnts part;
        if (!ParseExprStmnts (body, part))
            return nullptr;
        parts.Add (part);
    } while (Take (CwSKeyword::ELSEIF));
    node->parts = parts.Freeze ();
    if (Take (CwSKeyword::ELSE) && !ParseStmnts (body, node->elsePart))
        return nullptr;
    if (Take (CwSKeyword::ENDIF))
        return node;
    return FailUnclosed (start, 14629, {"Fehlendes ENDIF am Ende des IF-Blocks", "Missing ENDIF at end of IF block"});
}

// SELECT "(" expression ")" { CASE part } [ DEFAULT statements ] ENDSELECT
CwSObject* CwSParser::ParseSelect (Body body)
{
    const Place start = Here ();
    Take (CwSKeyword::SELECT);
    CwSSelect* const node = New<CwSSelect> (start);
    if (!ParseBrackets (14630, node->selector))
        return nullptr;
    List<CwSExprStmnts> cases (*this);
    while (Take (CwSKeyword::CASE))
    {
        CwSExprStmnts part;
        if (!ParseExprStmnts (body, part))
            return nullptr;
        cases.Add (part);
    }
    node->cases = cases.Freeze ();
    if (Take (CwSKeyword::DEFAULT) && !ParseStmnts (body, node->defaultPart))
        return nullptr;
    if (Take (CwSKeyword::ENDSELECT))
        return node;
    return FailUnclosed (
        start, 14630, {"Fehlendes ENDSELECT am Ende des SELECT-Blocks", "Missing ENDSELECT at end of SELECT block"});
}

// DO ( WHILE | UNTIL ) part LOOP | DO statements LOOP [ ( WHILE | UNTIL ) "(" expression ")" ]
CwSObject* CwSParser::ParseLoop (Body body)
{
    const Place start = Here ();
    Take (CwSKeyword::DO);
    CwSLoop* const node = New<CwSLoop> (start);
    node->body.line = node->line;
    if (Take (CwSKeyword::WHILE))
        node->type = CwSLoopKind::WhileFirst;
    else if (Take (CwSKeyword::UNTIL))
        node->type = CwSLoopKind::UntilFirst;

    const bool isConditionFirst = node->type != CwSLoopKind::Endless;
    if (!(isConditionFirst ? ParseExprStmnts (body, node->body) : ParseStmnts (body, node->body.statements)))
        return nullptr;
    if (!Take (CwSKeyword::LOOP))
        return FailUnclosed (start, 14626,
                             {"Fehlendes LOOP am Ende der DO-Schleife", "Missing LOOP at end of DO loop"});
    if (isConditionFirst)
        return node;
    if (Take (CwSKeyword::WHILE))
        node->type = CwSLoopKind::WhileLast;
    else if (Take (CwSKeyword::UNTIL))
        node->type = CwSLoopKind::UntilLast;
    else
        return node;
    node->body.line = LineOf (Here ());
    return ParseBrackets (14624, node->body.condition) ? node : nullptr;
}

// FOR ( [ EACH ] ( declaration | name ) | REPOSITORY name ) range [ ( WHILE | UNTIL ) "(" expression ")" ]
//     statements NEXT
CwSObject* CwSParser::ParseFor (Body body)
{
    constexpr int id = 14627;
    const Place start = Here ();
    Take (CwSKeyword::FOR);
    CwSFor* const node = New<CwSFor> (start);
    if (Take (CwSKeyword::EACH))
        node->type = CwSForKind::Each;
    else if (Take (CwSKeyword::REPOSITORY))
        node->type = CwSForKind::Repository;

    if (node->type != CwSForKind::Repository)
        node->declaration = ParseVarDecl (DeclContext::For, true);
    if (Failed ())
        return nullptr;
    node->variable = node->declaration ? node->declaration->name : TakeName ();
    if (node->variable.empty ())
        return Fail (start, id, CwSParseTexts::missingVariableName);
    if (!ParseForRange (id, *node))
        return nullptr;

    node->isWhile = IsAt (CwSKeyword::WHILE);
    if ((Take (CwSKeyword::WHILE) || Take (CwSKeyword::UNTIL)) && !ParseBrackets (id, node->condition))
        return nullptr;
    if (!ParseStmnts (body, node->body))
        return nullptr;
    if (Take (CwSKeyword::NEXT))
        return node;
    return FailUnclosed (start, id, {"Fehlendes NEXT am Ende der FOR-Schleife", "Missing NEXT at end of FOR loop"});
}

// EACH:  IN expression [ STARTNODE expression ]
// count: "=" expression TO expression [ STEP expression ]
bool CwSParser::ParseForRange (int id, CwSFor& node)
{
    switch (node.type)
    {
    case CwSForKind::Each:
        if (!Take (CwSKeyword::IN))
            return Fail (id, CwSParseTexts::missingIn);
        return (node.container = ParseExpr ()) && (!Take (CwSKeyword::STARTNODE) || (node.startNode = ParseExpr ()));
    case CwSForKind::Count:
        if (Peek ().op != CwSOperator::Equal)
            return Fail (id, {"Fehlendes Gleichheitszeichen", "Missing equals character"});
        TakeOperator ();
        if (!(node.start = ParseExpr ()))
            return false;
        if (!Take (CwSKeyword::TO))
            return Fail (id, CwSParseTexts::missingTo);
        return (node.end = ParseExpr ()) && (!Take (CwSKeyword::STEP) || (node.step = ParseExpr ()));
    case CwSForKind::Repository: break;
    }
    return true;
}

// TRY statements [ SUCCESS statements ] [ ( CATCH | CATCHALL ) statements ] [ SUCCESS statements ] ENDTRY,
// with one SUCCESS at most
CwSObject* CwSParser::ParseTry (Body body)
{
    const Place start = Here ();
    Take (CwSKeyword::TRY);
    CwSTry* const node = New<CwSTry> (start);
    if (!ParseStmnts (body, node->body))
        return nullptr;
    const bool isSuccessFirst = Take (CwSKeyword::SUCCESS);
    if (isSuccessFirst && !ParseStmnts (body, node->successPart))
        return nullptr;
    if (Take (CwSKeyword::CATCH))
        node->handler = CwSCatch::Catch;
    else if (Take (CwSKeyword::CATCHALL))
        node->handler = CwSCatch::CatchAll;
    if (node->handler != CwSCatch::None && !ParseStmnts (body, node->catchPart))
        return nullptr;
    if (!isSuccessFirst && Take (CwSKeyword::SUCCESS) && !ParseStmnts (body, node->successPart))
        return nullptr;
    if (Take (CwSKeyword::ENDTRY))
        return node;
    return FailUnclosed (start, 14628,
                         {"Fehlendes ENDTRY am Ende des TRY-Blocks", "Missing ENDTRY at end of TRY block"});
}

// USING "(" item { "," item } ")" statements ENDUSING
CwSObject* CwSParser::ParseUsing (Body body)
{
    constexpr int id = 14765;
    const Place start = Here ();
    Take (CwSKeyword::USING);
    CwSUsing* const node = New<CwSUsing> (start);
    if (!Take ('('))
        return Fail (id, CwSParseTexts::missingOpen);
    std::vector<CwSUsingItem> items;
    do
        if (!ParseUsingItem (items.emplace_back ()))
            return nullptr;
    while (Take (','));
    if (!Take (')'))
        return Fail (id, CwSParseTexts::missingClose);
    node->items = Keep (items);
    if (!ParseStmnts (body, node->body))
        return nullptr;
    if (Take (CwSKeyword::ENDUSING))
        return node;
    return FailUnclosed (start, id,
                         {"Fehlendes ENDUSING am Ende des USING-Blocks", "Missing ENDUSING at end of USING block"});
}

// item = ( declaration | call ) CLEANUP ( call | name )
bool CwSParser::ParseUsingItem (CwSUsingItem& item)
{
    item.declaration = ParseVarDecl (DeclContext::Using, true);
    if (Failed () || (!item.declaration && !(item.acquire = ParseFuncCall ())))
        return false;
    if (!Take (CwSKeyword::CLEANUP))
        return Fail (14765, {"Erwarte das Schlüsselwort \"CLEANUP\"", "Expecting keyword \"CLEANUP\""});

    const Place start = Here ();
    CwSFuncCall* const call = item.declaration ? ParseRelease (item.declaration->name) : ParseFuncCall ();
    item.cleanup.type = CwSStmntKind::Call;
    item.cleanup.line = LineOf (start);
    item.cleanup.node = call;
    return call;
}

// A name alone is called with the variable.
CwSFuncCall* CwSParser::ParseRelease (std::string_view variable)
{
    const Place start = Here ();
    CwSExpr* const node = ParseAccessOrCall ();
    if (Failed ())
        return nullptr;
    if (node && node->kind == CwSNodeKind::FuncCall)
        return &node->As<CwSFuncCall> ();

    GoTo (start);
    const bool isReserved = CwSIsReserved (Peek ().keyword);
    CwSFuncCall* const call = New<CwSFuncCall> (start);
    call->name = TakeName ();
    if (call->name.empty ())
        return Fail (14765, CwSParseTexts::missingFunctionName);
    if (isReserved)
        return Fail (
            start, 0,
            {"Erwarte innerhalb der Klammern einen einzelnen String, der alle Parameter zur Freigabe des "
             "Wertes enthält",
             "Expecting a single string within the parantheses that contains all the parameters for releasing "
             "the value"});
    call->arguments = Keep (std::vector<CwSNamedExpr> {{{}, AccessTo (start, variable)}});
    return call;
}

// "{" statements "}", with variables of its own
CwSObject* CwSParser::ParseBlock (Body body)
{
    const Place start = Here ();
    Take ('{');
    CwSBlock* const node = New<CwSBlock> (start);
    List<CwSVarDecl*> locals (*this);
    if (!ParseStmnts ({body.locals ? &locals : nullptr, nullptr}, node->statements))
        return nullptr;
    node->locals = locals.Freeze ();
    if (Take ('}'))
        return node;
    return FailUnclosed (
        start, 14729,
        {"Fehlende schließende Klammer '}' am Ende des Blocks", "Missing closing bracket '}' at block end"});
}
