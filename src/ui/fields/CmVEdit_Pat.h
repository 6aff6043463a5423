// An edit field for texts of a certain form, given by two regular expressions: one for the complete text, and one for
// what it may look like on the way there.
#pragma once

#include "base/CuText.h"
#include "text/CuRegex.h"
#include "ui/fields/CmVEdit.h"

#include <optional>

class CmVEdit_Pat : public CmVEdit
{
public:
    enum class Type
    {
        None,
        Integer,
        PositiveInteger,
        Float,
        PositiveFloat,
        PlainFloat, // without an exponent
        PositivePlainFloat,
        Ip4,
        Ip6,
        Url,
        Mail,
        Version8,  // parts from 0 to 255
        Version16, // from 0 to 65535
        Version
    };

    explicit CmVEdit_Pat (QWidget* parent, bool isTinted = true) : CmVEdit (parent, isTinted) {}

    struct Characters
    {
        std::string allowed, forbidden; // the second counts only without the first; empty: all are allowed
        std::string message;            // for a character that is not
    };

    // False, and the field takes every text, where an expression is wrong; why is reported.
    bool SetPattern (std::string_view partial, std::string_view complete, Characters characters = {},
                     unsigned flags = CuRegex::Atl);
    bool SetPredefinedPattern (Type type);

    bool IsComplete (std::string_view text) const;

protected:
    Result Check (std::string_view text, std::string_view previous) const override;

    static bool Matches (const CuRegex& pattern, std::string_view text);

private:
    bool AreAllowed (std::string_view text) const;
    State StateOf (std::string_view text) const;

    Type type_ = Type::None;
    bool hasPattern_ = false;
    CuRegex partial_, complete_;
    Characters characters_;
};
