// Users and passwords that stand enciphered in scripts and settings.
#pragma once

#include <string>

enum CwSAccountPart : unsigned
{
    DecryptUser = 1,
    DecryptPassword = 2,
    DecryptDomain = 4
};

// Deciphers the parts that the flags name, unless they are empty. False after a message.
bool DecryptAccountData (unsigned parts, std::string& user, std::string& password, std::string* domain = nullptr);
