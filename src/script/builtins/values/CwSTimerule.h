// TIMERULE: when something is due, as scripts hold it.
#pragma once

#include "script/value/CwSValue.h"
#include "time/CuTimeRule.h"

class CwSTimerule : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::Timerule;

    // Daily, the whole day long.
    CwSTimerule () { Clear (); }
    explicit CwSTimerule (const CuTimeRule& rule) : rule_ (rule) {}

    void Clear ();
    CuTimeRule& Rule () noexcept { return rule_; }
    const CuTimeRule& Rule () const noexcept { return rule_; }

    CwSRefVar* MakeCopy () const override { return new CwSTimerule (rule_); }
    std::optional<int> CompareTo (const CwSRefVar& other) const override;
    std::optional<std::string> GetText () const override { return rule_.Format (); }

private:
    CuTimeRule rule_;
};
