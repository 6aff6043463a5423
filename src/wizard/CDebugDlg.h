// Lists the entry points that the wizard has called, the last one at the top. For those who write definitions.
#pragma once

#include "platform/ui/UiDialog.h"

class CuTextBlock;
class QCheckBox;
class QPlainTextEdit;
class QPushButton;

class CDebugDlg : public UiDialog
{
public:
    explicit CDebugDlg (QWidget* owner);

    void AddEntry (std::string_view call);

    // Remembers its place and its tick, whoever closes it.
    void cancelled () override;

protected:
    void prepare () override;
    void resizeEvent (QResizeEvent* event) override;

private:
    void LayOut ();

    int nextNumber_ = 1;
    CuTextBlock* description_;
    QPlainTextEdit* list_;
    QCheckBox* showsAll_;
    QPushButton* close_;
};
