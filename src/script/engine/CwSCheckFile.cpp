#include "script/engine/CwSCheckFile.h"

#include "base/CuListText.h"
#include "files/CuFileTarget.h"
#include "files/CuPath.h"
#include "files/CuTempName.h"
#include "platform/files/files.h"
#include "platform/text.h"
#include "script/engine/CwSCheck.h"
#include "script/loading/CwSLoader.h"
#include "script/loading/CwSReadFile.h"
#include "script/parser/CwSPrint.h"
#include "script/parser/CwSSource.h"
#include "script/value/CwSPathOf.h"

#include <algorithm>
#include <iterator>
#include <optional>

namespace
{
// A script that names the libraries and uses the file.
class Frame
{
public:
    Frame (std::string_view file, std::string_view libraries)
    {
        constexpr std::string_view mark = "\xEF\xBB\xBF"; // so that no name can be read in another way
        std::string text;
        for (const std::string& library : CuSplitEscaped (libraries, '|', '\\', true))
            text += CuFormat ("Lib (\"[*]\")\n", QuoteScriptString (library));
        text += CuFormat ("Uses (\"[*]\")\n", QuoteScriptString (file));
        path_ = CuPath::MakeTempName (CuTempName::InTempDir | CuTempName::Create, {}, "Check");
        platform::replaceFile ({path_}, std::string (mark) + platform::toUtf8 (text));
    }
    ~Frame () { platform::deleteFile ({path_}); }
    Frame (const Frame&) = delete;
    Frame& operator= (const Frame&) = delete;

    const std::string& Path () const noexcept { return path_; }

private:
    std::string path_;
};

// Tabs become blanks as a script is read, so the text that is run cannot show them any more.
void findTabs (CuMemPool& pool, const CwSProgram& program, std::vector<CwSMsg>& messages)
{
    constexpr CuText explanation {
        "Ein Tabulatorzeichen in einem String wird beim Lesen des Skripts durch Leerzeichen "
        "ersetzt; bitte verwenden Sie stattdessen ccTab.",
        "A tab character within a string is replaced by blanks when the script is read; "
        "please use ccTab instead."};
    const CuMsgSuppress quiet; // enciphered files are no text
    for (const CwSLoadedFile& file : program.files)
    {
        std::vector<std::uint32_t> lines;
        const bool isFile = file.library.empty () && !CuDrive::InfoOf (file.path).isStream; // which can be read again
        const auto text = isFile ? ReadBytes (file.path) : std::nullopt;
        if (text && PrepareSource (pool, file.path, *text, &lines))
            for (const std::uint32_t line : lines)
                messages.push_back ({.file = file.path,
                                     .line = line,
                                     .severity = CwSMsg::Severity::Warning,
                                     .code = CwSWarning::TabInText,
                                     .text = std::string (CuPickText (explanation))});
    }
}

// What the thread had to say before waits: findings are taken from its messages.
class Aside
{
public:
    Aside () : before_ (CwSMessage::Take ()) {}
    ~Aside ()
    {
        CwSMessage::Take ();
        std::move (before_).Put ();
    }
    Aside (const Aside&) = delete;
    Aside& operator= (const Aside&) = delete;

private:
    CwSMessage before_;
};
}

bool CheckScriptFile (CwScriptAdd& host, std::string_view path, std::vector<CwSMsg>& messages,
                      const CwSCheckOptions& options)
{
    messages.clear ();
    const Aside aside;
    const std::string full = CuPath::FullPathWide (CwSPathOf (path)).value_or (std::string (path));
    CwSMessage::Take (); // loading says it, too
    std::optional<Frame> frame;
    if (!options.libraries.empty ())
        frame.emplace (full, options.libraries);

    CwScript engine (CwScript::Globals::PerRun, &host);
    CwSProgram program;
    if (!CwSLoader (engine.Pool (), host, &messages).LoadScriptFile (frame ? frame->Path () : full, program))
    {
        CwSMessage message = CwSMessage::Take ();
        if (messages.empty ())
            messages.push_back ({.code = message.id, .text = std::move (message.text)});
        CwSMsg::SortList (messages);
        return false;
    }

    const CwSExtensions::Check constants (host.extensions, program);
    CwSCheck check (engine);
    const bool isWhole = check.CheckProgram (program, full);
    std::ranges::move (check.messages, std::back_inserter (messages));
    findTabs (engine.Pool (), program, messages);
    if (options.checkDocumentation)
        CheckProgramDocumentation (program, messages);
    CwSMsg::SortList (messages);
    return isWhole;
}

bool CheckHandlerPrototype (const CwSFunc& function, std::span<const CwSTypeDesc> parameters, CwSTypeDesc result)
{
    constexpr int id = 14753;
    const std::size_t count = function.parameters.size ();
    if (count != parameters.size ())
        return parameters.size () == 1 ? CuFail (id,
                                                 {"Es wird 1 Parameter erwartet, gefunden wurden aber [*].",
                                                  "Exptecting 1 parameter, but found [*]."},
                                                 count)
                                       : CuFail (id,
                                                 {"Es werden [*] Parameter erwartet, gefunden wurden aber [*].",
                                                  "Exptecting [*] parameters, but found [*]."},
                                                 parameters.size (), count);
    if (!function.result.IsIdentical (result))
        return CuFail (id,
                       {"Der Rückgabewert der Funktion sollte vom Typ [*] sein, gefunden wurde aber [*].",
                        "The function's return value should be of type [*], but found [*]."},
                       result.GetName (), function.result.GetName ());
    if (function.isCallback)
        return CuFail (id, {"Callbacks sind hier nicht erlaubt.", "Callbacks are not allowed here."});
    for (std::size_t i = 0; i < count; ++i)
        if (const CwSVarDecl& parameter = *function.parameters[i]; !parameter.type.IsIdentical (parameters[i]))
            return CuFail (id,
                           {"Der Parameter [*] ([*]) sollte vom Typ [*] sein, gefunden wurde aber [*].",
                            "Expecting parameter [*] ([*]) to be of type [*], but found [*]."},
                           i + 1, StripStructNameSuffix (parameter.name), parameters[i].GetName (),
                           parameter.type.GetName ());
    return true;
}
