// The results of a finished action: formatted texts, each for those whom its category names.
#pragma once

#include "wizard/pages/CmClosingPage.h"

class CmScriptFormatTextCtrl;
class QComboBox;

class CPageResults : public CmClosingPage
{
public:
    explicit CPageResults (CWizardWindow& dialog);

    void SetOptions (int buttonId, bool showAlways, const WizardTexts& texts);

    // All texts without their formats, where the page is not shown.
    static std::string PlainText (const CuNameValueList& results);

    void InitPage () override;
    std::string Title () override { return texts_.title.value_or (""); }
    std::string Subtitle () override { return texts_.subtitle.value_or (""); }
    std::string RemoteName () const override { return "(Results)"; }
    bool IsWanted () const override;
    QWidget* FirstControl () override;
    bool SaveSettings () override;
    Columns WantedColumns () const override { return {10, 0}; }

protected:
    void Fill () override;
    void resizeEvent (QResizeEvent* event) override;

private:
    void ShowText ();
    void LayOut ();

    bool showsAlways_ = false;
    WizardTexts texts_;
    std::string category_; // the one that is shown, also the next time
    QComboBox* categories_;
    CmScriptFormatTextCtrl* text_;
};
