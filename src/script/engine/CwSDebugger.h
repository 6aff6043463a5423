// The link to a script debugger, a program of its own that waits for scripts at a named pipe.
//
// A host looks for it once, before its first script runs. Where there is none, scripts are turned into code that knows
// nothing of debuggers; where there is one, each statement begins with an instruction that asks it. Whatever goes wrong
// ends the link without a word, and the script goes on alone.
#pragma once

#include "platform/programs/pipe.h"

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct CwSInstruction;

class CwSDebugger
{
public:
    explicit CwSDebugger (platform::PipeStream stream) : stream_ (std::move (stream)) {}
    ~CwSDebugger ();
    CwSDebugger (const CwSDebugger&) = delete;
    CwSDebugger& operator= (const CwSDebugger&) = delete;

    bool IsOpen () const noexcept { return stream_.has_value (); }
    void Close () noexcept { stream_.reset (); }

    // Both ends talk in lines, "Key: Value". A failure closes the link.
    class Message
    {
    public:
        Message () = default;
        explicit Message (std::string text) : text_ (std::move (text)) {}

        Message& Add (std::string_view key, std::string_view value);

        // The next line, if it has this key; nothing otherwise.
        std::optional<std::string> Take (std::string_view key);

        const std::string& Text () const noexcept { return text_; }

    private:
        std::string text_;
        std::size_t next_ = 0;
    };
    bool Send (const Message& message);
    std::optional<Message> Receive ();

    // ---- How the script goes on until it stops again

    // Addresses of code are compared here, never read: it may be gone.
    struct Range
    {
        const CwSInstruction *from, *to;
        bool Holds (const CwSInstruction* place) const noexcept;
    };

    // A statement that shall run as one step: what it calls does not stop, the statements inside of it do.
    struct Over
    {
        std::size_t depth; // of calls
        Range all;
        std::vector<Range> inner;
    };

    enum class Going
    {
        Step, // the next statement stops
        Run,  // until the debugger says so
        Out   // until the function has been left
    };
    Going going = Going::Step;
    std::vector<Over> over;
    std::size_t outDepth = 0;
    const CwSInstruction* outCall = nullptr; // the function was called here

    bool isAsking = false; // values are computed for the debugger: that does not stop

private:
    std::string Read (std::size_t size);

    std::optional<platform::PipeStream> stream_;
};
