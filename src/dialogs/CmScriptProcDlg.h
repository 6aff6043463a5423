// Shows the programs that still run, and waits until the last of them has ended or the user does not want to wait any
// longer.
#pragma once

#include "platform/ui/UiTimers.h"
#include "programs/CuFindProgram.h"
#include "ui/dialogs/UiFrameDialog.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

class QLabel;
class UiReportList;

class CmScriptProcDlg : public UiFrameDialog
{
public:
    struct Watched
    {
        std::string text; // what the user reads
        CuStuff::ProgramSearch search;
    };

    struct Options
    {
        std::vector<Watched> programs;
        std::uint32_t timeout = 0, delay = 1;    // seconds; 0: no limit
        std::string lastSecondText, secondsText; // the latter with "{*}" for the seconds; empty: plain ones
        bool canCancel = true;
        std::uint32_t alertFlags = 0;
        std::function<bool ()> isToClose; // asked twice a second
    };

    CmScriptProcDlg (QWidget* owner, Look look, Options options);

    // Whether none of them was there at the last look.
    bool HaveAllEnded () const noexcept { return haveAllEnded_; }

protected:
    void makeContent () override;
    void placeContent (const QRect& place) override;
    QSize contentSize () const override;
    QWidget* mainControl () const override;
    void cancelled () override;
    void reject () override;

private:
    void refresh ();
    void tick (int timer);
    void showCountdown ();

    Options options_;
    UiReportList* list_ = nullptr;
    std::vector<const Watched*> shown_;
    QLabel* countdown_ = nullptr;
    UiTimers timers_;
    bool haveAllEnded_ = false;
};
