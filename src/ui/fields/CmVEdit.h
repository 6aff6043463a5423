// An edit field that looks at every change of its text.
//
// What a check finds to be impossible is taken back, and a note says why; what is unfinished or unusual stays and is
// tinted. So a user can never type nonsense, but always type a text letter by letter.
#pragma once

#include <QLineEdit>

#include <functional>
#include <string>
#include <string_view>

class CmVEdit : public QLineEdit
{
public:
    enum class State
    {
        Normal,
        Warning,
        Error
    };

    // How a text has been found. One that is refused gives way to the text before it, whose state it tells.
    struct Result
    {
        State state = State::Normal;
        bool isRefused = false;
        std::string message, title; // for the user; without a title, a character was wrong

        bool operator== (State other) const { return !isRefused && state == other; }
    };

    explicit CmVEdit (QWidget* parent, bool isTinted = true);

    void SetState (State state);
    State GetState () const { return state_; }

    std::string Text () const;
    void SetText (std::string_view text);

    // Called after each change that stays, by the user or the program.
    std::function<void ()> changed;

protected:
    virtual Result Check (std::string_view text, std::string_view previous) const = 0;

    void keyPressEvent (QKeyEvent* event) override;
    void inputMethodEvent (QInputMethodEvent* event) override;
    void dropEvent (QDropEvent* event) override;

private:
    struct Content
    {
        QString text;
        int start = 0, length = 0; // of the selection; without one, the place of the caret
    };

    Content Now () const;
    void Take (const auto& input, bool isPasted);
    void CheckText (const Content& previous, bool hasPrevious, bool isPasted);
    bool Accept (const Content& previous, bool hasPrevious);

    const bool isTinted_;
    bool isBusy_ = false, hasAccepted_ = false;
    State state_ = State::Normal;
    Content accepted_;
};
