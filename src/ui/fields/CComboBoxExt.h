// A combo box whose list helps with typing: it completes what was begun, or shows only what fits.
//
// The box keeps a record of every item that was added. A record stays when its item is hidden, so that the item can
// come back; items that come back stand at the end, or in their place where the list is sorted.
#pragma once

#include <QComboBox>

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class QCompleter;

class CComboBoxExt : public QComboBox
{
public:
    enum class Typing
    {
        Plain,
        Complete, // the first item that begins like the text
        Filter    // the list opens with the items that fit
    };

    struct ItemData
    {
        int id = -1;
        std::string text;
        bool isShown = true;
    };

    explicit CComboBoxExt (QWidget* parent, bool isEditable = true, bool isSorted = false);
    ~CComboBoxExt () override;

    // Changes take effect with the next key, the next opening of the list, the next painting.
    Typing typing = Typing::Plain;
    bool matchesAnywhere = false; // for Filter; else items fit that begin like the text
    bool fitsWidth = false;       // the list is as wide as its texts

    // Calls attention to the box.
    void SetHighlight (bool background, bool text);

    // From now on any text counts as it was typed. Else one that is like an item, but for small and capital letters, is
    // that item.
    void KeepTexts ();

    // The place of the new item.
    int AddString (std::string_view text, int id = -1);
    void ResetContent ();

    // -1 where there is no such item.
    int GetItemId (int item) const;
    int SetItemId (int item, int id);

    std::span<const std::unique_ptr<ItemData>> Records () const { return records_; }

    // The place of the item; -1 where it is shown already.
    int ShowItem (ItemData& record);

    // How many items are left; -1 where it is hidden already.
    int HideItem (ItemData& record);

    // The list that is open while somebody types shows as many items as half the screen has room for.
    void FitDropDownHeight ();

    // What the box stands for: the text that was chosen or typed.
    std::string Text () const { return text_; }
    void SetText (std::string_view text);

    // An item that was typed whole is chosen. The box does so itself when it is left.
    void TakeTyped ();

    void showPopup () override;

protected:
    void keyPressEvent (QKeyEvent* event) override;
    void focusInEvent (QFocusEvent* event) override;
    void focusOutEvent (QFocusEvent* event) override;
    bool eventFilter (QObject* object, QEvent* event) override;

private:
    class KeepTyped;

    ItemData* RecordOf (int item) const;
    int Insert (ItemData& record);
    int HideAt (int item);
    void ShowAll ();
    void OnEdited ();
    void CompleteTyped ();
    void FilterTyped ();
    int ItemLikeText () const;
    void PutText (const QString& text);
    void Take (int item); // as if the user had chosen it in the list
    void Choose (int item);

    std::vector<std::unique_ptr<ItemData>> records_;
    std::string text_;
    const bool isSorted_;
    bool keepsTexts_ = false;
    bool isTyped_ = false;      // since an entry was last taken; also where nothing is left of it
    bool completes_ = false;    // the last key has added something
    bool hasCompleted_ = false; // and the box has added the rest of an item
    QCompleter* typedList_ = nullptr;
};
