#include "Core/Prefs/prefs.h"
#include "Program/Common/number_format.h"

#include <gtest/gtest.h>

TEST(FormatNumber, GroupsRoundsAndTurnsToExponents)
{
    const struct
    {
        double value;
        int32_t decimals;
        const char* text;
    } cases[] = {{1234567.891, 2, "1,234,567.89"},
                 {1234.6, 0, "1,235"},
                 {123, 2, "123.00"},
                 {-1234.5, 1, "-1,234.5"},
                 {-123456, 0, "-123,456"},
                 {-0.001, 2, "-0.00"},
                 {9999999.5, 9, "9,999,999.500000000"},
                 {1e7, 9, "1.000000000e+007"},
                 {1e7, 12, "1.000000000e+007"},
                 {-2e16, 0, "-2e+016"},
                 {2e120, 1, "2.0e+120"}};
    for (const auto& c : cases)
        EXPECT_EQ(FormatNumber(c.value, c.decimals, true, false), c.text);
    EXPECT_EQ(FormatNumber(1234567, 0, false, false), "1234567");

    const GPrefs_Preferences before = GPrefs_UserPreferences;
    GPrefs_UserPreferences.localSeparators = true;
    GPrefs_UserPreferences.decimalSeparator = ',';
    GPrefs_UserPreferences.thousandsSeparator = '.';
    EXPECT_EQ(FormatNumber(1234.5, 1, true, true), "1.234,5");
    GPrefs_UserPreferences = before;
}
