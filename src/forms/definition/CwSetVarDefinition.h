// The definition of a form: its variables, its pages and texts, and what hosts need of it before they show a form.
//
// Values pass through here on their way to the controls and back: what a control holds (CwSetVarRaw) is not what
// scripts and hosts see. Nothing of this needs a display.
#pragma once

#include "base/CuBlowFish.h"
#include "base/CuNamedList.h"
#include "forms/definition/CwSetVarSource.h"
#include "forms/definition/CwSetVarTabPage.h"
#include "forms/definition/CwSetVarVar.h"

#include <list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class QWidget;

class CwSetVarDefinition
{
public:
    // Passwords of variables without a key of their own are enciphered with this one.
    explicit CwSetVarDefinition (std::string_view keyText, CuEnvelope keyMode);
    CwSetVarDefinition (const CwSetVarDefinition&) = delete;
    CwSetVarDefinition& operator= (const CwSetVarDefinition&) = delete;

    // A host whose handlers may leave the sandbox, whatever the definition says. Set before a definition is loaded.
    void SetHostTrusted (bool isTrusted) noexcept { isHostTrusted_ = isTrusted; }

    struct LoadOptions
    {
        bool dropsHelp = false;          // no Help button where the definition has no help
        std::string helpFile, helpTopic; // these go before those of the definition
    };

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

    // Whether it bears the stamp of somebody who has approved it as it is.
    static bool IsStamped (const CwCfgFile& config);

    // The handlers of a definition, each on the line that it has there.
    static std::string CollectHandlers (std::string_view definition);
    static std::string CollectHandlers (const CwSetVarSource& source);

    // A definition with its place in one text, which scripts keep and show again.
    static std::optional<std::string> EncodeDataConfig (CwSetVarSource& source);
    static std::optional<CwSetVarSource> DecodeDataConfig (std::string_view text);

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

protected:
    // Reads another one, after Clear. False after a message.
    bool Read (CwSetVarSource& source, std::string_view mainSection, const LoadOptions& options);
    void Clear ();

    QWidget* window_ = nullptr;     // of the form; it waits while a program checks a value
    bool hasHelpBySection_ = false; // help topics are the names of the variables' sections
    double tabListRatio_ = 0;       // of the width, for a list of pages in place of tabs

private:
    friend class CwSetVarParser;
    friend class CwSetVarArrangement;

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
    std::list<CwSetVarVar> variables_;
    std::list<CwSetVarTabPage> tabPages_;
    CuNamedList<Message> messages_;
    std::vector<std::pair<std::string, std::string>> unread_;
};
