/*
 * Edits a table in a grid, with an optional labelled field above it for the cell in row 0, column
 * 0. makeContent hands that cell to the field and tells the grid to skip the first row; takeChoice
 * joins both again and then replaces the result. Until that succeeds, the result is the new table
 * that the constructor made with the value type of the given one.
 */
#include "dialogs/CmScriptTableInputDlg.h"

#include "base/CuFormat.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStruct.h"
#include "ui/trees/CmScriptTableInputCtrl.h"

#include <QLabel>
#include <QLineEdit>

#include <algorithm>

namespace
{
constexpr int gap = 8;

std::vector<CmScriptTableInputCtrl::MenuLine> readMenu (const CwSList& lines)
{
    std::vector<CmScriptTableInputCtrl::MenuLine> menu;
    for (const CwSValue& line : lines.Values ())
    {
        // The members are read by position, so each line has to be a struct with at least these
        // three in this order.
        const std::span<const CwSValue> members =
            line.Get<CwSStruct> ().Values (); // what it shows, what it means, flags
        menu.push_back ({std::string (members[0].GetString ()), std::string (members[1].GetString ()),
                         static_cast<unsigned> (members[2].GetInteger ())});
    }
    return menu;
}

std::string firstCell (const CwSTable& table)
{
    // An empty table has no first row to read.
    if (table.GetRowCount () == 0)
        return {};
    const CuMsgSuppress quiet;
    // A copy, because the conversion changes the value in place and the table has to keep its own
    // type.
    CwSValue text = table.Row (0)[0];
    return CwSValue::ConvertToType (0, text, CwSType::String) ? std::string (text.GetString ()) : std::string ();
}
}

CmScriptTableInputDlg::CmScriptTableInputDlg (QWidget* owner, CwSTableInputDlgArgs& arguments,
                                              const CwSTableStateDlgArgs* state)
    : UiFrameDialog (owner,
                     {std::string (arguments.title), std::string (arguments.header), std::string (arguments.bitmap),
                      StateKey (arguments.registryKey, "HKCU\\Software\\Morvane\\QTZ\\TableInputDlg")}),
      arguments_ (arguments),
      state_ (state)
{
    arguments_.result.Create<CwSTable> (arguments_.table.GetValueType ()); // what a cancel leaves
}

void CmScriptTableInputDlg::makeContent ()
{
    // Field and label are made together or not at all, so later code tests edit_ alone.
    if (!arguments_.label.empty ())
    {
        edit_ = new QLineEdit (platform::toQt (firstCell (arguments_.table)), this);
        edit_->setReadOnly (arguments_.options & CmScriptTableInputCtrl::ReadOnlyLabel);
        label_ = new QLabel (this);
        // The mnemonic in the label leads to the field. The accessible name goes without its mark.
        label_->setBuddy (edit_);
        edit_->setAccessibleName (platform::toQt (CuWithoutMnemonic (arguments_.label)));
    }

    CmScriptTableInputCtrl::Definition definition {.options = arguments_.options,
                                                   .rowDialog = &arguments_.definition,
                                                   .section = std::string (arguments_.section)};
    if (arguments_.display)
        definition.display = arguments_.display->ToNameValueList ();
    if (state_)
    {
        definition.menu = readMenu (state_->menu);
        definition.menuColumn = state_->menuColumn;
    }
    CmScriptTableInputCtrl::Content content {.skipsFirstRow = true};
    if (arguments_.hiddenColumns)
        for (auto& columns = content.hiddenColumns.emplace ();
             const CwSValue& column : arguments_.hiddenColumns->Values ())
            columns.push_back (static_cast<int> (column.GetInteger ()));
    if (arguments_.defaults)
        for (auto& values = content.defaults.emplace (); const CwSValue& value : arguments_.defaults->Values ())
            values.emplace_back (value.GetString ());

    table_ = new CmScriptTableInputCtrl (this, definition);
    const std::string columns =
        look ().stateKey ? CuFormat ("[*][*]", CuPathPiece {*look ().stateKey}, CuPathPiece {"List"}) : "";
    table_->Init ({.key = columns, .minimum = arguments_.minimum, .maximum = arguments_.maximum}, arguments_.table,
                  content);
    table_->GetList ().setAccessibleName (platform::toQt (look ().header.empty () ? look ().title : look ().header));
}

void CmScriptTableInputDlg::placeContent (const QRect& place)
{
    int top = place.top ();
    if (edit_)
    {
        const QString label = platform::toQt (arguments_.label);
        // The label gets half of the width at most. In a place of 600 it may take 300; if it needs
        // 120, the field starts at 128 and is 472 wide.
        const int height = edit_->sizeHint ().height (), room = place.width () / 2;
        // Shortened anew at each placement, as the room depends on the width of the window. The
        // tool tip gives the full text only if something was cut off.
        label_->setText (label_->fontMetrics ().elidedText (label, Qt::ElideRight, room, Qt::TextShowMnemonic));
        label_->setToolTip (label_->text () == label ? QString () : edit_->accessibleName ());
        const int width = std::min (label_->sizeHint ().width (), room);
        label_->setGeometry (place.left (), top, width, height);
        edit_->setGeometry (place.left () + width + gap, top, place.width () - width - gap, height);
        top += height + gap;
    }
    // The grid takes what is left. bottom is the last row inside, hence the 1.
    table_->setGeometry (place.left (), top, place.width (), place.bottom () + 1 - top);
}

QWidget* CmScriptTableInputDlg::mainControl () const
{
    // A field that cannot be edited does not get the focus first; the grid does.
    return edit_ && !edit_->isReadOnly () ? static_cast<QWidget*> (edit_) : &table_->GetList ();
}

QWidget* CmScriptTableInputDlg::choiceControl () const
{
    return &table_->GetList ();
}

std::string CmScriptTableInputDlg::takeChoice ()
{
    CwSValue table;
    std::string objection = table_->GetTable (table, {}, true);
    // The result is not touched, so the user can correct the entries or still cancel.
    if (!objection.empty ())
        return objection;
    if (edit_)
    {
        const CuMsgSuppress quiet;
        CwSValue text = CwSValue::String (platform::fromQt (edit_->text ()));
        // The text has to take the element type of the table first. If it cannot be converted, the
        // cell stays as GetTable delivered it.
        if (CwSValue::ConvertToType (ConvParseText, text, table.Get<CwSTable> ().GetElementType ()))
            table.Get<CwSTable> ().SetAt (0, 0, std::move (text));
    }
    // Last, because the table is moved away here and the steps above still write to it.
    arguments_.result = std::move (table);
    return {};
}
