// Lets the user choose for which systems, processors and languages something is meant.
#pragma once

#include "script/builtins/dialogs/DialogArguments.h"
#include "system/CuOsSpec.h"
#include "ui/dialogs/UiFrameDialog.h"

#include <optional>
#include <vector>

class CmLangPane;
class CmOsPane;
class QComboBox;
class QGridLayout;
class QLabel;
class QLineEdit;

class CmOsLangDlg : public UiFrameDialog
{
public:
    struct Choice
    {
        std::vector<CuOsRange> systems;
        int architectures = CuArchitecture::Any;
        std::optional<std::vector<int>> languages; // none at the start; an empty list means all
    };

    CmOsLangDlg (QWidget* owner, Look look, CwSDialogMode mode, bool withOldSystems, Choice choice);

    const Choice& Chosen () const noexcept { return choice_; }

protected:
    void makeContent () override;
    void placeContent (const QRect& place) override { content_->setGeometry (place); }
    QSize contentSize () const override;
    QSize smallestContent () const override;
    QWidget* mainControl () const override;
    std::string takeChoice () override;
    void done (int answer) override;

private:
    bool HasSystems () const { return mode_ != CwSDialogMode::Second; }
    bool HasLanguages () const { return mode_ != CwSDialogMode::First; }
    void AddSystems (QGridLayout& grid);
    void AddLanguages (QGridLayout& grid);
    void ShowSystems ();
    int Architectures () const;

    const CwSDialogMode mode_;
    const bool withOldSystems_;
    Choice choice_;
    bool misses_ = false; // a language
    QWidget* content_ = nullptr;
    QComboBox* architectures_ = nullptr;
    CmOsPane* systems_ = nullptr;
    QLineEdit* systemsText_ = nullptr;
    CmLangPane* languages_ = nullptr;
    QLabel* languagesText_ = nullptr;
};
