// A table that the user fills in: rows are added and changed in a form of their own, can be ticked, moved and sorted.
//
// It comes in two kinds. Usually the user edits whole rows. With lines for the menu, the rows are given, and the menu
// sets the values of one column. What a cell shows may differ from what it stands for.
#pragma once

#include "base/CuDataVarList.h"
#include "base/CuFindCursor.h"
#include "platform/ui/UiReportList.h"
#include "script/value/CwSTable.h"
#include "settings/CwCfgFile.h"
#include "ui/buttons/CmIconButton.h"
#include "ui/trees/CmActionPane.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

class CmScriptTableInputCtrl : public CmActionPane
{
public:
    enum Option : std::uint64_t
    {
        ReadOnlyLabel = 1, // for the dialog around it
        Sortable = 2,
        CompactButton = 4,
        MoveButtons = 0x40,
        NoMenuButton = 0x40000,
        OwnMenu = 1ull << 34 // the owner has a button of his own, and overrides ShowContextMenu
    };

    struct MenuLine
    {
        enum Flag : unsigned
        {
            ManualInput = 1,
            Clear = 2,
            SetAll = 4
        };
        std::string display, internal; // nothing to display: a line between the others
        unsigned flags = 0;
    };

    enum class MultiAdd
    {
        Off,
        Offered, // the user may ask for a further row
        On       // and does so unless he says no
    };

    struct Definition
    {
        std::uint64_t options = 0;
        CuNameValueList display;              // "2:N": what column 2 shows for N
        const CwCfgFile* rowDialog = nullptr; // none: rows stay as they are
        bool isApproved = false;              // its handlers may do everything
        std::string section;                  // of it, for a row
        std::optional<std::vector<MenuLine>> menu;
        int menuColumn = 0;
        int checkColumn = -1;
        MultiAdd multiAdd = MultiAdd::Off;
        std::vector<int> sizedColumns; // whose widths follow that of the list
        std::vector<int> keyColumns;   // whose values no two rows may share
    };

    // Translates between a row and the variables of its form. Both give false where that failed.
    class DlgCallback
    {
    public:
        virtual ~DlgCallback () = default;
        virtual bool ToDlg (const CuNameValueList& row, CuDataVarList& variables) = 0;
        virtual bool FromDlg (const CuDataVarList& variables, CuNameValueList& row) = 0;
    };

    // What is shown, and how it is handed back.
    struct Content
    {
        std::optional<std::vector<int>> hiddenColumns {};    // from 1; none: as before
        std::optional<std::vector<std::string>> defaults {}; // of a new row
        bool skipsFirstRow = false;
    };
    struct Setup
    {
        std::string key; // where the registry keeps the columns; empty: nowhere
        int minimum = -1, maximum = -1;
        std::string prefix = "Col"; // of the variables of a row
        DlgCallback* callback = nullptr;
    };

    CmScriptTableInputCtrl (QWidget* parent, const Definition& definition);
    ~CmScriptTableInputCtrl () override;

    void Init (Setup setup, const CwSTable& table, const Content& content);
    void SetTable (const CwSTable& table, const Content& content);

    // Gives back a text for the user where there are too few or too many rows; the table is complete in any case.
    std::string GetTable (CwSValue& table, std::string_view message, bool withFirstRow) const;

    UiReportList& GetList () const { return *list_; }
    int SetControlIds (int id) override;
    void DeleteAll ();

    // Selects the next row that has the text in one of the columns, in any without some, or that meets all criteria.
    // The flags are those of CuFindCursor.
    void FindText (unsigned flags, std::string_view text, std::span<const int> columns, int startRow,
                   std::span<const CuFindCriterion> criteria);

protected:
    virtual void OnFocusPart0 () {}
    virtual void OnContentChanged () {}              // by the user
    virtual bool OnDblClkAction () { return false; } // true: the owner has done what a double click is for

    bool HasMenu () const override;
    void FillMenu (UiMenu& menu) override;
    void OnMenuCommand (int command) override;
    void LayOutBelowButton (QPoint place) override;
    int WidthBelowButton () const override;
    bool keyBefore (QWidget* control, const QKeyEvent& key) override;
    bool eventFilter (QObject* object, QEvent* event) override;

private:
    enum Command
    {
        Add = 1,
        Edit,
        RemoveRow,
        DeleteRows,
        SelectAll,
        DeselectAll,
        MoveUp,
        MoveDown,
        PreviousMarked,
        NextMarked,
        FirstMenuLine // and those behind it
    };

    // Has no texts of its own: the list asks for them when it draws.
    struct Row : UiTreeItem
    {
        explicit Row (const CmScriptTableInputCtrl& owner) : table (owner), cells (owner.columnCount_) {}
        QVariant data (int position, int role) const override;
        void Redraw () { emitDataChanged (); }

        const CmScriptTableInputCtrl& table;
        std::vector<CwSValue> cells; // STRINGs, hidden ones too
    };

    bool Has (std::uint64_t options) const { return definition_.options & options; }
    bool IsStateTable () const { return definition_.menu.has_value (); }
    bool HasMarks () const { return definition_.checkColumn >= 0; }
    bool HasSingleMark () const { return HasMarks () && setup_.maximum == 1; }
    int MenuColumn () const;

    Row& RowAt (int place) const { return static_cast<Row&> (*list_->root (place)); }
    Row* SelectedRow () const;
    void Select (Row& row);
    Row& InsertRow (int place);
    int PositionOf (int column) const; // on the screen; -1: hidden
    bool IsColumn (int column) const { return column >= 0 && column < columnCount_; }

    void SetCell (Row& row, int column, std::string_view internal);
    std::string_view ShownText (const Row& row, int column) const;
    void SetCheck (Row& row, bool on);
    void Choose (Row& row);
    void SetAllChecks (bool on);
    void FindMarked (bool forward);
    void MoveRow (int step);
    void Remove ();
    void SortByColumn (int position, bool isClick);
    void SaveColumns () const;
    int LoadColumns ();
    void StretchColumns ();

    void AddInputCommands (UiMenu& menu) const;
    void AddMenuLines (UiMenu& menu) const;

    // --- rows in their form
    void AddRows ();
    void EditRow ();
    void RunMenuLine (std::size_t number);
    void AskForValue (const MenuLine& line);
    std::string VariableOf (int column) const { return setup_.prefix + std::to_string (column + 1); }
    bool RowToValues (CuDataVarList& variables, const Row* row) const;
    void ValuesToRow (const CuDataVarList& variables, const Row& row);
    bool RunRowDialog (CuDataVarList& values, int initId, int reportId); // true: the user has entered something
    void OfferAnotherRow (CuDataVarList& values);
    bool GenerateValidationScript (const Row* skipped);
    void RemoveValidationScript ();
    std::string CaptionOf (const std::string& variable) const;

    const Definition definition_;
    std::optional<CwCfgFile> rowDialog_;
    Setup setup_;
    std::vector<std::string> defaults_;
    CwSValue template_; // the table without its rows
    int columnCount_ = 0;
    std::vector<CwSType> types_;
    std::vector<int> hidden_, shown_; // columns
    bool isFilling_ = false;
    CmIconButton up_, down_;
    std::unique_ptr<UiReportList> list_;
};
