// An edit field for a whole number.
//
// Beyond its limits nothing can be entered; beyond the usual ones, which are softer, the field shows a warning. A
// number that more digits can still bring within the limits stays, as an error, until they are there.
#pragma once

#include "ui/fields/CmVEdit_Pat.h"

#include <cstdint>

class CmVEdit_Int : public CmVEdit_Pat
{
public:
    // The limits of an unsigned field are unsigned too. Nothing: no limit.
    struct Limits
    {
        std::optional<std::int64_t> minimum, maximum;
        std::optional<std::int64_t> usualMinimum, usualMaximum;
    };

    CmVEdit_Int (QWidget* parent, bool isSigned, const Limits& limits);

protected:
    Result Check (std::string_view text, std::string_view previous) const override;

private:
    std::optional<std::int64_t> Read (std::string_view text) const;
    bool IsLess (std::int64_t a, std::int64_t b) const;
    bool IsBeyond (std::int64_t value) const;
    bool CanGrow (std::int64_t value) const;
    State StateOfValue (std::int64_t value) const;
    State StateBefore (std::string_view previous) const;
    std::string TextOf (std::int64_t value) const;

    const bool isSigned_;
    const Limits limits_;
};
