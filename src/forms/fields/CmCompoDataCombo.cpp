#include "forms/fields/CmCompoDataCombo.h"

#include "ui/fields/CuComboList.h"

#include <QDate>
#include <QLineEdit>

#include <algorithm>

namespace
{
// What the user does, after the box has dealt with it. On some screens Qt tells twice of an entry that was chosen with the
// keys, and always of one that was chosen before.
QWidget* connected (CComboBoxExt* box, const std::function<void ()>& changed)
{
    const auto isNew = std::make_shared<bool> (false);
    QObject::connect (box, &QComboBox::currentIndexChanged, box, [isNew] { *isNew = true; });
    QObject::connect (box, &QComboBox::activated, box,
                      [isNew, changed]
                      {
                          if (std::exchange (*isNew, false))
                              changed ();
                      });
    if (box->lineEdit ())
        QObject::connect (box->lineEdit (), &QLineEdit::textEdited, box, changed);
    return box;
}
}

QWidget* CmCompoDataCombo::MakeWindow (QWidget* parent, unsigned style)
{
    return connected (new CComboBoxExt (parent, style & CmStyle::Editable, style & CmStyle::Sorted),
                      [this]
                      {
                          RefillDays ();
                          FireChanged ();
                      });
}

void CmCompoDataCombo::PushHistory ()
{
    if (historyLength_ > 0)
        On<QComboBox> ([this] (QComboBox& box) { CuStuff::ComboAddRecent (box, historyLength_); });
}

// Those of the chosen month, and the empty entry where there is one. What was selected stays, as long as it exists.
void CmCompoDataCombo::RefillDays ()
{
    if (!day_ || !month_ || !day_->Window () || !month_->Window ())
        return;
    constexpr int yearWithoutLeapDay = 1999;
    const auto chosen = [] (const CmCompoDataCombo* box, int otherwise)
    {
        const int data = box ? box->CbGetItemData (box->CbGetCurSel ()) : 0;
        return data > 0 ? data : otherwise;
    };
    const int days = QDate (chosen (year_, yearWithoutLeapDay), chosen (month_, 1), 1).daysInMonth ();
    const bool hasEmpty = day_->CbGetCount () > 0 && day_->CbGetItemData (0) == 0;
    if (day_->CbGetCount () == days + hasEmpty)
        return;

    const int selected = day_->CbGetCurSel ();
    day_->SetWndRedraw (false);
    day_->CbResetContent ();
    if (hasEmpty)
        day_->CbAddString ("", 0);
    for (int day = 1; day <= days; ++day)
        day_->CbAddString (std::to_string (day), day);
    day_->CbSetCurSel (selected < day_->CbGetCount () ? selected : -1);
    day_->SetWndRedraw (true);
}

QWidget* CmCompoDataComboExt::MakeWindow (QWidget* parent, unsigned style)
{
    auto* const box = new CComboBoxExt (parent, true, style & CmStyle::Sorted);
    box->typing = typing_;
    box->matchesAnywhere = matchesAnywhere_;
    return connected (box, [this] { FireChanged (); });
}
