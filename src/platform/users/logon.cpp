#include "platform/users/logon.h"

#include "platform/error.h"
#include "platform/inside/lateLibrary.h"
#include "platform/names.h"
#include "platform/users/inside/hostUser.h"

#include <grp.h>
#include <security/pam_appl.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <mutex>
#include <span>

namespace platform
{
namespace
{
#pragma GCC diagnostic ignored "-Wignored-attributes" // which arguments must be there
constinit const LateLibrary pam ("libpam.so.0");
LATE_FUNCTION (pam, pam_acct_mgmt);
LATE_FUNCTION (pam, pam_authenticate);
LATE_FUNCTION (pam, pam_end);
LATE_FUNCTION (pam, pam_start);

const char* serviceName ()
{
    for (const char* const file : {"/etc/pam.d/velantis", "/usr/lib/pam.d/velantis"})
        if (access (file, F_OK) == 0)
            return "velantis";
    return "login";
}

// Gives the password to whoever asks for something that must not be seen. The host frees the answers.
int answer (int count, const pam_message** questions, pam_response** answers, void* data)
{
    auto* const given = static_cast<pam_response*> (std::calloc (static_cast<std::size_t> (count), sizeof **answers));
    if (!given)
        return PAM_BUF_ERR;
    for (int i = 0; i < count; ++i)
        if (questions[i]->msg_style == PAM_PROMPT_ECHO_OFF)
            given[i].resp = strdup (static_cast<const std::string*> (data)->c_str ());
        else if (questions[i]->msg_style == PAM_PROMPT_ECHO_ON)
            given[i].resp = strdup ("");
    *answers = given;
    return PAM_SUCCESS;
}

ErrorCode errorOfLogon (int result)
{
    switch (result)
    {
    case PAM_SUCCESS: return error::none;
    case PAM_ACCT_EXPIRED: return 1793;
    case PAM_NEW_AUTHTOK_REQD: return 1907;
    case PAM_PERM_DENIED: return 1327;
    default: return error::logonFailure;
    }
}

bool ask (const std::string& name, const std::string& password)
{
    if (password.find ('\0') != password.npos) // the host would see the part before it only
        return fail (error::logonFailure);
    static std::mutex& oneAtATime = *new std::mutex; // not all that the host asks is made for threads
    const std::lock_guard lock (oneAtATime);
    const ProgramRights own;
    const pam_conv conversation {answer, const_cast<std::string*> (&password)};
    pam_handle_t* handle = nullptr;
    int result = pam_start (serviceName (), name.c_str (), &conversation, &handle);
    if (result == PAM_SUCCESS)
        result = pam_authenticate (handle, PAM_SILENT);
    if (result == PAM_SUCCESS && (result = pam_acct_mgmt (handle, PAM_SILENT)) == PAM_AUTH_ERR)
        result = PAM_PERM_DENIED; // the password was right, and the host keeps to itself what else is wrong
    if (handle)
        pam_end (handle, result);
    return result == PAM_SUCCESS || fail (errorOfLogon (result));
}

std::vector<std::uint32_t> groupsOf (const HostUser& user)
{
    int count = 64;
    std::vector<gid_t> groups (static_cast<std::size_t> (count));
    while (getgrouplist (user.name.c_str (), user.group, groups.data (), &count) < 0)
        groups.resize (static_cast<std::size_t> (count));
    return {groups.begin (), groups.begin () + count};
}
}

std::shared_ptr<const Logon> logOn (std::string_view domain, std::string_view user, std::string_view password)
{
    const auto known = findHostUser (domain, user);
    if (!known)
        return fail (error::logonFailure), nullptr;
    if (getuid () != 0 && known->number != getuid ())
        return fail (error::privilegeNotHeld), nullptr;
    if (!ask (known->name, toHostText (password)))
        return nullptr;
    return std::make_shared<const Logon> (Logon {accountOfUser (known->number),
                                                 {known->number, known->group, groupsOf (*known)},
                                                 known->name,
                                                 known->home,
                                                 known->shell});
}

bool checkPassword (std::string_view domain, std::string_view user, std::string_view password)
{
    const auto known = findHostUser (domain, user);
    return known ? ask (known->name, toHostText (password)) : fail (error::logonFailure);
}
}
