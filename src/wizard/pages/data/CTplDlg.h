// Asks for the name under which the input of a data page is kept.
#pragma once

#include "ui/dialogs/UiFrameDialog.h"

#include <string>
#include <vector>

class QLabel;
class QLineEdit;

class CTplDlg : public UiFrameDialog
{
public:
    // The entry keeps that the user wants to overwrite templates without being asked.
    CTplDlg (QWidget* owner, std::string name, std::vector<std::string> known, std::string dontShowEntry);

    const std::string& Name () const noexcept { return name_; } // after OK

protected:
    void makeContent () override;
    void placeContent (const QRect& place) override;
    QSize contentSize () const override;
    QSize smallestContent () const override { return contentSize (); }
    QWidget* mainControl () const override;
    std::string takeChoice () override;
    bool agrees () override;

private:
    std::string name_;
    const std::vector<std::string> known_;
    const std::string dontShowEntry_;
    QLabel* label_ = nullptr;
    QLineEdit* edit_ = nullptr;
};
