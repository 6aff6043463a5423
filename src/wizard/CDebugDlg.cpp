/*
 * Keeps a numbered list of calls, newest first, in a window that remembers its place and its tick.
 * What cancelled stores under the registry key, prepare restores from there after filling in the
 * texts; AddEntry then puts each call that passes the filter on top. The tick box is read as a
 * call arrives, so changing it affects later calls only.
 */
#include "wizard/CDebugDlg.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "settings/CwReg.h"
#include "ui/fields/CuTextBlock.h"
#include "ui/state/CuWindowState.h"

#include <QCheckBox>
#include <QPlainTextEdit>
#include <QPushButton>

#include <algorithm>

namespace
{
constexpr char stateKey[] = "HKEY_CURRENT_USER\\Software\\Morvane\\Velantis\\Quickwatch";
constexpr char showAllEntry[] = "ShowInitpageFalse";

// Pages that are shown again as they are: there are many of these calls.
bool isReshow (std::string_view call)
{
    constexpr std::string_view name = "VxepInitPage_", flag = "false,";
    const std::size_t bracket = call.find ('(');
    if (!CuStartsWith (call, name) || bracket == std::string_view::npos)
        return false;
    // Skips the blanks behind the bracket: "VxepInitPage_A ( false, 1)" loses 17 characters and
    // leaves "false, 1)". If only blanks follow, the search gives npos, which min cuts to the
    // length, since remove_prefix must not go past the end.
    call.remove_prefix (std::min (call.find_first_not_of (' ', bracket + 1), call.size ()));
    return CuStartsWith (call, flag);
}
}

CDebugDlg::CDebugDlg (QWidget* owner)
    : UiDialog (owner, Sizable | MaximizeBox),
      description_ (new CuTextBlock (this)),
      list_ (new QPlainTextEdit (this)),
      showsAll_ (new QCheckBox (this)),
      close_ (new QPushButton (this))
{
    list_->setReadOnly (true);
    list_->setLineWrapMode (QPlainTextEdit::NoWrap);
    connect (close_, &QPushButton::clicked, this, [this] { cancelled (); });
    setMinimumSize (250, 150);
}

void CDebugDlg::prepare ()
{
    setTitle (CuPickText ({"Ausgeführte Einsprungspunkte", "Executed entry points"}));
    description_->SetText (CuPickText (
        {"Die Liste enthält alle ausgeführten Einsprungspunkte mit ihren Parametern. Der zuletzt ausgeführte "
         "Einsprungspunkt steht immer am Kopf der Liste.",
         "The list contains all executed entry points with their parameters. The entry point called last is always "
         "at "
         "the top of the list."}));
    list_->setAccessibleName (windowTitle ());
    showsAll_->setText (
        platform::toQt (CuPickText ({"Anzeigen: Vxep&Initpage (False, ...", "Show: Vxep&Initpage (False, ..."})));
    close_->setText (platform::toQt (CuPickText ({"&Schließen", "&Close"})));
    close_->setDefault (true);

    const CuMsgSuppress quiet;
    resize (620, 360);
    QRect place;
    CuShow how = CuShow::Normal;
    CuStuff::RestoreWindowPlacement (stateKey, place, *this, CuStuff::Placement::SizeToo, how, &how);
    showsAll_->setChecked (CwReg::GetUInt32 (stateKey, showAllEntry) == 1u);
    LayOut ();
}

void CDebugDlg::AddEntry (std::string_view call)
{
    // A call left out here takes no number and is not kept.
    if (!showsAll_->isChecked () && isReshow (call))
        return;
    // A new cursor stands at the start of the document, so the text goes in above the older
    // entries: after calls a and b the list reads "2: b", then "1: a".
    QTextCursor cursor (list_->document ());
    cursor.insertText (platform::toQt (CuFormat ("[*]: [*]\n", nextNumber_++, call)));
    list_->moveCursor (QTextCursor::Start);
}

void CDebugDlg::cancelled ()
{
    const CuMsgSuppress quiet;
    // While maximized, the geometry is that of the enlarged window, so the one it returns to is
    // stored instead.
    const QRect inside = isMaximized () ? normalGeometry () : geometry ();
    CuStuff::SaveWindowPlacement (stateKey, *this, inside.marginsAdded (platform::frameOf (this)));
    CwReg::SetUInt32 (stateKey, showAllEntry, showsAll_->isChecked ());
    end (Cancel);
}

void CDebugDlg::resizeEvent (QResizeEvent*)
{
    LayOut ();
}

void CDebugDlg::LayOut ()
{
    constexpr int margin = 12, gap = 8, buttonHeight = 28;
    const int room = width () - 2 * margin, textHeight = description_->HeightFor (room);
    const int boxHeight = showsAll_->sizeHint ().height ();
    // Stacked up from the bottom edge, and the list takes what is left: at height 360, with a text
    // of 40 and a box of 20, the button starts at 320, the box at 292, and the list gets 224 from
    // 60 on.
    const int buttonsTop = height () - margin - buttonHeight, boxTop = buttonsTop - gap - boxHeight;
    const int buttonWidth = std::max (100, close_->sizeHint ().width ());
    description_->setGeometry (margin, margin, room, textHeight);
    list_->setGeometry (margin, margin + textHeight + gap, room, boxTop - gap - margin - textHeight - gap);
    showsAll_->setGeometry (margin, boxTop, room, boxHeight);
    close_->setGeometry (width () - margin - buttonWidth, buttonsTop, buttonWidth, buttonHeight);
}
