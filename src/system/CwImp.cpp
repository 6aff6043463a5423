#include "system/CwImp.h"

#include "base/CuFail.h"
#include "platform/desktop/guiThread.h"

#include <map>
#include <mutex>
#include <utility>

namespace
{
// Users who may show windows on the screen because of us, and for how many threads. Whoever was allowed before stays
// so.
class ScreenGuests
{
public:
    bool Add (const std::string& user)
    {
        const auto lock = platform::lockPumping (mutex_);
        Guest& guest = guests_[user];
        if (guest.threads == 0 && !platform::host ().allowOnScreen (user, true, guest.isNew))
            return guests_.erase (user), false;
        ++guest.threads;
        return true;
    }

    bool Remove (const std::string& user)
    {
        const auto lock = platform::lockPumping (mutex_);
        const auto guest = guests_.find (user);
        if (guest == guests_.end () || --guest->second.threads > 0)
            return true;
        bool changed = guest->second.isNew;
        guests_.erase (guest);
        return !changed || platform::host ().allowOnScreen (user, false, changed);
    }

private:
    struct Guest
    {
        int threads = 0;
        bool isNew = false;
    };

    std::mutex mutex_;
    std::map<std::string, Guest> guests_;
};

ScreenGuests& screenGuests ()
{
    static ScreenGuests guests;
    return guests;
}

bool failAccount (int id, std::string_view domain, std::string_view user, const CuSysError& error)
{
    const std::string account = domain.empty () ? std::string (user) : CuFormat ("[*]/[*]", domain, user);
    return CuFail (id, {"Ungültiger Account \"[*]\": [*]", "Invalid account \"[*]\": [*]"}, account, error);
}
}

bool CwImp::RunAsUser (std::string_view domain, std::string_view user, std::string_view password, Context& context,
                       Mode mode)
{
    if (user.empty ())
        return true;
    context.Release ();

    auto account = std::make_shared<CuStartAccount> ();
    account->startsLogins = mode == Mode::Full;
    if (mode == Mode::NetworkOnly)
        account->network = {std::string (domain), std::string (user), std::string (password)};
    else if (account->user = platform::logOn (domain, user, password); !account->user)
        return failAccount (15145, domain, user, CuSysError ("LogonUser"));

    if (mode == Mode::Full)
    {
        context.isOnScreen_ = screenGuests ().Add (account->user->name);
        if (!context.isOnScreen_)
            return CuFail (15143,
                           {"Fehler beim Hinzufügen eines Benutzers zum Default-Desktop: [*]",
                            "Could not add user to default desktop: [*]"},
                           CuSysError ("OpenDesktop"));
    }
    auto& current = CuThreadContext::Get ().startAccount;
    context.previous_ = std::exchange (current, account);
    context.account_ = account;
    if (account->user && !platform::takeRights (account->user->rights))
    {
        const CuSysError error ("ImpersonateLoggedOnUser");
        context.Release ();
        return failAccount (15157, domain, user, error);
    }
    return true;
}

bool CwImp::Context::Release ()
{
    if (!account_)
        return true;
    const auto account = std::exchange (account_, nullptr);
    const auto& previous = CuThreadContext::Get ().startAccount = std::exchange (previous_, nullptr);
    if (!account->user)
        return true;
    platform::returnRights ();
    const bool isRemoved = !std::exchange (isOnScreen_, false) || screenGuests ().Remove (account->user->name) ||
                           CuFail (15140,
                                   {"Fehler beim Entfernen eines Benutzers aus dem Default-Desktop: [*]",
                                    "Could not remove user from default desktop: [*]"},
                                   CuSysError ("OpenDesktop"));
    const bool hasRights = !previous || !previous->user || platform::takeRights (previous->user->rights) ||
                           CuFail (15158, {"Ungültiger Account.", "Invalid account."});
    return isRemoved && hasRights;
}

std::shared_ptr<const platform::Logon> CwImp::LoginForPrograms ()
{
    const auto& account = CuThreadContext::Get ().startAccount;
    return account && account->startsLogins ? account->user : nullptr;
}

platform::NetworkAccount CwImp::ConnectionAccount ()
{
    const auto& account = CuThreadContext::Get ().startAccount;
    return account ? account->network : platform::NetworkAccount ();
}
