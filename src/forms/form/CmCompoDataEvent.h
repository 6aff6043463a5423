// What happens in a form that its script can have a handler for. One table tells how handlers are named and what they
// take and give: forms find them by it, call them by it, and say by it where a function is allowed.
#pragma once

#include <bitset>
#include <span>
#include <string_view>

// In the order in which messages list them.
enum class CmCompoDataEvent
{
    Init,
    Change,
    Validate,
    CustomAction,
    FindText,
    Timer,
    Finish,
    Cancel,
    TableInputBrokerToDlg,
    TableInputBrokerFromDlg,
    ColumnTreeEvent,
    FormatTextLink,
    Validate2 // made by the program itself, for checks of its own
};
inline constexpr std::size_t CmCompoDataEventCount = 13;
using CmCompoDataEvents = std::bitset<CmCompoDataEventCount>;

struct CmCompoDataEventRow
{
    CmCompoDataEvent event;
    std::string_view name;      // of the handler; that of a field has "_" and the variable's name behind it
    bool isOfField, isOfForm;   // a timer may belong to either
    std::string_view parameter; // type code; empty: none
    std::string_view result;
};

// One for each event, in their order.
std::span<const CmCompoDataEventRow, CmCompoDataEventCount> CmCompoDataEventRows ();

inline const CmCompoDataEventRow& CmCompoDataRowOf (CmCompoDataEvent event)
{
    return CmCompoDataEventRows ()[static_cast<std::size_t> (event)];
}
