// A form inside a window of somebody else, such as a page of the wizard.
//
// The page says where the definition comes from and what the fields begin with. When the definition changes, or what it
// depends on, the page asks for a rebuild: the form is made anew, and what the user has entered stays. A form that
// cannot be built gives way to a note that says why; the next showing of the page tries again.
//
// No form is destroyed while one of its handlers runs: a rebuild that is asked for meanwhile happens afterwards.
#pragma once

#include "base/CuDataVarList.h"
#include "forms/form/CmCompoData.h"
#include "settings/CwCfgFile.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CmEmbeddedData : public CmCompoDataDlg
{
public:
    // A trusted page's handlers run outside of the sandbox.
    CmEmbeddedData (QWidget& page, std::string mainSection, int firstId, bool isTrusted,
                    std::vector<CmCompoDataMagic> magic = {});
    ~CmEmbeddedData () override;

    void SetHelpFile (std::string file) { helpFile_ = std::move (file); }
    CmCompoData* Form () const noexcept;

    // A key on its way to a control of the page. True: it has done its work.
    bool HandleKey (QWidget* control, const QKeyEvent& key);

    // ---- For the page

    // Whether there is a form afterwards. `isRebuilt` tells whether it is a new one.
    bool RebuildIfRequested (bool& isRebuilt, const CuDataVarList* values = nullptr);
    void OnBeforeShow ();
    void Resize (); // after the page has got a new size

    // Whether the page may be left. `report`: the user is told what is wrong.
    bool ValidateLeave (bool report);

    void RequestRebuild (); // earlier pages have changed, or there is another definition
    void MarkRefresh ();    // the same without that earlier pages have changed

    // As they are, with empty texts for what is wrong.
    CuDataVarList CollectValues (bool withTexts = true);
    void ApplyValues (const CuDataVarList& values);       // in place of those that fields of the same name have
    void RebuildWithValues (const CuDataVarList& values); // in place of all

    std::optional<CwDataVar> GetHostValue (std::string_view name) override;
    bool AddEntry (std::string_view name, const CwDataVar& value) override;

protected:
    // ---- What the page answers

    virtual bool IsHostMinimized () const = 0;
    virtual bool HasDefinition () const { return true; }
    virtual std::optional<std::string> GetDefinitionFile () const { return {}; } // none: the lines are the definition
    virtual std::vector<std::string> GetDefinitionLines () const { return {}; }
    virtual std::string GetDefinitionTitle () const { return {}; } // where an author finds these lines
    virtual CwScript* GetCallingEngine () { return nullptr; }
    virtual void AdjustMetrics (CwSetVarLayoutMetrics&) {}
    virtual const CuDataVarList* GetPresetValues () const { return nullptr; }

    virtual void BeforeRebuild () {}
    virtual void PrepareBuild (bool /*isRebuild*/, bool /*haveEarlierPagesChanged*/) {}
    virtual void AfterRebuild () {}
    virtual void BeforeMessage () {}
    virtual bool ConfirmChangedValues () { return true; }

    virtual void ShowHelp (std::string_view /*file*/, std::string_view /*topic*/) {}
    virtual bool IsFormActive () { return true; }
    virtual CmCompoData::ActionResult DoDialogAction (std::string_view) { return CmCompoData::ActionResult::Done; }

private:
    class MyCompoData;

    bool IsBusy ();
    void WhenIdle (std::function<void ()> work);
    bool LoadDefinition ();
    bool Build (MyCompoData& form);
    void BuildForm ();
    void BuildInPlace (bool mayLeadElsewhere);
    void PlacePanel ();
    void NoteLostValues ();
    CuDataVarList EnteredValues ();
    CuDataVarList PresetValues ();

    QWidget& page_;
    const std::string mainSection_;
    const int firstId_;
    const bool isTrusted_;
    const std::vector<CmCompoDataMagic> magic_;
    std::string helpFile_;

    std::shared_ptr<CwCfgFile> definition_;
    std::string definitionText_; // as the page has given it; empty for a file
    std::unique_ptr<MyCompoData> form_;
    QPointer<QWidget> panel_; // in place of a form that cannot be built
    std::string error_;       // why
    int labelWidth_ = 0;      // the largest so far, so that fields keep their place

    CuDataVarList first_;                    // what the form began with, for one that is only measured, too
    CuDataVarList* collecting_ = nullptr;    // takes what the form hands over
    std::optional<CuDataVarList> committed_; // when the page was last left

    bool mustRebuild_ = true, mustReload_ = true, haveEarlierPagesChanged_ = true, isRebuilding_ = false;
};
