// An editor for texts with bold words, lists and indents, with small buttons for them above it.
//
// Formatting stays when a text goes from one such editor to another; what comes from other programs arrives as a plain
// text. The editor takes the usual shortcuts only, so that nobody changes the text by a stray key.
#pragma once

#include "platform/ui/UiKeys.h"
#include "ui/buttons/CmIconButton.h"

#include <array>
#include <memory>
#include <string>
#include <string_view>

class QTextEdit;

class CmScriptRichEditCtrl : public QWidget, public UiKeys
{
public:
    enum Option : unsigned
    {
        WordWrap = 1,
        Toolbar = 2,
        NativeKeys = 4, // the editor's own shortcuts, and its own way with the clipboard
        ReadOnly = 8,   // without the buttons
        Borderless = 0x10
    };

    static constexpr int ToolbarHeight = 27; // in one row

    CmScriptRichEditCtrl (QWidget* parent, unsigned options);
    ~CmScriptRichEditCtrl () override;

    QTextEdit& GetEditor () const;

    // A new text, which the user cannot undo. It is shown from its start, unless somebody is at work in the field: a
    // handler may set one while he writes.
    void SetContent (std::string_view rtf);
    std::string GetContent (bool isPlain = false) const;
    bool IsEmpty () const;

    // Numbers for the parts, counted from the one behind `id`. The next free one comes back.
    int SetControlIds (int id);

    QSize sizeHint () const override { return {400, 160}; }

protected:
    virtual void OnFocusPart0 () {}
    virtual void OnContentChanged () {}

    bool keyBefore (QWidget* control, const QKeyEvent& key) override;
    void resizeEvent (QResizeEvent* event) override;
    void changeEvent (QEvent* event) override;

private:
    class MyRichEdit;

    enum Tool
    {
        Bold,
        Italic,
        Underline,
        Outdent,
        Indent,
        Bullets,
        Numbering,
        Undo,
        Redo,
        Cut,
        Copy,
        Paste,
        ToolCount
    };

    bool Has (unsigned options) const { return options_ & options; }
    void LayOut ();
    void UpdateToolbar ();
    void Use (int tool);
    void MoveAlongToolbar (const QWidget* from, int step);

    const unsigned options_;
    std::array<CmIconButton*, ToolCount> tools_;
    std::unique_ptr<MyRichEdit> edit_;
};
