// The definition of fields that find a line of a control while the user types.
#include "settings/CwCfgFile.h"

#include "base/CuFormat.h"

#include <algorithm>

namespace
{
constexpr CuText title = {"Schnellsuche", "Quick search"};

// Scripts of the form. The keys up and down in a field go on to the next line that fits.
constexpr const char* fieldHandler = "Function DataOnFindText_[*] (uData As Struct DataFindText)\n"
                                     "  _DataQSFindText_[*] (uData.iMode)\n"
                                     "EndFunction\n";
constexpr const char* fieldValue = "  uVal = DataGetValue (\"[*]\")\n"
                                   "  If (uVal.sValue <> \"\")\n"
                                   "    luFindCol.Add ( { uVal.sValue, [*] } )\n"
                                   "  EndIf\n";
constexpr const char* searchStart = "Function _DataQSFindText_[*] (iMode As Integer)\n"
                                    "  Dim uVal As Struct ccDataVar\n"
                                    "  Dim luFindCol As List Of Struct DataFindCol\n"
                                    "  Dim iFlags As Integer = DataFindWrap\n"
                                    "[*]"
                                    "  If (luFindCol.GetNum () > 0)\n"
                                    "  {\n"
                                    "    If (iMode = DataFTUp)\n"
                                    "      iFlags += DataFindBackward\n"
                                    "    ElseIf (iMode = DataFTChangeText)\n"
                                    "      iFlags += DataFindCurrentLine\n"
                                    "    EndIf\n";
constexpr const char* searchControl = "    DataFindInCtrl (\"[*]\", iFlags:=iFlags, luFindCol:=luFindCol)\n";
constexpr const char* searchEnd = "  }\n"
                                  "  EndIf\n"
                                  "EndFunction\n\n";

// Behind an item; -1, the end, where there is no such item before the first empty one.
int positionBehind (const std::vector<std::string>& items, std::optional<std::string_view> item)
{
    if (!item || item->empty ())
        return item ? 0 : -1;
    const auto end = std::ranges::find (items, "");
    const auto found =
        std::find_if (items.begin (), end, [&] (const std::string& text) { return CuStrIEqual (text, *item); });
    return found == end ? -1 : static_cast<int> (found - items.begin ()) + 1;
}
}

void CwCfgFile::AddQuickSearch (std::string_view section, std::string_view id, std::optional<std::string_view> behind,
                                std::span<const QuickSearchField> fields, std::string_view control)
{
    int position = positionBehind (ListItems (section), behind);
    const auto add = [&] (std::string_view name, std::string_view type)
    {
        AddListItem (section, position, name);
        position += position >= 0;
        const std::string variable = CuFormat ("Data|[*]", name);
        SetValue (variable, "Config", name);
        SetValue (variable, "Type", type);
        return variable;
    };

    const std::string_view heading = CuPickText (title);
    const bool isOne = fields.size () == 1;
    if (fields.size () > 1)
        SetValue (add (CuFormat ("_DataQSLine_[*]", id), "Line"), "Title", heading);

    std::string handlers, values;
    for (std::size_t i = 0; i < fields.size (); ++i)
    {
        const QuickSearchField& field = fields[i];
        const std::string variable = add (field.name, "Text");
        const std::string description = isOne ? CuFormat ("[*]: [*]", heading, field.description) : field.description;
        const std::pair<std::string_view, std::string> entries[] = {{"Description", description},
                                                                    {"FullRow", "y"},
                                                                    {"FindText", "y"},
                                                                    {"Required", "n"},
                                                                    {"SameRow", i == 0 ? "First" : "y"},
                                                                    {"ColumnCount", "1"},
                                                                    {"ColumnMax", std::to_string (fields.size ())},
                                                                    {"ColumnPos", std::to_string (i + 1)}};
        for (const auto& [name, value] : entries)
            SetValue (variable, name, value);
        CuAppendFormat (handlers, fieldHandler, field.name, id);
        CuAppendFormat (values, fieldValue, field.name, field.column + 1);
    }
    CuAppendFormat (handlers, searchStart, id, values);
    if (!control.empty ())
        CuAppendFormat (handlers, searchControl, control);
    AddListItem ("Handler|_DataQSFindText@", -1, handlers + searchEnd);
}
