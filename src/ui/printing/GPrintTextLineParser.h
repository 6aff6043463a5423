// Cuts a text for print into pieces. Some characters say where the next one stands; doubled, they are themselves.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class GPrintTextLineParser
{
public:
    static constexpr char Leader = 28; // dots lead to it from the piece before
    static constexpr char Right = 30, Center = 31;

    enum class Align
    {
        Left,
        Center,
        Right
    };

    struct Piece
    {
        std::string text;
        Align align = Align::Left;
        bool hasLeader = false;
        bool isNewLine = false;
    };

    explicit GPrintTextLineParser (std::string_view text) : rest_ (text) {}

    std::optional<Piece> Next ();

private:
    std::string_view rest_;
    bool isNewLine_ = false;
};
