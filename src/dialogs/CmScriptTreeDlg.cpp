#include "dialogs/CmScriptTreeDlg.h"

#include "platform/ui/text.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/value/CwSList.h"

#include <array>

namespace
{
UiFrameDialog::Look lookOf (const CwSWindows::ListChoice& choice)
{
    return {std::string (choice.title), std::string (choice.header), std::string (choice.bitmap),
            UiFrameDialog::StateKey (choice.registryKey, "HKCU\\Software\\Morvane\\QTZ\\TreeDlg")};
}

// What the script has to say itself; "{*}" stands for the name of an object there.
CuNameValueList textsOf (const CwSTreeListDlgArgs& arguments)
{
    static constexpr std::array<const char*, std::tuple_size_v<decltype (arguments.texts)>> names {
        "ColCount", "ColObj", "ColText", "ColCat", "ColDesc", "CountLabel", "CountHeader", "TextLabel", "TextHeader"};
    CuNameValueList texts;
    for (std::size_t i = 0; i < names.size (); ++i)
        if (arguments.texts[i])
        {
            std::string text (*arguments.texts[i]);
            if (i == CwSTreeListDlgArgs::CountHeader || i == CwSTreeListDlgArgs::TextHeader)
                for (std::size_t at = 0; (at = text.find ("{*}", at)) != std::string::npos; at += 3)
                    text.replace (at, 3, "[*]");
            texts.Set (names[i], std::move (text));
        }
    return texts;
}
}

CmScriptTreeDlg::CmScriptTreeDlg (QWidget* owner, const CwSTable& catalogue, const CwSWindows::ListChoice& choice,
                                  CwSList& result)
    : UiFrameDialog (owner, lookOf (choice)), catalogue_ (catalogue), choice_ (choice), result_ (result)
{
}

CmScriptTreeDlg::CmScriptTreeDlg (QWidget* owner, const CwSTreeListDlgArgs& arguments)
    : UiFrameDialog (owner, lookOf (arguments.choice)),
      catalogue_ (arguments.tree),
      choice_ (arguments.choice),
      list_ (&arguments),
      result_ (arguments.result)
{
}

void CmScriptTreeDlg::makeContent ()
{
    using Mode = CmScriptTreeCtrl::Mode;
    if (list_)
        tree_ = new MyTree (*this, Mode::TreeAndList, textsOf (*list_),
                            list_->textPresets ? list_->textPresets->Format (0).value_or ("") : "");
    else
        tree_ = new MyTree (*this, Mode::Tree);
    tree_->focusProxy ()->setAccessibleName (
        platform::toQt (choice_.header.empty () ? choice_.title : choice_.header));
    tree_->SetData (catalogue_, {.key = look ().stateKey ? *look ().stateKey + "Tree" : "",
                                 .descriptionLines = choice_.descriptionLines,
                                 .minSelect = choice_.minSelect,
                                 .options = choice_.options,
                                 .treeWidth = list_ ? list_->treeWidth : 0});
    if (list_ && list_->values)
        tree_->SetValues (list_->values);
}

QSize CmScriptTreeDlg::contentSize () const
{
    return list_ ? QSize (980, 420) : QSize (620, 420);
}

std::string CmScriptTreeDlg::takeChoice ()
{
    result_.Clear ();
    std::string objection = tree_->GetResult (result_);
    if (!objection.empty ())
        result_.Clear (); // he may cancel now
    return objection;
}
