/*
 * Carries messages to and from the debugger as frames on a pipe: a type, a length in characters
 * and UTF-16 text that ends with a zero. Send and Receive close the stream at the first failure,
 * and later calls then fail at once. A Message is filled by Add and read by Take, line by line in
 * the order in which they came.
 */
#include "script/engine/CwSDebugger.h"

#include "base/CuBytes.h"
#include "base/CuStr.h"
#include "platform/text.h"
#include "script/engine/CwScript.h"

#include <functional>

namespace
{
constexpr std::uint32_t textFrame = 2;
constexpr std::uint32_t longestText = 1 << 20; // in characters: nobody who answers here has more to say
constexpr std::uint32_t look = 250;            // after so many milliseconds, whether the program shall end
}

CwSDebugger::~CwSDebugger ()
{
    if (IsOpen ())
        Send (Message ().Add ("Action", "Logout"));
}

bool CwSDebugger::Range::Holds (const CwSInstruction* place) const noexcept
{
    // std::less orders pointers even into different arrays, where a plain < promises nothing.
    return !std::less<> () (place, from) && std::less<> () (place, to);
}

CwSDebugger::Message& CwSDebugger::Message::Add (std::string_view key, std::string_view value)
{
    if (!text_.empty ())
        text_ += '\n';
    ((text_ += key) += ": ") += value;
    return *this;
}

std::optional<std::string> CwSDebugger::Message::Take (std::string_view key)
{
    const std::string_view rest = CuSkipBlanks (std::string_view (text_).substr (next_)),
                           line = rest.substr (0, rest.find ('\n'));
    const std::size_t colon = line.find (':');
    if (colon == line.npos || !CuStrIEqual (line.substr (0, colon), key))
        return std::nullopt;
    // Moves on only after a match, so another key can be tried on the same line. Behind "Action:
    // End" and its line feed next_ is 12; the min keeps it inside the text when no line feed
    // follows.
    next_ = text_.size () - rest.size () + std::min (line.size () + 1, rest.size ());
    return std::string (CuSkipBlanks (line.substr (colon + 1)));
}

bool CwSDebugger::Send (const Message& message)
{
    const std::u16string text = platform::toUtf16 (message.Text ());
    CuByteWriter frame;
    frame.Put (textFrame);
    // The closing zero counts: "Yes" has length 4 and takes 8 bytes.
    frame.Put (static_cast<std::uint32_t> (text.size () + 1));
    frame.PutWide (text);
    frame.Put (std::uint16_t {0});
    if (IsOpen () && stream_->write (frame.Data ()) == frame.Data ().size ())
        return true;
    Close ();
    return false;
}

std::optional<CwSDebugger::Message> CwSDebugger::Receive ()
{
    const std::string head = Read (8);
    CuByteReader numbers (head);
    const auto type = numbers.Get<std::uint32_t> (), length = numbers.Get<std::uint32_t> ();
    // The length is checked before anything of that size is read.
    if (numbers.Ok () && type == textFrame && length > 0 && length <= longestText)
    {
        const std::string bytes = Read (std::size_t {2} * length);
        CuByteReader reader (bytes);
        std::u16string text = reader.GetWide (length);
        if (reader.Ok () && text.back () == 0)
        {
            text.resize (text.find (u'\0'));
            return Message (platform::fromUtf16 (text));
        }
    }
    Close ();
    return std::nullopt;
}

// The debugger's user may think as long as he likes, but the program must still end when it is asked to.
std::string CwSDebugger::Read (std::size_t size)
{
    std::string data;
    while (IsOpen () && data.size () < size && !CwScript::WasInterrupted ())
    {
        data += stream_->read (size - data.size (), {nullptr, look});
        // A timeout only means another look; other errors end the wait, and data that is too short
        // makes Receive close the link.
        if (data.size () < size && platform::lastError () != platform::error::waitTimeout)
            break;
    }
    return data;
}
