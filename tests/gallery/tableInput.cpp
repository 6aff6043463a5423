// Tables that the user fills in.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "ui/trees/CmScriptTableInputCtrl.h"

#include <QVBoxLayout>

namespace
{
using Table = CmScriptTableInputCtrl;

std::string pick (const CuText& text)
{
    return std::string (CuPickText (text));
}

// With a checkColumn of 2 the third column holds "0" or "1". With another value it is empty except
// for one long remark in the second row.
void show (const GalleryPicture::Shot& shot, std::uint64_t options, int checkColumn, int maximum, int rows,
           QSize size = {560, 240})
{
    // The control gets the address of this object, so it is static and outlives the window that a
    // call builds.
    static const CwCfgFile definition;
    CwSTable table (CwSTypeDesc::InitTable (CwSType::String, 3));
    table.SetColumnTitle (0, pick ({"Rechner", "Computer"}));
    table.SetColumnTitle (1, pick ({"Verantwortlich", "Responsible"}));
    table.SetColumnTitle (2, pick ({"Bemerkung", "Remark"}));
    for (int i = 0; i < rows; ++i)
    {
        const std::string number = std::to_string (i + 1);
        // The comparison i % 3 == 1 turns into "1" or "0". Twelve rows thus have "1" in rows 2, 5,
        // 8 and 11; three rows have it in row 2 alone, which fits the maximum of 1 in the radio
        // picture.
        const CwSValue values[] = {
            CwSValue::String ("PC-" + number), CwSValue::String (pick ({"Abteilung ", "Department "}) + number),
            CwSValue::String (checkColumn == 2 ? std::to_string (i % 3 == 1)
                              : i == 1 ? pick ({"Wird im Laufe des nächsten Jahres durch ein neues Gerät ersetzt",
                                                "Will be replaced by a new device in the course of next year"})
                                       : "")};
        table.AddRow (values);
    }
    QWidget window;
    auto* const column = new QVBoxLayout (&window);
    // Layout and control are children of the window on the stack, which deletes them when show
    // returns. The shot therefore has to be taken before that.
    auto* const control = new Table (
        &window, {.options = options, .rowDialog = &definition, .checkColumn = checkColumn, .sizedColumns = {1}});
    control->GetList ().setAccessibleName (QStringLiteral ("Computers"));
    column->addWidget (control);
    control->Init ({.maximum = maximum}, table, {.hiddenColumns = std::vector<int> {}});
    window.resize (size);
    window.show ();
    control->setFocus ();
    shot (UiWindow (&window));
}

const GalleryPicture pictures[] = {
    {"table-input", [] (auto& shot) { show (shot, Table::MoveButtons, -1, -1, 4); }},
    {"table-input-empty", [] (auto& shot) { show (shot, Table::Sortable, -1, -1, 0); }},
    {"table-input-checks", [] (auto& shot) { show (shot, Table::Sortable | Table::CompactButton, 2, -1, 12); }},
    {"table-input-radio", [] (auto& shot) { show (shot, Table::MoveButtons | Table::NoMenuButton, 2, 1, 3); }}};
}
