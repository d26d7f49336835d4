#include "Platform/Base/text.h"

#include <gtest/gtest.h>

TEST(Cp1252, EveryCharacterSurvivesUtf8)
{
    std::string all;
    for (int c = 0; c < 256; ++c)
        all += static_cast<char>(c);
    EXPECT_EQ(Cp1252::FromUtf8(Cp1252::ToUtf8(all)), all);
    EXPECT_EQ(Cp1252::FromUtf8("Zürich – 5\u202F000 €, 東"), "Z\xFCrich \x96 5\xA0"
                                                             "000 \x80, ?");
}

TEST(Cp1252, CaseHasPartners)
{
    for (int c = 0; c < 256; ++c) {
        const char ch = static_cast<char>(c);
        if (Cp1252::IsUpper(ch)) EXPECT_EQ(Cp1252::ToUpper(Cp1252::ToLower(ch)), ch) << c;
        EXPECT_FALSE(Cp1252::IsUpper(ch) && Cp1252::IsLower(ch)) << c;
    }
    EXPECT_EQ(Cp1252::ToUpper('\xE9'), '\xC9');
    EXPECT_EQ(Cp1252::ToLower('\x8A'), '\x9A');
}

TEST(Cp1252, TextsSortAsPeopleExpect)
{
    const char* const sorted[] = {"",
                                  " a",
                                  "(a)",
                                  "10",
                                  "2",
                                  "a",
                                  "A",
                                  "\xE0",
                                  "abc",
                                  "\xC6"
                                  "con",
                                  "coop",
                                  "co-op",
                                  "cote",
                                  "cot\xE9",
                                  "c\xF4te",
                                  "c\xF4t\xE9",
                                  "Zebra"};
    for (size_t i = 1; i < std::size(sorted); ++i)
        EXPECT_LT(Cp1252::Collate(sorted[i - 1], sorted[i]), 0) << sorted[i - 1] << " | " << sorted[i];
}

TEST(CString, PartsAreClipped)
{
    const CString text = "table";
    EXPECT_EQ(text.Left(9), "table");
    EXPECT_EQ(text.Right(2), "le");
    EXPECT_EQ(text.Mid(3, 9), "le");
    EXPECT_EQ(text.Mid(7), "");
    EXPECT_EQ(text.Left(-1), "");
    CString edited = "  a,b,c ";
    EXPECT_EQ(edited.Trim().Replace(",", ", "), 2);
    EXPECT_EQ(edited, "a, b, c");
}

TEST(FormatText, AWrongConversionShowsTheValue)
{
    EXPECT_EQ(CString::Formatted("%5u|%-4d|%04d|%x", 42u, 7, 5, 255), "   42|7   |0005|ff");
    EXPECT_EQ(CString::Formatted("%s has %.2lf%%", CString("A"), 1.5), "A has 1.50%");
    EXPECT_EQ(CString::Formatted("%s and %d", 3, "three"), "3 and three");
    EXPECT_EQ(CString::Formatted("%s, %s, %n", "one"), "one, %s, %n");
    EXPECT_EQ(CString::Formatted("100%", 1), "100%");
    EXPECT_EQ(CString::Formatted("%-6.3s|%*d", "abcdef", 4, 1), "abc   |   1");
}
