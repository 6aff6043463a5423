// What the check of a definition tells although the form can be shown: entries that nobody reads and handlers that
// nobody calls. Most of them are misspelt.
#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "forms/form/CmCompoData.h"
#include "forms/form/CmCompoDataScript.h"
#include "report/CuMsgSink.h"
#include "settings/CwCfgFile.h"

#include <algorithm>

using namespace CwSWarning;

namespace
{
// Searches the raw text of the definition for an entry and gives its line, counted from 1, or 0 if
// it is not there. Entry "Width" of section "Page" is found at "Width = 5" below "[Page]", as only
// the trimmed part before the '=' is compared.
std::uint32_t lineOf (std::string_view definition, std::string_view section, std::string_view entry)
{
    const std::string header = CuFormat ("[[*]]", section);
    bool isInSection = false;
    for (std::uint32_t line = 1; !definition.empty (); ++line)
    {
        const std::size_t end = std::min (definition.find ('\n'), definition.size ());
        const std::string_view text = CuTrim (definition.substr (0, end));
        // The last line may have no '\n'. Then end is the size of the rest, and without the limit
        // end + 1 would cut off more than is left.
        definition.remove_prefix (std::min (end + 1, definition.size ()));
        // Each header sets the flag anew, so a section that stands in the text twice is searched
        // in both places.
        if (text.starts_with ('['))
            isInSection = CuStrIEqual (text, header);
        else if (isInSection && CuStrIEqual (CuTrim (text.substr (0, text.find ('='))), entry))
            return line;
    }
    return 0;
}

// The forms of one file share their handlers.
bool hasVariable (const CwCfgFile& definition, std::string_view name)
{
    return std::ranges::any_of (
        definition.SectionNames (), [&] (const std::string& section)
        { return CuStartsWith (section, "Data|") && CuStrIEqual (definition.GetValue (section, "Config"), name); });
}
}

// Gathers its warnings in checkMessages_: entries from Unread, handlers in the script that match
// only half of what they need, and variables with a '=' in their name. Unless isCheckOnly_ is set,
// they are taken out again at the end and handed to CuMsgSink; otherwise they stay there.
void CmCompoData::CheckUse ()
{
    const auto warn = [this] (const std::string& file, std::uint32_t line, Code code, std::string text)
    {
        checkMessages_.push_back ({.file = file,
                                   .line = line,
                                   .severity = CwSMsg::Severity::Warning,
                                   .code = code,
                                   .text = std::move (text)});
    };
    for (const auto& [section, entry] : Unread ())
        warn (file_, lineOf (source_->Text (), section, entry), UnreadEntry,
              CuFormat ({"Der Eintrag \"[*]\" der Sektion [[*]] hat hier keine Wirkung.",
                         "Entry \"[*]\" in section [[*]] has no effect here."},
                        entry, section));

    const std::shared_ptr<CwCfgFile> definition = source_->OpenConfig ();
    // Without a script or a definition only the handlers go unchecked; the checks before and after
    // still run.
    if (script_ && definition)
        for (const CwSLoadedFile& file : script_->Program ().files)
            for (const CwSFunc* const function : file.lists.functions)
            {
                const std::string_view name = StripStructNameSuffix (function->name);
                // The first underscore separates the two halves: "DataOnChange_Zip_Code" gives the
                // event "DataOnChange" and the variable "Zip_Code".
                const std::size_t end = name.find ('_');
                if (!CuStartsWith (name, "DataOn") || end == std::string_view::npos)
                    continue;
                const std::string_view event = name.substr (0, end), variable = name.substr (end + 1);
                const bool isEvent =
                    std::ranges::any_of (CmCompoDataEventRows (), [event] (const CmCompoDataEventRow& row)
                                         { return row.isOfField && CuStrIEqual (row.name, event); });
                const bool isVariable = hasVariable (*definition, variable);
                // A warning needs exactly one known half. If both are known the handler fits, and
                // if neither is, the function gets no warning, although its name begins with
                // "DataOn".
                if (isEvent && !isVariable)
                    warn (file.path, function->line, UncalledHandler,
                          CuFormat ({"Kein Eingabefeld ruft den Handler \"[*]\" auf: Keines heißt \"[*]\".",
                                     "No control calls the handler \"[*]\": none has the name \"[*]\"."},
                                    name, variable));
                else if (!isEvent && isVariable)
                    warn (file.path, function->line, UncalledHandler,
                          CuFormat ({"Kein Eingabefeld ruft den Handler \"[*]\" auf: Es gibt kein Ereignis \"[*]\".",
                                     "No control calls the handler \"[*]\": there is no event \"[*]\"."},
                                    name, event));
            }
    // No line is looked up for these, so they carry 0, as lineOf gives for an entry that it does
    // not find.
    for (const CwSetVarVar& variable : Variables ())
        if (variable.config.find ('=') != std::string::npos)
            warn (file_, 0, JoinedEntries,
                  CuFormat ({"Ein Eingabefeld heißt \"[*]\". Fehlt dort ein Komma zwischen zwei Einträgen?",
                             "A control has the name \"[*]\". Is a comma missing there between two entries?"},
                            variable.config));
    CwSMsg::SortList (checkMessages_);
    if (!isCheckOnly_)
        for (const CwSMsg& message : TakeCheckMessages ())
            CuMsgSink::NoteForAuthors (FormatMessageList ({&message, 1}, CwSMsg::Severity::Warning));
}
