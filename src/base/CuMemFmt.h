// Structured binary data: typed items in named chunks with a version, written to be stored or sent to a peer.
//
// The reader checks the type and the size of every item, since the data may come from anybody: what does not fit into
// the memory is refused, and nothing outside of it is ever looked at. One object writes or reads; texts are UTF-16
// inside the data. Every reading operation names the message id under which it reports its failure.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class CuMemFmt
{
public:
    CuMemFmt () { Begin (); }
    CuMemFmt (const CuMemFmt&) = delete;
    CuMemFmt& operator= (const CuMemFmt&) = delete;

    // Starts over. The leading bytes stand in front of the data and are not part of it.
    void Begin (std::string_view leading = {});

    // `satisfies` names older versions whose readers can read this chunk too.
    void BeginChunk (std::string_view name = {}, std::uint32_t version = 1,
                     std::span<const std::uint32_t> satisfies = {});

    // Items written before any chunk go into the chunk "Data".
    void PutBool (bool value);
    void PutU16 (std::uint16_t value);
    void PutU32 (std::uint32_t value);
    void PutStr (std::string_view text);
    void PutStrW (std::u16string_view text);

    // More may be written behind the end; it moves.
    void End ();

    // All that was written, ended; valid until the next write.
    std::string_view Data ();

    // Forgets what was written and what was attached.
    void Clear ();

    // The memory must outlive the reading; AttachCopy keeps a copy of its own.
    bool Attach (int id, std::string_view memory);
    bool AttachCopy (int id, std::string_view memory);

    // Enters the next chunk, passing what was left unread of the one before. A chunk newer than `maximum` is taken if
    // it says that it satisfies that version. Without `atEnd` or `otherName`, the end or a chunk of another name is a
    // failure; with them it is an answer, and nothing is entered.
    bool OpenChunk (int id, std::string_view name, std::uint32_t minimum, std::uint32_t maximum,
                    std::uint32_t& version, bool* atEnd = nullptr, bool* otherName = nullptr);

    // What the next chunk is, without entering it.
    bool NextChunk (int id, std::string& name, std::uint32_t& version, bool* atEnd = nullptr);

    bool GetBool (int id, bool& value);
    bool GetU16 (int id, std::uint16_t& value);
    bool GetU32 (int id, std::uint32_t& value);
    bool GetStr (int id, std::string& text);
    bool GetMem (int id, std::string& bytes);

private:
    void PutItem (std::uint8_t type, std::string_view payload);
    template <class Value, class Read>
    bool GetItem (int id, std::uint8_t type, Value& value, Read read);
    bool AtEnd () const noexcept;
    bool SkipToChunk (int id, bool* atEnd);

    std::string written_;
    bool chunkBegun_ = false;
    bool ended_ = false;

    std::string copy_;
    std::optional<std::string_view> rest_; // of the attached memory
};
