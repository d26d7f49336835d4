#include "Tests/Engine/Focal/sample_table.h"

#include "Core/Langm/langm.h"

namespace {

void Must(ErrorCode code, const GLog_Place& place = GLog_Place::current())
{
    if (code != 0) throw std::runtime_error("line " + std::to_string(place.line()) + ": " + std::to_string(code));
}

// The sample table is the source: regions with labels and notes, sexes with a group, a formula and decimals, and years.
class CopyDimensionTest : public TableTest
{
protected:
    CopyDimensionTest()
    {
        Must(GLangm_Initialize("TRES"));
        Must(GFocal_CreateTable(PathOf("source.qvt"), source));
        FillSampleTable(source);
        Must(GFocal_CreateTable(path, table));
        Must(GFocal_AddDimension(table, "Sex", 0));
    }
    ~CopyDimensionTest() override
    {
        EXPECT_EQ(GFocal_Close(table), 0u);
        EXPECT_EQ(GFocal_Close(source), 0u);
        GLangm_Terminate();
    }

    void Reopen()
    {
        Must(GFocal_Close(table));
        bool valid = false;
        Must(GFocal_ValidateTable(path, valid, {}));
        EXPECT_TRUE(valid);
        Must(GFocal_Open(path, GFocal_OpenMode::Write, table));
    }
    CString NoteOf(int32_t dimension, int32_t language, int32_t item)
    {
        CString note;
        Must(GFocal_GetItemNote(table, dimension, language, item, note));
        return note;
    }

    GFocal_Handle source = GFOCAL_NO_TABLE;
};

} // namespace

TEST_F(CopyDimensionTest, EachTableKeepsItsOwn)
{
    // The target speaks French and German, and has decimals, a group and notes already.
    int32_t item = 0;
    Must(GFocal_AddLanguage(table, GLANG_FRENCH));
    Must(GFocal_AddLanguage(table, 3));
    for (const char* code : {"M", "F", "T"})
        Must(GFocal_AddItem(table, 0, code, item));
    Must(GFocal_SetGroup(table, 0, 2, GFOCAL_GROUP, std::array{0, 1}));
    Must(GFocal_SetItemDecimalsList(table, 0, std::array<uint8_t, 4>{1, 2, 3, 0}));
    Must(GFocal_SetItemNote(table, 0, 3, 0, "Männer"));
    const std::string before = DescribeTable(source);

    Must(GFocal_CopyDimension(source, 0, table, 1));
    Must(GFocal_CopyDimension(source, 1, table, 2));
    EXPECT_EQ(NoteOf(1, GLANG_FRENCH, 7), "Un lac");
    Must(GFocal_SetItemNote(table, 1, 3, 7, "Ein See"));
    Must(GFocal_SetItemNote(source, 0, GLANG_FRENCH, 7, "Une mer"));
    Must(GFocal_SetItemNote(source, 0, GLANG_FRENCH, 7, "Un lac"));
    Reopen();
    EXPECT_EQ(DescribeTable(source), before);

    CString text;
    Must(GFocal_GetDimensionName(table, 1, 3, text));
    EXPECT_EQ(text, "Region");
    Must(GFocal_GetDimensionName(table, 2, GLANG_FRENCH, text));
    EXPECT_EQ(text, "Sex2"); // the first one has the name
    Must(GFocal_GetDimensionNotes(table, 1, GLANG_FRENCH, text, 100));
    EXPECT_EQ(text, "Toutes.");
    EXPECT_EQ(NoteOf(1, GLANG_FRENCH, 7), "Un lac");
    EXPECT_EQ(NoteOf(1, 3, 7), "Ein See");
    EXPECT_EQ(NoteOf(0, 3, 0), "Männer");
    Must(GFocal_GetItemFieldText(table, 1, 1, 7, text));
    EXPECT_EQ(text, "Region number 7");
    Must(GFocal_GetItemByCode(table, 1, "R9", item));
    EXPECT_EQ(item, 9);
    Must(GFocal_GetFormula(table, 2, 3, text));
    EXPECT_EQ(text, "[M] / [F]");
    bool has = false;
    int32_t owner = 9;
    Must(GFocal_FindItemDecimals(table, has, owner));
    EXPECT_EQ(owner, 0);
    std::vector<int32_t> shown, items{4, 5};
    Must(GFocal_GetViewSelection(table, 1, items, shown));
    EXPECT_EQ(shown.size(), 1u); // region 5 is hidden
}

TEST_F(CopyDimensionTest, TextsWithoutALanguageServeEveryOne)
{
    GFocal_Handle plain = GFOCAL_NO_TABLE;
    int32_t item = 0, label = 0;
    Must(GFocal_CreateTable(PathOf("plain.qvt"), plain));
    Must(GFocal_AddDimension(plain, "Place", 0));
    Must(GFocal_AddItem(plain, 0, "A", item));
    Must(GFocal_AddField(plain, 0, "Name", 1, label));
    Must(GFocal_SetLabelField(plain, 0, 0, label));
    Must(GFocal_SetItemNote(plain, 0, 0, 0, "High"));
    Must(GFocal_SetDimensionNotes(plain, 0, 0, "All"));
    Must(GFocal_AddLanguage(table, GLANG_ENGLISH));
    Must(GFocal_AddLanguage(table, GLANG_FRENCH));
    Must(GFocal_CopyDimension(plain, 0, table, 0));
    Must(GFocal_Close(plain));
    Must(GFocal_SetItemNote(table, 0, GLANG_FRENCH, 0, "Haut"));
    Must(GFocal_SetDimensionNotes(table, 0, GLANG_FRENCH, "Tous"));
    Reopen();
    CString text;
    Must(GFocal_GetDimensionNotes(table, 0, GLANG_ENGLISH, text, 100));
    EXPECT_EQ(text + NoteOf(0, GLANG_ENGLISH, 0), "AllHigh");
    Must(GFocal_GetDimensionNotes(table, 0, GLANG_FRENCH, text, 100));
    EXPECT_EQ(text + NoteOf(0, GLANG_FRENCH, 0), "TousHaut");
    Must(GFocal_GetLabelField(table, 0, GLANG_FRENCH, label));
    EXPECT_EQ(label, 1);
}

TEST_F(CopyDimensionTest, ATimeSeriesStandsLastAndAlone)
{
    Must(GFocal_SetSystemFiscalMonth(source, 4));
    Must(GFocal_SetViewFiscalMonth(source, 7));
    Must(GFocal_CopyDimension(source, 2, table, 1));
    int32_t type = 0, day = 0, ownMonth = 0, shownMonth = 0;
    Must(GFocal_GetSystemFiscalMonth(table, ownMonth));
    Must(GFocal_GetViewFiscalMonth(table, shownMonth));
    EXPECT_EQ(std::pair(ownMonth, shownMonth), std::pair(4, 7));
    Must(GFocal_GetDimensionType(table, 1, type));
    EXPECT_EQ(type, GFOCAL_TIME_SERIES_DIMENSION);
    Must(GFocal_GetFirstDate(table, day));
    EXPECT_EQ(day, 723121);
    EXPECT_EQ(GFocal_CopyDimension(source, 0, table, 2), ERROR_NO_SUCH_DIMENSION);
    EXPECT_EQ(GFocal_CopyDimension(source, 0, table, 3), ERROR_FAILED);
    EXPECT_EQ(GFocal_CopyDimension(source, 3, table, 0), ERROR_NO_SUCH_DIMENSION);

    // Before another one its periods are codes, as the source names them.
    Must(GFocal_SetViewFiscalMonth(source, 1));
    Must(GFocal_SetDimensionType(table, 1, GFOCAL_TIME_SERIES_DIMENSION, 12));
    Must(GFocal_CopyDimension(source, 2, table, 0));
    Reopen();
    int32_t item = 0;
    Must(GFocal_GetItemByCode(table, 0, "1981", item));
    EXPECT_EQ(item, 1);
    Must(GFocal_GetPeriodicity(table, type));
    EXPECT_EQ(type, 12);
}

TEST_F(CopyDimensionTest, RefusesWhatTheTableHasNoPlaceFor)
{
    // Regions take 6 bits of a cell's number, which has 31.
    for (int32_t place = 0; place < 5; ++place)
        Must(GFocal_CopyDimension(source, 0, table, place));
    EXPECT_EQ(GFocal_CopyDimension(source, 0, table, 5), ERROR_TOO_MANY_CELLS);
    EXPECT_EQ(GFocal_CopyDimension(table, 2, table, 2), 0u);
    Must(GFocal_PutCell(table, std::array{0, 0, 0, 0, 0}, 1, 0, GFOCAL_REPLACE));
    EXPECT_EQ(GFocal_CopyDimension(source, 1, table, 0), ERROR_TABLE_HAS_DATA);
}
