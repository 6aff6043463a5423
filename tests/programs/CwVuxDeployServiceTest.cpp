#include "programs/CwVuxDeployService.h"

#include <gtest/gtest.h>

TEST (DeployService, fieldsAreFoundByNumberAndByName)
{
    const unsigned log = CwVux::Computer.IdOf ("LOG");
    ASSERT_EQ (log, 17u);
    const CwVuxSchema* const entries = CwVux::Computer.Find (log)->records;
    ASSERT_EQ (entries, &CwVux::LogEntry);
    EXPECT_EQ (entries->Find (9)->name, "time");
    EXPECT_EQ (entries->IdOf ("nothing"), 0u);
    EXPECT_FALSE (entries->Find (0));
    EXPECT_FALSE (entries->Find (10));
}
