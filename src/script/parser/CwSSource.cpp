/*
 * Copies a script line by line into a buffer from the pool, leaving out comments and checking that
 * strings are closed. PrepareSource cuts the text into lines and hands them in order to a
 * Preparation, which remembers between lines whether it is in a comment, a documentation block or
 * an embedded script. AddLine copies lines of the latter two without looking into them and sends
 * the others through AddCode. Each line that succeeds yields exactly one line break, even inside a
 * comment, which keeps the line numbers valid. An open string stops the work at once, an open
 * comment is noticed only in Finish.
 */
#include "script/parser/CwSSource.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "script/parser/CwSDocTags.h"

#include <cstring>

namespace
{
constexpr std::string_view scriptHeader = "@---IntScript:";

// The characters of code that need a look; all others are copied in one go.
constexpr std::array<bool, 256> marksOf (std::string_view characters)
{
    // The cast matters where char is signed: '\xA0' would be a negative index there.
    std::array<bool, 256> marks {};
    for (const char c : characters)
        marks[static_cast<unsigned char> (c)] = true;
    return marks;
}
// AddCode turns it into a plain blank. In a string it stays, since AddString copies strings whole.
constexpr char hardBlank = '\xA0'; // comes along with code from a page or a chat, and looks like any other
constexpr auto codeMarks = marksOf ("\"';/\xA0");

// Call AddLine for each line in order, then Finish once. After AddLine has returned false the
// output breaks off in the middle of a line and is of no use.
class Preparation
{
public:
    Preparation (char* out, std::string_view fileName, std::vector<std::uint32_t>* tabs)
        : out_ (out), fileName_ (fileName), tabs_ (tabs)
    {
    }

    bool AddLine (std::string_view line)
    {
        // Counted before anything else, so messages and `tabs` number the lines from 1.
        ++line_;
        line = CuTrimRight (line);
        const std::string_view code = CuSkipWhite (line);
        // Within a comment IsVerbatim is not even asked, so a "#" or "@" there cannot open a
        // block. Verbatim lines keep their indentation, code loses it.
        if (depth_ == 0 && IsVerbatim (code))
            Copy (line);
        else if (!AddCode (code))
            return false;
        *out_++ = '\n';
        return true;
    }

    char* Finish ()
    {
        // Only comments are checked here. A documentation block or script still open at the end of
        // the file gives no message.
        if (depth_ == 0)
            return out_;
        CuFail (14616,
                {"Fehler in Datei \"[*]\": fehlendes abschließendes */ für den Kommentar, der in Zeile [*] beginnt.",
                 "Error in file \"[*]\": missing closing */ for comment starting in line [*]."},
                fileName_, commentLine_);
        return nullptr;
    }

private:
    // Whether the line belongs to a documentation block or a script in another language, its first and last included.
    bool IsVerbatim (std::string_view code)
    {
        // The state before the line is kept because the closing line resets it but still belongs
        // to the block. At most one of the two flags is set, so a "#" inside a script begins no
        // documentation.
        const bool wasVerbatim = inDocumentation_ || inScript_;
        if (inScript_)
            inScript_ = !IsScriptEnd (code);
        else if (inDocumentation_)
            inDocumentation_ = CwSTakeDocEnd (code) == CwSDocTag::None;
        else if (!code.empty () && code[0] == '#')
            inDocumentation_ = CwSTakeDocBegin (code) != CwSDocTag::None;
        else if (!code.empty () && code[0] == '@')
            inScript_ = CuStartsWith (code, scriptHeader);
        return wasVerbatim || inDocumentation_ || inScript_;
    }

    static bool IsScriptEnd (std::string_view code)
    {
        if (!CuStartsWith (code, scriptHeader))
            return false;
        code = CuSkipBlanks (code.substr (scriptHeader.size ()));
        // "@---IntScript: END" closes the script. With any other word behind the header, ENDING
        // for example, the next script begins and the state stays as it is.
        return CuStartsWith (code, "END") && (code.size () == 3 || !CuIsWordChar (code[3]));
    }

    bool AddCode (std::string_view code)
    {
        while (!code.empty ())
        {
            // `depth_` may come from an earlier line, so a line can begin inside a comment.
            // SkipComment takes at least one character each time, which ends the loop.
            if (depth_ > 0)
            {
                SkipComment (code);
                continue;
            }
            std::size_t plain = 0;
            while (plain < code.size () && !codeMarks[static_cast<unsigned char> (code[plain])])
                ++plain;
            Copy (code.substr (0, plain));
            code.remove_prefix (plain);
            if (code.empty ())
                break;

            // The rest of the line is dropped. Such a sign within a string never gets here,
            // because AddString has taken the string as a whole.
            if (code[0] == ';' || code.starts_with ("//"))
                return true;
            if (code.starts_with ("/*"))
            {
                // Set only for the outermost comment, so the message in Finish names the line
                // where that one begins.
                commentLine_ = line_;
                depth_ = 1;
                code.remove_prefix (2);
            }
            else if (code[0] == '/' || code[0] == hardBlank)
            {
                Copy (code[0] == '/' ? "/" : " ");
                code.remove_prefix (1);
            }
            else if (!AddString (code))
                return false;
        }
        return true;
    }

    // Comments nest. One between two words separates them, as a blank does.
    void SkipComment (std::string_view& code)
    {
        const std::size_t mark = code.find_first_of ("*/");
        code.remove_prefix (std::min (mark, code.size ()));
        if (code.starts_with ("/*"))
            ++depth_;
        else if (code.starts_with ("*/"))
        {
            if (--depth_ == 0)
                Copy (" ");
        }
        else
        {
            code.remove_prefix (!code.empty ());
            return;
        }
        code.remove_prefix (2);
    }

    // A doubled quote does not end the string.
    bool AddString (std::string_view& code)
    {
        const char quote = code[0];
        std::size_t end = 0;
        // In "a""b" the search stops at 2, sees a quote at 3, steps onto it and goes on from 4 to
        // the real end at 5. With no quote left, `end` is npos, which fails the first condition
        // and ends the loop.
        do
            end = code.find (quote, end + 1);
        while (end < code.size () - 1 && code[end + 1] == quote && ++end);
        if (end == std::string_view::npos)
        {
            CuFail (quote == '"' ? 14614 : 14615,
                    {"Fehler in Zeile [*] der Datei \"[*]\": fehlendes abschließendes \" für den String \"[*]\".",
                     "Error in line [*] of file \"[*]\": missing closing \" character for string \"[*]\"."},
                    line_, fileName_, code);
            // The extra hint is for a single quote with a blank behind it, which looks like a
            // comment from another language.
            return code.starts_with ("' ") &&
                   CuFail (0, {"Kommentare beginnen mit ; oder //.", "Comments begin with ; or //."});
        }
        // A line with two such strings is entered twice.
        if (tabs_ && code.substr (0, end).find ('\t') != code.npos)
            tabs_->push_back (line_);
        Copy (code.substr (0, end + 1));
        code.remove_prefix (end + 1);
        return true;
    }

    void Copy (std::string_view text) noexcept
    {
        // Relies on the buffer from PrepareSource: no piece written is longer than the text it
        // replaces.
        std::memcpy (out_, text.data (), text.size ());
        out_ += text.size ();
    }

    char* out_;
    std::string_view fileName_;
    std::vector<std::uint32_t>* const tabs_;
    std::uint32_t line_ = 0;
    std::uint32_t commentLine_ = 0;
    int depth_ = 0; // of comments
    bool inDocumentation_ = false;
    bool inScript_ = false;
};
}

std::optional<std::string_view> PrepareSource (CuMemPool& pool, std::string_view fileName, std::string_view text,
                                               std::vector<std::uint32_t>* tabs)
{
    // Nothing grows, except that the last line gets its end.
    char* const start = static_cast<char*> (pool.Alloc (text.size () + 2));
    Preparation preparation (start, fileName, tabs);
    while (!text.empty ())
    {
        // The last line may lack its line break; both uses of min keep the cut within the text
        // then.
        const std::size_t length = std::min (text.find ('\n'), text.size ());
        if (!preparation.AddLine (text.substr (0, length)))
            return std::nullopt;
        text.remove_prefix (std::min (length + 1, text.size ()));
    }
    const char* const end = preparation.Finish ();
    if (!end)
        return std::nullopt;
    return std::string_view (start, end - start);
}
