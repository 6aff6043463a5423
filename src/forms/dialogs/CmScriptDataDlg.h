// The window around a form that scripts, tables and the program itself ask data with.
//
// The form is made when the dialog starts, in the size that its fields want or that the user gave the window the last
// time. Where the window can be sized, the fields follow: the same definition is measured for the new size, and what is
// there moves to where it would be.
#pragma once

#include "drawing/CuButtonBitmaps.h"
#include "forms/form/CmCompoData.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiKeys.h"
#include "ui/state/CuWindowState.h"
#include "ui/windows/CuDataDialog.h"

#include <memory>
#include <optional>
#include <string>

class QSizeGrip;

class CmScriptDataDlg : public UiDialog, public UiKeys, private CmCompoDataDlg
{
public:
    CmScriptDataDlg (CuDataRequest& request, CwSetVarSource source);
    ~CmScriptDataDlg () override;

    // Shows it and waits for the answer.
    CuDataAnswer DoModal ();

    // The values are checked first; what is wrong is shown, and the dialog stays.
    void Accept (int button);

    // A handler may object, unless it is forced.
    void Cancel (int button, bool forced);

    bool keyBefore (QWidget* control, const QKeyEvent& key) override;

protected:
    void prepare () override;
    void cancelled () override { Cancel (-1, false); }
    void done (int answer) override;
    void keyPressEvent (QKeyEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;
    void paintEvent (QPaintEvent* event) override;

private:
    class MyCompoData;

    // ---- For the form
    std::optional<CwDataVar> GetHostValue (std::string_view name) override { return request_.values.Get (name); }
    bool AddEntry (std::string_view name, const CwDataVar& value) override;
    void FocusHost () override { setFocus (); }
    void OnCommand (int command) override;
    bool IsScriptRunning () override { return !hasStarted_; } // the first that handlers hear of is the start

    bool Has (std::uint32_t option) const noexcept { return request_.options & option; }
    bool IsSizable () const noexcept;
    bool CanCancel () const noexcept;
    CwSetVarButtons Buttons () const;

    bool Start ();
    void StartHandlers ();
    bool AddDontShowBox (CwCfgFile& definition) const;
    bool FindStateKey (const CwCfgFile& definition);
    bool RestorePlace (CuStuff::Placement mode);
    bool MakeForm (bool isPlaced);
    std::unique_ptr<MyCompoData> NewForm () const;
    bool Fill (MyCompoData& form, bool fitsWindow);
    void LimitSize ();
    void ChooseDefaultButton ();
    void RestorePage ();
    void SaveState ();
    void ShowHelp ();

    CuDataRequest& request_;
    CwSetVarSource source_;
    std::unique_ptr<CwScript> engine_; // lets fields read what the script shares with them
    std::unique_ptr<MyCompoData> form_;
    CuDataVarList entries_;
    CuDataAnswer answer_;

    std::string oldStateKey_, stateKey_; // read from the first, written to the second; empty: nothing is kept
    CuButtonBitmaps picture_;
    QSizeGrip* grip_ = nullptr;
    UiTimers timers_;
    bool isArranged_ = false;       // the form follows the window
    bool hasDefaultButton_ = false; // which Enter presses
    bool hasStarted_ = false;
};
