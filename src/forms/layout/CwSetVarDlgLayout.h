// A data-entry form before it has any window: its definition, the places of its controls, and the rules for its values.
//
// The form engine, CmCompoData, is one of these. It sets the metrics, loads a definition, has the layout made and goes
// through its items to make the controls. Values pass through here on their way to the controls and back: what a control
// holds (CwSetVarRaw) is not what scripts and hosts see.
//
// Definition and values need no display; only Layout does.
#pragma once

#include "base/CuBlowFish.h"
#include "base/CuNamedList.h"
#include "forms/definition/CwSetVarSource.h"
#include "forms/definition/CwSetVarTabPage.h"
#include "forms/definition/CwSetVarVar.h"
#include "forms/layout/CwSetVarButtons.h"
#include "forms/layout/CwSetVarLayoutItem.h"
#include "forms/layout/CwSetVarLayoutMetrics.h"
#include "platform/ui/fonts.h"
#include "text/CuWordWrap.h"

#include <QRect>

#include <list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CwScript;
class QWidget;

// What a layout has to know about the world.
struct CwSetVarSurroundings
{
    CuTxt::Measure textWidth; // in the font of the form's window
    int lineHeight = 0;
    QSize frame; // that the desktop puts around the window
    QSize workArea;
    platform::FontSpec font {}; // the same, for documents
};

class CwSetVarDlgLayout
{
public:
    // Passwords of variables without a key of their own are enciphered with this one.
    explicit CwSetVarDlgLayout (std::string_view keyText = {}, CuEnvelope keyMode = {});
    CwSetVarDlgLayout (const CwSetVarDlgLayout&) = delete;
    CwSetVarDlgLayout& operator= (const CwSetVarDlgLayout&) = delete;

    // ---- Set by the host before a definition is loaded

    // Negative margins become the base ones.
    void SetMetrics (const CwSetVarLayoutMetrics& metrics);
    const CwSetVarLayoutMetrics& Metrics () const noexcept { return metrics_; }

    // The form fills this part of its window, which keeps its size.
    void SetHostArea (const QRect& area);
    void SetMinLabelWidth (int width) noexcept { minLabelWidth_ = width; }

    // A host whose handlers may leave the sandbox, whatever the definition says.
    void SetHostTrusted (bool isTrusted) noexcept { isHostTrusted_ = isTrusted; }

    // ---- The definition

    struct LoadOptions
    {
        bool dropsHelp = false;          // no Help button where the definition has no help
        std::string helpFile, helpTopic; // these go before those of the definition
    };
    bool Load (QWidget* window, CwSetVarSource& source, std::string_view mainSection, const CwSetVarButtons& buttons,
               const LoadOptions& options);
    void Clear ();

    std::list<CwSetVarVar>& Variables () noexcept { return variables_; }
    const std::list<CwSetVarVar>& Variables () const noexcept { return variables_; }
    CwSetVarVar* FindVariable (std::string_view config); // without regard to case
    const std::list<CwSetVarTabPage>& TabPages () const noexcept { return tabPages_; }
    bool HasSeveralTabPages () const noexcept { return tabPages_.size () > 1; }
    bool HasContent () const noexcept { return !variables_.empty () && !tabPages_.empty (); }

    const std::string& HandlerScript () const noexcept { return handlerScript_; } // empty: none
    bool IsApproved () const noexcept { return isApproved_; }
    bool IsHostTrusted () const noexcept { return isHostTrusted_; }
    const std::string& DialogIcon () const noexcept { return dialogIcon_; }

    // What the definition says in vain: section and entry.
    const std::vector<std::pair<std::string, std::string>>& Unread () const noexcept { return unread_; }

    // A text of the definition in the language of the program; nothing for an id that is not there.
    std::optional<std::string> GetText (std::string_view id) const;

    // File and topic, where the definition gives both.
    std::optional<std::pair<std::string, std::string>> GetHelpReference () const;

    // The handlers of a definition, each on the line that it has there.
    static std::string CollectHandlers (std::string_view definition);

    // A definition with its place in one text, which scripts keep and show again.
    static std::optional<std::string> EncodeDataConfig (CwSetVarSource& source);
    static std::optional<CwSetVarSource> DecodeDataConfig (std::string_view text);

    // ---- The layout

    // Gives the items, buttons and the scroll bar their places, and its size to a window that has no host area. May be
    // called again. False: the form cannot be shown, and why is reported.
    bool Layout ();

    // The same where somebody else measures texts and screen; the window keeps its size.
    bool ComputeLayout (const CwSetVarSurroundings& around);
    QSize WantedSize () const noexcept { return wantedSize_; }

    // FirstItem (); while (NextItem (item)) ...
    void FirstItem ();
    bool NextItem (CwSetVarItemView& view);

    // With their places, as the layout has them; the host's offset is in there.
    CwSetVarButtons& Buttons () noexcept { return buttons_; }
    QRect ScrollBarPlace () const;
    int GetRequiredWidth () const noexcept { return requiredWidth_; }
    int GetLabelWidth () const noexcept { return labelWidth_; }

    // ---- Values

    struct ControlState
    {
        CwSetVarRaw raw;
        bool isNull = false;
        std::optional<std::string> extended;
    };

    // What the control of a variable shows for a value; no value is not the same as an empty one.
    ControlState ValueToControlState (const CwSetVarVar& variable, const std::optional<CwDataVar>& value) const;

    // The value that the host has for a variable when its control is made: a reset comes back to it. Gives what the
    // control shows at first.
    ControlState TakeInitialValue (CwSetVarVar& variable, std::optional<CwDataVar> value) const;

    // The value of a variable. Nothing when there is none, or when it is checked and refused; why is reported.
    std::optional<std::string> GetValueFromControl (const CwSetVarVar& variable, const CwSetVarInput& input,
                                                    bool validate) const;
    bool ValidateInput (const CwSetVarVar& variable, const CwSetVarInput& input) const;

    // Start and end; what is not given is 0.
    struct SimpleDates
    {
        int day = 0, month = 0, year = 0, endDay = 0, endMonth = 0, endYear = 0;
    };
    static std::optional<SimpleDates> ParseSimpleDate (const CwSetVarVar& variable, std::string_view raw);

    // The paths of a field for several files.
    static std::vector<std::string> SplitPathList (std::string_view text);

    // New entries for a combo box or a list. False, and why is reported, for any other variable.
    bool Combo_SetText (CwSetVarVar& variable, std::string_view display, std::string_view values);
    bool List_SetText (CwSetVarVar& variable, std::string_view display, std::string_view values);
    static bool CheckDisplayValues (CwSetVarData::Choice& choice, std::string_view display, std::string_view values);

protected:
    // The engine of the script that shows the form, if any: fields may read its data globals.
    CwScript* callingEngine_ = nullptr;

private:
    friend class CwSetVarParser;
    friend class CwSetVarArrangement;

    // ---- Definition
    struct Message
    {
        std::string german, english;
    };

    bool ParseDefinition (CwSetVarSource& source, std::shared_ptr<CwCfgFile> config);
    CwSetVarTabPage& GetTabPage (std::string_view name, const CwCfgFile* config);
    void PrepareTabPages (const CwCfgFile& config);

    std::string key_; // enciphered, empty: none
    CuEnvelope keyMode_;
    bool isApproved_ = false, isHostTrusted_ = false;
    std::string mainSection_, definitionFile_, dialogIcon_, helpFile_, helpTopic_, handlerScript_;
    double tabListRatio_ = 0; // of the width, for a list of pages in place of tabs
    std::list<CwSetVarVar> variables_;
    std::list<CwSetVarTabPage> tabPages_;
    CuNamedList<Message> messages_;
    std::vector<std::pair<std::string, std::string>> unread_;

    // ---- Layout
    QWidget* window_ = nullptr; // its font counts, and it takes the size of the form
    CwSetVarLayoutMetrics metrics_;
    CwSetVarButtons buttons_;
    std::optional<QRect> hostArea_;
    int minLabelWidth_ = 0;
    int requiredWidth_ = 0, labelWidth_ = 0;
    QSize wantedSize_; // of the inside of the window
    QRect scrollBar_;
    std::list<CwSetVarLayoutItem> items_;
    std::list<CwSetVarLayoutItem>::iterator nextItem_ = items_.end ();
};
