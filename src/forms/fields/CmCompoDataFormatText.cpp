#include "forms/fields/CmCompoDataFormatText.h"

class CmCompoDataFormatText::Viewer : public CmScriptFormatTextCtrl
{
public:
    Viewer (QWidget* parent, CmCompoDataFormatText& control)
        : CmScriptFormatTextCtrl (parent, control.options_), control_ (control)
    {
    }

protected:
    void OnLinkClicked (const std::string& id) override
    {
        if (control_.Field ())
            control_.owner_.CallDataOnFormatTextLink (*control_.Field (), id);
    }

private:
    CmCompoDataFormatText& control_;
};

QWidget* CmCompoDataFormatText::MakeWindow (QWidget* parent, unsigned)
{
    return new Viewer (parent, *this);
}

void CmCompoDataFormatText::SetText (std::string_view text)
{
    On<Viewer> ([&] (Viewer& viewer) { viewer.SetText (constant_.empty () ? text : constant_); });
}
