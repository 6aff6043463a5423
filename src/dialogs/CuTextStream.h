// Follows a text file that another program writes, line by line.
//
// The bytes that have no line end yet wait for the next look. A file that is not there may still come. Of a program
// that writes faster than anybody reads, only the latest lines are taken, and a line that tells so.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

class CuTextStream
{
public:
    // The file is looked at once in so many milliseconds, however often somebody reads.
    CuTextStream (std::string path, std::uint32_t pause) : path_ (std::move (path)), pause_ (pause) {}

    // Hands over the lines that were finished since the last call; with `isEnd`, also what stands behind them. False
    // after a message: the file cannot be followed any longer.
    bool Read (bool isEnd, const std::function<void (std::string_view line)>& take);

    const std::string& Path () const noexcept { return path_; }

private:
    bool ReadNew (bool isEnd, std::uint64_t& passed);
    std::string Decode (std::string_view line) const;

    const std::string path_;
    const std::uint32_t pause_;
    std::uint64_t lookedAt_ = 0; // the tick count
    std::uint64_t taken_ = 0;
    std::string rest_; // as it stands in the file
    bool isStarted_ = false;
    bool isWide_ = false;
};
