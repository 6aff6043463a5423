// ARRAY: one to three fixed sizes; the elements lie in one row, the last index running fastest.
#pragma once

#include "script/value/CwSContainer.h"
#include "script/value/CwSValueRow.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

class CwSArray : public CwSContainer
{
public:
    static constexpr CwSType type = CwSType::Array;

    // All elements get the default value of the element type.
    explicit CwSArray (CwSTypeDesc arrayType);

    const CwSTypeDesc::Sizes& GetSizes () const noexcept { return GetValueType ().Detail ().sizes; }
    std::int64_t GetCount () const noexcept { return std::ssize (values_); }
    int GetDimCount () const noexcept;
    std::span<CwSValue> Values () const noexcept { return values_; }

    // Null without a message when there is no such element.
    CwSValue* Find (std::int64_t position) const noexcept
    {
        return static_cast<std::uint64_t> (position) < values_.size () ? &values_[position] : nullptr;
    }

    // The same with two indexes, both from 0.
    CwSValue* FindAt (std::uint64_t row, std::uint64_t column) const noexcept
    {
        return row < rows_ && column < columns_ ? &values_[row * columns_ + column] : nullptr;
    }

    // The place of an element; indexes that the array does not have must be 0. Nothing after a message.
    std::optional<std::int64_t> CheckIndices (std::int64_t i1, std::int64_t i2 = 0, std::int64_t i3 = 0) const;
    CwSValue* GetElementAddress (std::int64_t i1, std::int64_t i2, std::int64_t i3) const; // null after a message

    bool SetAt (std::int64_t position, CwSValue value); // a place behind the end is ignored

    // The shapes may differ; what the source does not fill gets default values.
    bool CopyFrom (const CwSArray& source, CwSCopyFor whom = CwSCopyFor::AnyThread);

    std::optional<std::string> PlainString (std::string_view delimiter) const;
    void VisitValues (Visitor& visitor) override;

private:
    CwSValueRow row_;
    std::span<CwSValue> values_;           // in the row, which stays as it is
    std::uint64_t rows_ = 0, columns_ = 0; // with two sizes
};
