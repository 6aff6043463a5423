#include "script/builtins/values/CwSAccountData.h"

#include "base/CuFail.h"
#include "settings/CuCrypt.h"
#include "settings/CuSettings.h"

bool DecryptAccountData (unsigned parts, std::string& user, std::string& password, std::string* domain)
{
    struct Part
    {
        unsigned flag;
        std::string* text;
        int id;
    };
    for (const Part& part : {Part {DecryptUser, &user, 14601}, Part {DecryptPassword, &password, 14602},
                             Part {DecryptDomain, domain, 14603}})
    {
        if (!(parts & part.flag) || !part.text || part.text->empty ())
            continue;
        const auto plain = CuCrypt::DecryptString (*part.text, CuBuiltinKey (CuKey::Account));
        if (!plain)
            return CuFail (part.id, {"Die Account-Daten konnten nicht entschlüsselt werden.",
                                     "Couldn't decrypt the account data."});
        *part.text = *plain;
    }
    return true;
}
