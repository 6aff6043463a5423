// A variable of a data-entry form: all that its definition says about the field, the value that it starts with, and
// what the layout has measured.
//
// Variables stay where they are as long as the layout that holds them; fields, items and windows point to them.
#pragma once

#include "base/CuDataVarList.h"
#include "forms/definition/CwSetVarKind.h"

#include <any>
#include <string>
#include <vector>

struct CwSetVarLayoutItem;
struct CwSetVarTabPage;

struct CwSetVarVar
{
    enum class SameRow
    {
        No,
        Yes,
        First
    };
    enum class ColumnGroup
    {
        No,
        Yes,
        FirstColumn,
        NextColumn
    };
    enum class InitialStatus
    {
        Normal,
        Disabled,
        DisabledExcludeText,
        Hidden
    };
    enum class SkipFocus
    {
        No,
        Yes,
        IfNotEmpty
    };
    enum class AutoBrowse
    {
        No,
        OnEmpty,
        Always
    };

    std::string config; // its name for values, handlers and scripts
    std::string title, trailing, description, toolTip;
    std::string unseenTitle; // a full row has no room for it: only screen readers say it
    std::string customAction, customMenu;
    std::string requiredMessage;
    std::string checkCommand;

    // Both or none. Some hosts find the topic without a file.
    static constexpr const char* NoHelpFile = "|none|";
    std::string helpFile, helpTopic;

    bool isRequired = false, isNullable = false, ignoresInitialValue = false;
    bool isFullRow = false, hasFixedFont = false;
    InitialStatus initialStatus = InitialStatus::Normal;
    SkipFocus skipFocus = SkipFocus::No;

    SameRow sameRow = SameRow::No;
    ColumnGroup columnGroup = ColumnGroup::No;
    int columnPos = 0, columnMax = 0, columnCount = 1; // position from 1; 0: no columns
    CwSetVarTabPage* tabPage = nullptr;

    const CwSetVarKind* kind = nullptr;

    // ---- Said by the kind
    bool isReadOnly = false;
    bool isSecret = false;                  // nobody can see what was typed
    AutoBrowse autoBrowse = AutoBrowse::No; // the form begins with the choice of a path
    int boxed = 0;                          // the variables that a group box stands around
    const char* store = nullptr;            // the key by which the field writes a file

    // What only fields of one kind have; null for all others.
    std::any data;
    template <class Data>
    const Data* As () const noexcept
    {
        return std::any_cast<Data> (&data);
    }
    template <class Data>
    Data* As () noexcept
    {
        return std::any_cast<Data> (&data);
    }

    // Comes back when the field is reset. None, or a no-value state, where the caller gave none.
    std::optional<CwDataVar> initialValue;

    // Filled by the layout.
    struct Measured
    {
        std::string trailingLines;
        int description = 0, title = 0, control = 0; // widths
        int trailing = 0, trailingHeight = 0;
        int customButton = 0;   // both width and height
        std::vector<int> parts; // widths in the control, as its kind wants them
    };
    Measured measured;
    CwSetVarLayoutItem* item = nullptr; // that of its control
};
