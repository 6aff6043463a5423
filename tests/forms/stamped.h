// Definitions that have been approved.
#pragma once

#include "base/CuFormat.h"
#include "settings/CuCrypt.h"
#include "settings/CuSettings.h"
#include "settings/CwCfgFile.h"

#include <gtest/gtest.h>

#include <string>

// With a stamp, as the tools make it that approve forms.
inline std::string stamped (const std::string& definition)
{
    CwCfgFile file;
    EXPECT_TRUE (file.OpenText (definition));
    const CuSpec eightDigits {8, CuSpec::Hexadecimal | CuSpec::ZeroFill};
    const std::string stamp = CuFormat ("[*] approved", eightDigits, file.Checksum (false, "__Control"));
    return CuFormat ("[*][__Control]\n__Data=[*]\n", definition,
                     CuCrypt::EncryptString (stamp, CuBuiltinKey (CuKey::Stamp), CuEnvelope::With));
}
