/*
 * Fills one list control from texts or a table and returns what was selected through the caller's
 * list. makeContent builds and preselects, and takeChoice writes the result when the choice is to
 * be taken. The sources, the choice and the result are not copied, so they have to outlive the
 * dialog.
 */
#include "dialogs/CmScriptMszDlg.h"

#include "base/CuFormat.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "script/value/CwSList.h"

#include <algorithm>

namespace
{
constexpr std::string_view listState = "HKCU\\Software\\Morvane\\QTZ\\ListDlg",
                           tableState = "HKCU\\Software\\Morvane\\QTZ\\TableDlg";
}

CmScriptMszDlg::CmScriptMszDlg (QWidget* owner, const CwSList* texts, const CwSTable* table,
                                const CwSWindows::ListChoice& choice, CwSList& result)
    : UiFrameDialog (owner, {std::string (choice.title), std::string (choice.header), std::string (choice.bitmap),
                             StateKey (choice.registryKey, texts ? listState : tableState)}),
      texts_ (texts),
      table_ (table),
      choice_ (choice),
      result_ (result)
{
}

void CmScriptMszDlg::makeContent ()
{
    list_ = new MyList (*this);
    list_->setAccessibleName (platform::toQt (choice_.header.empty () ? choice_.title : choice_.header));
    // The columns are kept below the key of the dialog. Without a key the name is empty.
    const std::string columns =
        look ().stateKey ? CuFormat ("[*][*]", CuPathPiece {*look ().stateKey}, CuPathPiece {"List"}) : "";
    // The texts win if both are given; without texts there has to be a table.
    const bool isFilled = texts_ ? list_->Fill (*texts_, choice_.options, choice_.minSelect)
                                 : list_->Fill (*table_, choice_.options, choice_.minSelect, columns);
    if (!isFilled)
        return end (NotShown);
    if (choice_.selected)
        list_->SetSelection (*choice_.selected);
    // The preselection has already set a current entry, which must not be moved.
    if (list_->current ())
        return;
    list_->setCurrentItem (list_->root (), 0, QItemSelectionModel::NoUpdate); // the arrow keys begin here
    if (list_->current () && choice_.options & CmScriptMszCtrl::Multiple)     // else it would be a choice
        list_->current ()->setSelected (true);
}

// As high as all entries, within limits.
QSize CmScriptMszDlg::contentSize () const
{
    constexpr int fewest = 8, most = 20;
    // A table counts one row more than texts do. Three texts give 4 and are raised to 8; a table
    // of 15 gives 17; 50 entries stop at 20.
    const int rows = std::clamp (list_->count () + (table_ ? 2 : 1), fewest, most);
    return {620, rows * list_->rowHeight () + 2 * platform::metrics::border};
}

std::string CmScriptMszDlg::takeChoice ()
{
    result_.Clear ();
    std::string objection = list_->GetSelection (result_);
    if (!objection.empty ())
        result_.Clear (); // he may cancel now
    return objection;
}
