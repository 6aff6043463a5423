// Documentation blocks: lines that begin with a tag, each with the lines of text below it.
#include "base/CuStr.h"
#include "script/parser/CwSDocTags.h"
#include "script/parser/CwSParseTexts.h"
#include "script/parser/CwSParser.h"

#include <algorithm>

namespace
{
constexpr int docId = 14759;

using Tag = CwSDocTag;

// What a block can contain beside the tag that begins it.
std::span<const Tag> tagsOf (Tag block)
{
    static constexpr Tag function[] = {Tag::Category, Tag::Keywords, Tag::Parameter, Tag::Default,
                                       Tag::Result,   Tag::Example,  Tag::Header,    Tag::SeeAlso};
    static constexpr Tag structure[] = {Tag::Category, Tag::Keywords, Tag::Element,
                                        Tag::Example,  Tag::Header,   Tag::SeeAlso};
    static constexpr Tag concept_[] = {Tag::Title,   Tag::Category, Tag::Keywords,
                                       Tag::Example, Tag::Header,   Tag::SeeAlso};
    static constexpr Tag description[] = {Tag::Title, Tag::Details, Tag::Author, Tag::Company, Tag::Date};
    static constexpr Tag version[] = {Tag::Details, Tag::Author, Tag::Company, Tag::Date, Tag::Version};
    switch (block)
    {
    case Tag::Function: return function;
    case Tag::Struct: return structure;
    case Tag::Concept: return concept_;
    case Tag::FileDescription: return description;
    case Tag::FileVersion: return version;
    default: return {};
    }
}

constexpr Tag onceOnly[] = {Tag::Category, Tag::Keywords, Tag::Result, Tag::Title,  Tag::Details,
                            Tag::Author,   Tag::Company,  Tag::Date,   Tag::Version};

constexpr CuText textBehindTag {"In dieser Zeile darf hinter dem Dokumentations-Tag kein Text stehen",
                                "There may be no text on this line following the documentation tag"};

// Code is moved to the left as far as all of its lines allow.
void removeIndent (std::vector<CwSDocRow>& rows)
{
    std::size_t indent = 999;
    for (const CwSDocRow& row : rows)
        if (!row.text.empty ())
            indent = std::min (indent, row.text.size () - CuSkipWhite (row.text).size ());
    if (indent < 999)
        for (CwSDocRow& row : rows)
            row.text.remove_prefix (std::min (indent, row.text.size ()));
}

// The cells of a table's row: "||" is one "|" inside a cell.
std::vector<std::string> splitCells (std::string_view text)
{
    std::vector<std::string> cells (1);
    for (std::size_t i = 0; i < text.size (); ++i)
        if (text[i] != '|')
            cells.back () += text[i];
        else if (i + 1 < text.size () && text[i + 1] == '|')
            cells.back () += text[i++];
        else
            cells.emplace_back ();
    for (std::string& cell : cells)
        cell = CuTrim (cell);
    return cells;
}
}

// block = begin-tag { tag [ text ] body } end-tag
//
// False where no block of this kind begins, and after an error.
bool CwSParser::ParseDocComment (CwSDocTag block, CwSDoc& documentation)
{
    const Place start = Here ();
    if (!IsAt ('#') || !TakeTag (DocTagName (block)))
        return false;
    GoTo (start);

    std::vector<CwSDocEntry> entries;
    std::vector<std::vector<CwSDocRow>> rows;
    std::size_t open = 0; // the entry that takes the lines below
    while (true)
    {
        const Place place = Here ();
        std::string_view line = TakeLine ();
        if (const Tag end = CwSTakeDocEnd (line); end != Tag::None)
        {
            if (DocEndTagName (end) != DocEndTagName (block))
                return Fail (place, docId,
                             {"Der Dokumentationsbereich [*], der in Zeile [*] beginnt, kann nicht durch dieses Tag "
                              "abgeschlossen werden",
                              "The documentation area [*] started in line [*] can not be finished through this tag"},
                             DocTagName (block), start.line);
            if (!CuTrim (line).empty ())
                return Fail (place, docId, textBehindTag);
            break;
        }
        const Tag tag = CwSTakeDocTag (line);
        if (tag == Tag::None)
            return Fail (place, docId,
                         {"Dieses Dokumentations-Tag kann hier nicht verwendet werden oder ist falsch geschrieben",
                          "This documentation tag can not be used here, or is mispelled"});

        entries.push_back ({.tag = tag, .line = LineOf (place)});
        rows.emplace_back ();
        const CwSDocBody body = CwSDocRuleOf (tag).body;
        if (body != CwSDocBody::None)
            open = entries.size () - 1;
        if (!ParseDocBody (body == CwSDocBody::None ? CwSDocBody::Rich : body, rows[open]) ||
            !CheckDocGoesOn (start, block) || !ReadDocText (place, line, entries.back ()))
            return false;
        if (body == CwSDocBody::Example)
            removeIndent (rows[open]);
    }

    for (std::size_t i = 0; i < entries.size (); ++i)
        entries[i].rows = Keep (rows[i]);
    documentation = Keep (entries);
    return CheckDoc (start, block, documentation);
}

// Behind a body: the next tag of this block must follow, not the start of another block or the end of the file.
bool CwSParser::CheckDocGoesOn (Place start, CwSDocTag block)
{
    if (AtEnd ())
        return Fail (start, docId,
                     {"Der Dokumentationsbereich [*] ist bis zum Ende der Datei nicht abgeschlossen",
                      "The documentation area [*] is not finished until the end of the file"},
                     DocTagName (block));
    std::string_view next = Rest ();
    if (CwSTakeDocBegin (next) == Tag::None)
        return true;
    return Fail (
        docId,
        {"Der Dokumentationsbereich [1], der in Zeile [2] beginnt, kann keinen weiteren Dokumentationsbereich "
         "enthalten; bitte prüfen Sie, ob der Bereich in Zeile [2] mit dem richtigen Tag abgeschlossen wird",
         "The documentation area [1] started in line [2] can not contain another documentation area; please "
         "check if the area in line [2] has the correct finisher tag"},
        DocTagName (block), start.line);
}

// What stands behind a tag on its line.
bool CwSParser::ReadDocText (Place place, std::string_view text, CwSDocEntry& entry)
{
    const CwSDocRule& rule = CwSDocRuleOf (entry.tag);
    text = CuTrim (text);
    if (rule.text == CwSDocText::Forbidden && !text.empty ())
        return Fail (place, docId, textBehindTag);
    if (rule.hasLevel && text.size () > 1 && text[0] >= '1' && text[0] <= '5' && text[1] == '|')
    {
        entry.level = text[0] - '0';
        text = CuSkipBlanks (text.substr (2));
    }
    if (rule.text == CwSDocText::Required && text.empty ())
        return Fail (place, docId,
                     {"Erwarte einen Namen oder Titel hinter dem Dokumentations-Tag",
                      "Expecting a name or a title after the documentation tag"});
    entry.text = text;
    return true;
}

// The lines below a tag, up to a line that begins with "#" and is none of the tables, lists and notes of a rich body.
bool CwSParser::ParseDocBody (CwSDocBody kind, std::vector<CwSDocRow>& rows)
{
    const bool hasParagraphs = kind == CwSDocBody::Rich || kind == CwSDocBody::Plain;
    std::size_t emptyLines = 0;
    while (!Rest ().empty ())
    {
        const Place place = Cursor ();
        const std::string_view line = PeekLine (), text = CuSkipWhite (line);
        if (text.starts_with ('#'))
        {
            const std::size_t before = rows.size ();
            if (kind != CwSDocBody::Rich || !ParseDocItems (rows) || rows.size () == before)
                break;
            continue;
        }
        if (text.empty ())
        {
            TakeLine ();
            ++emptyLines;
            continue;
        }

        if (kind == CwSDocBody::Example && !rows.empty ())
            rows.resize (rows.size () + emptyLines, {.line = LineOf (place)});
        emptyLines = 0;
        rows.push_back ({.line = LineOf (place), .text = kind == CwSDocBody::Example ? line : text});
        if (hasParagraphs)
            rows.back ().text = TakeParagraph ();
        else
            TakeLine ();
    }
    return !Failed ();
}

// Lines up to an empty one or the next tag, joined with blanks.
std::string_view CwSParser::TakeParagraph ()
{
    std::string text;
    for (; !Rest ().empty (); TakeLine ())
    {
        const std::string_view line = CuTrim (PeekLine ());
        if (line.empty () || line.starts_with ('#'))
            break;
        (text += text.empty () ? "" : " ") += line;
    }
    return pool_.StrDup (text);
}

// A table, a list or a note, if one stands here.
bool CwSParser::ParseDocItems (std::vector<CwSDocRow>& rows)
{
    const Place start = Here ();
    for (const CwSDocNote& note : CwSDocNotes)
    {
        std::string_view line = PeekLine ();
        if (!CwSTakeTagWord (line, note.name))
            continue;
        TakeLine ();
        rows.push_back ({.kind = note.kind, .line = LineOf (start), .title = CuTrim (line)});
        rows.back ().text = TakeParagraph ();
        return true;
    }
    return ParseDocCells (CwSDocRowKind::Table, "#Table", "#TableKey", rows) &&
           ParseDocCells (CwSDocRowKind::List, "#List", "#ListKey", rows);
}

// The rows of a table or the items of a list: lines that begin with one of two tags, the second for key rows.
bool CwSParser::ParseDocCells (CwSDocRowKind kind, std::string_view tag, std::string_view keyTag,
                               std::vector<CwSDocRow>& rows)
{
    std::vector<CwSDocCells> list;
    const std::uint32_t line = LineOf (Here ());
    while (true)
    {
        const Place place = Cursor ();
        std::string_view text = CuSkipWhite (TakeLine ());
        const bool isKey = (kind == CwSDocRowKind::List || !list.empty ()) && CwSTakeTagWord (text, keyTag);
        if (!isKey && !CwSTakeTagWord (text, tag))
        {
            GoTo (place);
            break;
        }
        text = CuTrim (text);
        if (text.empty ())
            return kind == CwSDocRowKind::Table ? Fail (place, docId,
                                                        {"Die Tabellenzeile muss mindestens eine Spalte enthalten",
                                                         "The table row must contain at least one column"})
                                                : Fail (place, docId,
                                                        {"Die Listenzeile muss mindestens ein Textzeichen enthalten",
                                                         "The list row must contain at least one text character"});

        std::vector<std::string_view> cells {text};
        if (kind == CwSDocRowKind::Table)
        {
            cells.clear ();
            for (const std::string& cell : splitCells (text))
                cells.push_back (pool_.StrDup (cell));
        }
        if (!list.empty () && cells.size () != list[0].cells.size ())
            return Fail (place, docId,
                         {"Die Tabellenzeile enthält [*] Spalten, während der Tabellenkopf [*] Spalten definiert",
                          "The table row contains [*] columns while the table header defines [*] columns"},
                         cells.size (), list[0].cells.size ());
        list.push_back ({.isKey = isKey, .cells = Keep (cells)});
    }
    if (!list.empty ())
        rows.push_back ({.kind = kind, .line = line, .cells = Keep (list)});
    return true;
}

// Which tags a block can have, and how often.
bool CwSParser::CheckDoc (Place start, CwSDocTag block, CwSDoc documentation)
{
    const std::span<const Tag> allowed = tagsOf (block);
    for (std::size_t i = 1; i < documentation.size (); ++i)
    {
        const CwSDocEntry& entry = documentation[i];
        if (entry.tag == Tag::Default && documentation[i - 1].tag != Tag::Parameter)
            return Fail (
                start, docId,
                {"Das Dokumentations-Tag [*] in Zeile [*] kann nur direkt hinter einem [*]-Tag verwendet werden",
                 "The documentation tag [*] in line [*] may only be used directly following a [*] tag"},
                DocTagName (entry.tag), entry.line, DocTagName (Tag::Parameter));
        if (std::ranges::find (allowed, entry.tag) == allowed.end ())
            return Fail (start, docId,
                         {"Das Dokumentations-Tag [*] in Zeile [*] kann in diesem Bereich nicht verwendet werden",
                          "The documentation tag [*] in line [*] may not be used in this area"},
                         DocTagName (entry.tag), entry.line);
    }
    for (const Tag tag : onceOnly)
    {
        const auto first = std::ranges::find (documentation, tag, &CwSDocEntry::tag);
        if (first == documentation.end ())
            continue;
        const auto second =
            std::find_if (first + 1, documentation.end (), [&] (auto& entry) { return entry.tag == tag; });
        if (second != documentation.end ())
            return Fail (
                start, docId,
                {"Das Dokumentations-Tag [*] kann in diesem Bereich nur einmal verwendet werden, wurde aber "
                 "mehrfach gefunden (in den Zeilen [*] und [*])",
                 "the documentation tag [*] may only be used once in this area, but was found multiple time (in "
                 "lines [*] and [*])"},
                DocTagName (tag), first->line, second->line);
    }
    if (block == Tag::Concept &&
        std::ranges::find (documentation, Tag::Title, &CwSDocEntry::tag) == documentation.end ())
        return Fail (start, docId,
                     {"In einem [*]-Dokumentationsbereich muss das Tag [*] genau einmal angegeben werden",
                      "In a [*] documentation area the tag [*] must be specified exactly one time"},
                     DocTagName (block), DocTagName (Tag::Title));
    return true;
}
