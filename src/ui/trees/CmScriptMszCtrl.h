// Lets the user choose one entry, or tick several, of a script's list of texts or of the rows of its table.
//
// Entries are known by their numbers, from 1, in the order of the script, however they are sorted here. A row has no
// texts of its own: they are made from the script's values when it is drawn, since of many rows nobody sees more than a
// few.
#pragma once

#include "base/CuFindCursor.h"
#include "platform/ui/UiReportList.h"
#include "script/value/CwSValue.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CwSList;
class CwSTable;
class UiMenu;

class CmScriptMszCtrl : public UiReportList
{
public:
    enum Options : std::uint64_t
    {
        Multiple = 1, // with boxes
        Sortable = 2
    };

    explicit CmScriptMszCtrl (QWidget* parent = nullptr);
    ~CmScriptMszCtrl () override;

    // Replaces all content. At least `minimum` entries must be chosen; of a single choice, one or none. The registry
    // keeps the columns under the key, unless it is empty. False after a message.
    bool Fill (const CwSList& texts, std::uint64_t options, int minimum);
    bool Fill (const CwSTable& table, std::uint64_t options, int minimum, std::string_view columnKey);

    // Numbers that no entry has are passed over; -1 in front means all.
    void SetSelection (const CwSList& numbers);

    // Gives the numbers in the order of the screen. What the user has to do first, or nothing.
    std::string GetSelection (CwSList& numbers, std::string_view ownMessage = {}) const;

    // Selects the next line that has the text in one of the columns, in any without some, or that meets all criteria.
    // The flags are those of CuFindCursor.
    void FindText (unsigned flags, std::string_view text, std::span<const int> columns, int start,
                   std::span<const CuFindCriterion> criteria);

protected:
    virtual void OnDblClkAction () {}                       // with a single choice
    virtual void OnContentChanged (bool /*isCheckMark*/) {} // by the user
    void contextMenuEvent (QContextMenuEvent* event) override;

private:
    class Row;
    struct Key;

    void Begin (std::uint64_t options, int minimum, int count, std::string_view columnKey);
    void Show ();
    const CwSValue& Cell (int entry, int column) const;
    int EntryAt (int place) const;

    void SaveColumns () const;
    void SortByColumn (int column);
    std::vector<int> Order () const;
    void Sort (std::span<Key> keys, std::span<const int> columns) const;
    void CheckAll (bool on);

    bool isMultiple_ = false, isSortable_ = false, isFilling_ = false;
    int minimum_ = 0;
    std::string columnKey_;
    std::vector<CwSValue> cells_; // row behind row
    CwSTypeDesc cellType_;
    std::vector<std::int64_t> columnTypes_;
};
