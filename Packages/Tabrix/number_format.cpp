#include "Packages/Tabrix/number_format.h"

#include "Packages/Prefs/prefs.h"

#include <cmath>

// The exponent has a sign and at least three digits.
static void PadExponent(std::string& text)
{
    const size_t digits = text.find_first_of("+-", text.find('e')) + 1;
    while (text.size() - digits < 3)
        text.insert(digits, 1, '0');
}

CString FormatNumber(double value, int32_t decimals, bool group, bool localize)
{
    decimals = std::min(decimals, 9);
    const bool exponent = std::abs(value) >= std::pow(10, 16 - decimals);
    std::string text = CString::Formatted(exponent ? "%.*e" : "%.*f", decimals, value).Bytes();
    if (exponent)
        PadExponent(text);
    else if (group) {
        const size_t first = text.starts_with('-');
        for (size_t i = std::min(text.find('.'), text.size()); i > first + 3; i -= 3)
            text.insert(i - 3, 1, ',');
    }
    if (const GPrefs_Preferences& user = GPrefs_UserPreferences; localize && user.localSeparators)
        for (char& c : text)
            c = c == '.' ? user.decimalSeparator : c == ',' ? user.thousandsSeparator : c;
    return text;
}
