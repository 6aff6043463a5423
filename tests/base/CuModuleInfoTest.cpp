#include "base/CuModuleInfo.h"
#include "base/CuListText.h"
#include "base/CuVersion4.h"

#include <gtest/gtest.h>

TEST (CuModuleInfo, listsAllModules)
{
    const CuModuleInfo module = CuModuleInfo::Find ("custrfmt");
    EXPECT_EQ (module.name, "CuStrFmt");
    EXPECT_EQ (module.minor, 2);
    EXPECT_EQ (module.build, 19);
    EXPECT_EQ (CuModuleInfo::Find ("CuNone").major, 0);

    const CuModuleInfo::List list = CuModuleInfo::BuildList ();
    const auto entries = CuSplitEscaped (list.text, '|', '\\');
    EXPECT_EQ (entries.front (), "CmCompoData 1.2.75");
    EXPECT_EQ (entries.back (), "CwXml 1.1.17");
}

TEST (CuVersion4, leavesOutTheLastParts)
{
    EXPECT_EQ ((CuVersion4 {{5, 0, 0, 0}}.Text ()), "5");
    EXPECT_EQ ((CuVersion4 {{5, 1, 0, 0}}.Text ()), "5.1");
    EXPECT_EQ ((CuVersion4 {{5, 0, 0, 1}}.Text ()), "5.0.0.1");
    EXPECT_EQ ((CuVersion4 {{0, 0, 0, 0}}.Text ()), "0");
    EXPECT_LT ((CuIp4Addr {{10, 0, 0, 2}}), (CuIp4Addr {{10, 0, 0, 10}}));
}
