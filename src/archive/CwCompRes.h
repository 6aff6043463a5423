// A compiled resource file: the pictures and texts with which the wizard dresses its main window.
//
// Whoever changes the look makes a file of his own with the program that the build uses for ours. Pictures are bitmap
// files, asked for by number; the rest is only kept for those who know what it means.
#pragma once

#include "base/CuVersion4.h"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class CwCompRes
{
public:
    static constexpr std::uint32_t NoColor = 0xFFFFFFFF;
    static constexpr std::uint32_t FirstVersion = 2, LastVersion = 4;

    struct Bitmap
    {
        std::vector<std::uint32_t> ids;
        std::uint32_t background = NoColor, transparent = NoColor; // red in the lowest byte
        std::string file;                                          // its content
    };
    struct Text
    {
        std::uint32_t id;
        std::string text;
    };
    struct Block
    {
        std::vector<std::uint32_t> words;
        std::string data;
    };

    // For whom the file was made. Others refuse it.
    std::string program, remark;
    std::uint32_t fileVersion = LastVersion; // 3 brought the blocks, 4 the version that the file was made for
    std::uint32_t dataVersion = 1;
    CuVersion4 madeFor;

    std::vector<Bitmap> bitmaps;
    std::vector<std::array<std::uint32_t, 5>> fives;
    std::vector<std::array<std::uint32_t, 2>> pairs;
    std::vector<Text> texts;
    std::vector<Block> blocks;

    // An empty name, and a version of zeros, mean any. After a failure, which is reported, nothing is loaded.
    bool Load (std::string_view path, std::string_view expectedProgram, std::uint32_t minimumDataVersion,
               std::uint32_t maximumDataVersion, const CuVersion4& expectedVersion = {});
    bool Save (std::string_view path) const;

    // Null for a number that no picture has. Of several the last one holds.
    const Bitmap* FindBitmap (std::uint32_t id) const noexcept;

private:
    bool Read (std::string_view path, std::string_view expectedProgram, std::uint32_t minimumDataVersion,
               std::uint32_t maximumDataVersion, const CuVersion4& expectedVersion);
    bool Parse (std::string_view path, std::string_view payload, std::string_view expectedProgram);
    std::string Payload () const;
};
