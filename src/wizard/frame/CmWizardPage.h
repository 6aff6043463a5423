// A page of a wizard: what the frame asks of it when it shows pages, leaves them and looks for the next one.
//
// Each kind of page derives from this, in a folder of its own in wizard/pages; CDlg::MakePages puts the pages in their
// order. The frame shows one page at a time, with its title and subtitle above it.
#pragma once

#include <QWidget>

#include <optional>
#include <string>

class CmWizardPage : public QWidget
{
public:
    enum class Kind
    {
        Controls, // what the page itself shows
        Text      // its subtitle, in the place of controls
    };

    explicit CmWizardPage (QWidget& frame, Kind kind = Kind::Controls);

    Kind PageKind () const noexcept { return kind_; }

    // Makes its controls, once, before the wizard is shown.
    virtual void InitPage () {}

    virtual std::string Title () = 0;
    virtual std::string Subtitle () = 0; // asked for only while the page is shown

    // What programs call it that control the wizard.
    virtual std::string RemoteName () const = 0;

    // Its picture in the side bar; none: it does not stand there.
    virtual std::optional<int> GetButtonId () const { return std::nullopt; }

    // Whether it takes part now; others are passed over.
    virtual bool IsPageActive () { return true; }

    // False keeps the page: it has told the user why.
    virtual bool OnLeavePage (bool /*forward*/) { return true; }

    // The page is about to be shown; then, and whenever a script has changed something, it brings itself up to date.
    virtual void OnBeforeShow () {}
    virtual void UpdatePage () {}

    // What gets the focus when the page is shown; null leaves it to the frame.
    virtual QWidget* FirstControl () { return nullptr; }

    // What Tab reaches behind all its other controls, whenever those were made.
    virtual QWidget* LastControl () { return nullptr; }

    // What earlier pages, or the wizard as a whole, have changed.
    enum Change : unsigned
    {
        ActionChanged = 1,
        ComboChanged = 2,
        LogChanged = 4,
        ResultsChanged = 8,
        ActionsChanged = 16,
        Everything = ~0u
    };
    virtual void OnPagesChanged (unsigned /*changes*/) {}

    virtual void ShowPageHelp () {}
    virtual bool SaveSettings () { return true; } // when the wizard closes

    // The labels of all pages stand in one column, and what is right of the fields in another.
    struct Columns
    {
        int left = 0, right = 0;
    };
    virtual Columns WantedColumns () const { return {}; }
    void SetColumns (const Columns& columns) noexcept { columns_ = columns; }

protected:
    const Columns& PageColumns () const noexcept { return columns_; }

    // Where the fields stand: right of the labels, with ten pixels between.
    QRect FieldArea () const;
    int LabelWidth () const noexcept { return columns_.left - 10; }

private:
    const Kind kind_;
    Columns columns_;
};
