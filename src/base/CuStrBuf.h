// The text buffer: texts are built here piece by piece, as lines, as literals or from patterns.
//
// A plain CuStrBuf is a scratch line: reading it with CStr says that its text has been used, so the next write or the
// next CStr starts afresh. The text handed out is the buffer's own, so it changes with the buffer. CuStrVar is the
// same without that habit, an ordinary variable. Where a text is only passed on, std::string does.
#pragma once

#include "base/CuFormat.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class CuStrBuf
{
public:
    enum class Quoting
    {
        Script,
        Escaped,
        Html
    };

    // What becomes of characters that no file name may hold: one "_" for all, a readable escape for each, or an
    // escape for everything that is not a plain letter or digit.
    enum class FileNameForm
    {
        Replaced,
        Escaped,
        Strict
    };

    CuStrBuf () = default;
    CuStrBuf (std::string text) noexcept : text_ (std::move (text)) {}
    CuStrBuf (std::string_view text) : text_ (text) {}
    CuStrBuf (const char* text) : text_ (text ? text : "") {}
    CuStrBuf (Quoting quoting, std::string_view text);

    // Lines added with AddLine stand before the older ones.
    void SetPrependLines (bool on) noexcept { prependLines_ = on; }

    const char* CStr ();
    std::string_view Peek () const noexcept { return Text (); }
    std::string Detach ();
    std::size_t Length () const noexcept { return Text ().size (); }
    bool IsEmpty () const noexcept { return text_.empty (); }

    void Clear () noexcept;
    void Assign (std::string_view text);

    void Append (std::string_view text);
    void AppendChar (char c);
    void AppendFill (std::size_t n, char c);
    void AppendNumber (std::integral auto value) { AppendFormat ("[*]", value); }
    void AppendPath (std::string_view piece) { AppendFormat ("[*]", CuPathPiece {piece}); }

    template <class... Arguments>
    void AppendFormat (const CuText& pattern, Arguments&&... arguments)
    {
        CuAppendFormat (Writable (), pattern, arguments...);
    }

    // A new line with the formatted text: below the others, or above them (SetPrependLines).
    template <class... Arguments>
    void AddLine (const CuText& pattern, Arguments&&... arguments)
    {
        AddFormattedLine (CuFormat (pattern, arguments...));
    }

    // Characters that HTML gives a meaning, and all beyond ASCII, become references; German letters get their names
    // when `umlautEntities` is set.
    void AppendHtml (std::string_view text, bool umlautEntities);

    // A QTZ literal. In script form, control characters leave the literal and join it again as expressions.
    void AppendScriptLiteral (std::string_view text, bool scriptForm, bool quotes);

    // Backslash escapes; with `separate`, a literal ends behind an escape that the next character could lengthen.
    void AppendEscapedLiteral (std::string_view text, bool separate, bool quotes);

    void TrimRight () noexcept;
    bool RemoveTrailingChar (char c) noexcept;
    bool RemoveTrailingBackslash () noexcept; // but not that of a drive's root
    std::size_t ReplaceChar (char from, char to) noexcept;
    void ToCrLf ();
    void ToLf ();
    bool EncodeFileName (FileNameForm form);

    // Replaces every occurrence; returns how many there were. With `spacing`, a replacement that begins with "=" is
    // kept apart from an assignment's own "=" before it.
    std::size_t ReplaceAll (std::string_view find, std::string_view replacement, bool caseSensitive = false,
                            bool spacing = false);

protected:
    explicit CuStrBuf (bool autoReset) noexcept : autoReset_ (autoReset) {}
    CuStrBuf (bool autoReset, std::string text) noexcept : text_ (std::move (text)), autoReset_ (autoReset) {}

private:
    std::string& Text () const noexcept
    {
        if (!linesAbove_.empty ())
            JoinLines ();
        return text_;
    }
    void JoinLines () const noexcept;
    std::string& Writable () noexcept;
    void AddFormattedLine (std::string line);

    // Lines above the text join it when it is read: many of them would move it many times. There are none above an
    // empty text.
    mutable std::string text_;
    mutable std::vector<std::string> linesAbove_;
    bool autoReset_ = true;
    bool resetPending_ = false;
    bool prependLines_ = false;
};

class CuStrVar : public CuStrBuf
{
public:
    CuStrVar () noexcept : CuStrBuf (false) {}
    CuStrVar (std::string text) noexcept : CuStrBuf (false, std::move (text)) {}
    CuStrVar (std::string_view text) : CuStrBuf (false, std::string (text)) {}
    CuStrVar (const char* text) : CuStrBuf (false, text ? text : "") {}
};
