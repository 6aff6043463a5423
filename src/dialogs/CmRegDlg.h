// Lets the user choose a key of the registry, or one of its entries.
//
// Keys are read when the one above them is opened for the first time, entries whenever their key is selected.
#pragma once

#include "ui/dialogs/UiFrameDialog.h"

#include <optional>
#include <string>
#include <vector>

class UiReportList;
class UiTree;
class UiTreeItem;

class CmRegDlg : public UiFrameDialog
{
public:
    enum class Mode
    {
        Key,
        Entry,
        Both // either
    };

    struct Choice
    {
        Mode mode = Mode::Both;
        std::string title, prompt; // empty: the usual ones
        std::string key;           // selected at the start
        std::optional<std::string> entry;
        std::vector<std::string> excludedRoots; // by their long or short names
        std::optional<std::string> stateKey; // where the registry keeps how the dialog looked; none: it is forgotten
    };

    CmRegDlg (QWidget* owner, const Choice& choice);

    // What the user has chosen; an empty entry is the default value of its key.
    const std::optional<std::string>& Key () const noexcept { return key_; }
    const std::optional<std::string>& Entry () const noexcept { return entry_; }

protected:
    void makeContent () override;
    void placeContent (const QRect& place) override;
    QWidget* mainControl () const override;
    std::string takeChoice () override;
    void done (int answer) override;

private:
    void AddKey (UiTreeItem* parent, std::string_view name, const std::string& path);
    bool ReadSubkeys (UiTreeItem& item);
    void ShowEntries (const UiTreeItem* item);
    void RestoreState ();
    void SelectStart ();

    const Choice choice_;
    UiTree* tree_ = nullptr;
    UiReportList* list_ = nullptr;
    std::optional<std::string> key_, entry_;
};
