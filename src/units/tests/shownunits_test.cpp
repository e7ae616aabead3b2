#include "units/shownunits.h"

#include <gtest/gtest.h>

TEST(ShownUnits, StandApartFromTheirNumbers)
{
    const struct {
        const char16_t *text, *shown;
    } rows[] = {
        {u"Off by 0.125m, max 0.030m", u"Off by 0.125\u202fm, max 0.030\u202fm"},
        {u"-34.4 mm", u"-34.4\u202fmm"},
        {u"5914.159SqFt", u"5914.159\u202fft²"},
        {u"12.5 CubeFt(US)", u"12.5\u202fft³"},
        {u"N66.67gonW, 1.5707963rad", u"N66.67\u202fgonW, 1.5707963\u202frad"},
        {u"1.5 min", u"1.5 min"},
        {u"Point 12m stored", u"Point 12m stored"}, // part of a name
        {u"plan1.mm2", u"plan1.mm2"},
        {u"45°30'15.5\"", u"45°30'15.5\""},
    };
    for (const auto &row : rows)
        EXPECT_EQ(withSpacedUnits(QString::fromUtf16(row.text)).toStdU16String(), row.shown);
}
