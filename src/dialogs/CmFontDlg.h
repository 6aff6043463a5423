// Lets the user choose a font: its face, size, styles and colour, with an example.
#pragma once

#include "script/builtins/dialogs/DialogArguments.h"
#include "ui/dialogs/UiFrameDialog.h"

class QCheckBox;
class QComboBox;
class QFrame;
class QLabel;
class QPushButton;
class QSpinBox;
class UiReportList;

class CmFontDlg : public UiFrameDialog
{
public:
    CmFontDlg (QWidget* owner, CwSFontDlgArgs& arguments);

protected:
    void makeContent () override;
    void placeContent (const QRect& place) override;
    QSize contentSize () const override { return {520, 360}; }
    QSize smallestContent () const override { return {420, 280}; }
    QWidget* mainControl () const override;
    std::string takeChoice () override;

private:
    CwSFontDlgArgs::Font chosen () const;
    void showExample ();
    void chooseColor ();

    CwSFontDlgArgs& arguments_;
    const CwSFontDlgArgs::Font start_;
    std::uint32_t color_;
    QWidget* content_ = nullptr;
    UiReportList* faces_ = nullptr;
    QSpinBox* size_ = nullptr;
    QCheckBox *bold_ = nullptr, *italic_ = nullptr, *underline_ = nullptr, *strikeOut_ = nullptr;
    QPushButton* colorButton_ = nullptr;
    QLabel* example_ = nullptr;
};
