#pragma once

#include "Packages/Langm/langm.h"

#include <gtest/gtest.h>

// The error log, for tests of the texts that go with a failure.
struct ErrorLog
{
    ErrorLog() { GLog_Initialize(CString()); }
    ~ErrorLog() { GLog_Terminate(); }
};

// The language modules, for tests of what speaks to people.
class Languages : public testing::Test
{
protected:
    void SetUp() override { ASSERT_EQ(GLangm_Initialize("TRES"), 0u); }
    void TearDown() override { GLangm_Terminate(); }

    const ErrorLog m_log;
};
