#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <array>
#include <span>

// Sentences that packages below the user interface put to a failure without knowing where texts come from. The comments
// name the values that a message takes; the numbers are those of its texts in the language modules.
enum class GErrmsg_Message : uint32_t
{
    TooManyItems = 10330,
    PeriodTooFarAway = 10331,
    DatesOutOfOrder = 10332,
    LabelFieldKeepsFlag = 10333,            // field
    OtherLabelFieldKeepsFlag = 10334,       // field
    LabelFieldCannotBeDeleted = 10335,      // field
    OtherLabelFieldCannotBeDeleted = 10336, // field
    NameOfOtherLabelField = 10337,          // field
    UnreadableSettingsLine = 10338,         // file, line
    FormulaNamesNoItem = 10339,             // code
    ControlCharacterInText = 10340,
    NoExtractDataTable = 10341, // path
    TooManyOpenGroups = 10342,
    NoDefaultPrinter = 10343,
    SettingsFolderMissing = 10344, // folder, file
    NoDistribution = 10345,        // value
    TooManyCells = 10346,
    TableNotFound = 10347, // path
    UnknownFileType = 10348,
    NewerTableFormat = 10349,
    ValueNotPossible = 10350,        // value
    FieldTypeWithoutText = 10351,    // name of the type
    SettingsKeyMissing = 10352,      // file
    TextTooLongForOldFormat = 10353, // "Author", "Category" or "Title"
    TooManyItemsForOldFormat = 10354,
    ComputedItemsInOldFormat = 10355
};

// Gives the text of a message; it never fails. The environment holds the one in use (GEnv_GetMessageProvider).
class GErrmsg_MessageProvider
{
public:
    virtual ~GErrmsg_MessageProvider() = default;

    // provider->GetText(GErrmsg_Message::TableNotFound, path)
    template <class... Values>
    CString GetText(GErrmsg_Message message, const Values&... values) const
    {
        return Format(message, std::array<FormatValue, sizeof...(Values)>{FormatValue(values)...});
    }

protected:
    virtual CString Format(GErrmsg_Message message, std::span<const FormatValue> values) const = 0;
};

// What the environment begins with, before there are texts: one sentence for every message.
class GErrmsg_Messages : public GErrmsg_MessageProvider
{
protected:
    CString Format(GErrmsg_Message message, std::span<const FormatValue> values) const override;
};
