/*
 * Holds the constant table that tells how the handler of each event is named, whether it belongs
 * to a field or to the form, and what it takes and gives. CmCompoDataRowOf uses the enumerator as
 * index, so the rows must keep the order of the enum.
 */
#include "forms/form/CmCompoDataEvent.h"

std::span<const CmCompoDataEventRow, CmCompoDataEventCount> CmCompoDataEventRows ()
{
    using enum CmCompoDataEvent;
    static constexpr bool yes = true, no = false;
    static constexpr std::string_view values = "MaSS", dialog = "MaSUccDataVar.0";
    static constexpr CmCompoDataEventRow rows[] = {
        {Init, "DataOnInit", yes, no, "", ""},
        {Change, "DataOnChange", yes, no, "UDataChange.0", ""},
        {Validate, "DataOnValidate", yes, no, "UDataValidate.0", "S"},
        {CustomAction, "DataOnCustomAction", yes, no, "UDataCustomAction.0", ""},
        {FindText, "DataOnFindText", yes, no, "UDataFindText.0", ""},
        {Timer, "DataOnTimer", yes, yes, "", ""},
        {Finish, "DataOnFinish", no, yes, "", "B"},
        {Cancel, "DataOnCancel", no, yes, "", "B"},
        {TableInputBrokerToDlg, "DataOnTableInputBrokerToDlg", yes, no, values, dialog},
        {TableInputBrokerFromDlg, "DataOnTableInputBrokerFromDlg", yes, no, dialog, values},
        {ColumnTreeEvent, "DataOnColumnTreeEvent", yes, no, "UDataColumnTreeEvent.0", "S"},
        {FormatTextLink, "DataOnFormatTextLink", yes, no, "UDataFormatTextLink.0", ""},
        {Validate2, "__DataOnValidate2", yes, no, "UDataValidate.0", "S"},
    };
    // The span has a fixed length, so this compiles only with exactly CmCompoDataEventCount rows;
    // a wrong order goes unnoticed.
    return rows;
}
