#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/controls/typedfields.h"
#include "units/surveyutility.h"

#include <QTest>
#include <gtest/gtest.h>
#include <map>

namespace {

void retype(TypedField &field, const char *text)
{
    field.selectAll();
    QTest::keyClicks(&field, text);
}

struct Project : SurveyContext {
    std::optional<Pnt> FindPoint(const QString &name) const override
    {
        const auto found = places.find(name);
        return found == places.end() ? std::nullopt : std::optional(Pnt(found->second));
    }
    void ShowNotice(const SurveyNotice &) override { }

    std::map<QString, PntXYZ> places{{"1", {1000, 2000, 10}}, {"2", {1000, 2010, 10}}, {"3", {1030, 2000, 10}}};
};

} // namespace

TEST(TypedFields, ADirectionIsFromNorthHoweverTheProjectCounts)
{
    const struct {
        DirectionType type;
        int angleUnit;
        const char *typed;
        double fromNorth;
    } rows[] = {{NorthAzimuth, unit::Dms, "45.30", 45.5}, {SouthAzimuth, unit::Gon, "50", 225},
        {SouthAzimuth, unit::Dms, "N45E", 45}, {QuadrantBearing, unit::Dms, "230", 150}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.typed);
        CSurveyUtility units;
        units.SetDirectionType(row.type);
        units.SetAngleUnits(row.angleUnit);
        DirectionField field(units), again(units);
        retype(field, row.typed);
        EXPECT_NEAR(field.value().value(), row.fromNorth, 1e-9);
        field.setValue(row.fromNorth);
        again.setText(field.text());
        EXPECT_NEAR(again.value().value(), row.fromNorth, 1e-9);
    }
}

TEST(TypedFields, AnAngleIsNoBearing)
{
    CSurveyUtility units;
    units.SetDirectionType(QuadrantBearing);
    AngleField field(units);
    retype(field, "290");
    EXPECT_EQ(field.value(), 290);
}

TEST(TypedFields, TheKeyPadSaysHowAnEntryIsRead)
{
    CSurveyUtility units;
    units.SetDirectionType(QuadrantBearing);
    units.SetDistanceUnits(unit::UsFoot);
    DirectionField direction(units);
    DistanceField distance(units);
    AngleField angle(units);
    const struct {
        TypedField &field;
        const char *typed;
        const char *reading;
    } rows[] = {{direction, "45.3015", "N5°30'15\"W"}, {direction, "145.3015", "N45°30'15\"E"}, {direction, "545", ""},
        {angle, "45.3015", "45°30'15\""}, {distance, "25", ""}, {distance, "25/4", "25.333"},
        {distance, "25.0/4", "6.250"}, {distance, "25/", ""}};
    for (const auto &[field, typed, reading] : rows) {
        retype(field, typed);
        EXPECT_EQ(KeyPadSheet::readingOf(field), reading) << typed;
    }
    retype(angle, "45");
    angle.setText("46");
    EXPECT_EQ(KeyPadSheet::readingOf(angle), "") << "it was that of another text";
}

TEST(TypedFields, ThePadsDecimalKeyIsThePoint)
{
    CSurveyUtility units;
    DistanceField field(units);
    QTest::keyClicks(&field, "12");
    QTest::sendKeyEvent(QTest::Click, &field, Qt::Key_Comma, QStringLiteral(","), Qt::KeypadModifier);
    QTest::keyClicks(&field, "5");
    EXPECT_EQ(field.value(), 12.5);
}

TEST(TypedFields, ADecimalCommaBecomesAPoint)
{
    CSurveyUtility units;
    DistanceField field(units);
    retype(field, "6638020,5");
    EXPECT_EQ(field.value(), 6638020.5);
    EXPECT_EQ(KeyPadSheet::readingOf(field), "6638020.500");
    retype(field, "1,234");
    EXPECT_EQ(field.value(), std::nullopt) << "it may be 1234";

    CEditEx plain;
    plain.setTyping(CEditEx::Numbers);
    QString heard;
    QObject::connect(&plain, &QLineEdit::returnPressed, [&] { heard = plain.text(); });
    QTest::keyClicks(&plain, "2,5\r");
    EXPECT_EQ(heard, "2.5");
    EXPECT_TRUE(plain.isModified());
    plain.setTyping(CEditEx::Letters);
    QTest::keyClicks(&plain, ",5\r");
    EXPECT_EQ(heard, "2.5,5");
}

TEST(TypedFields, AnEntryStaysTypedWhenItHasBeenRead)
{
    CSurveyUtility units;
    DistanceField field(units);
    QTest::keyClicks(&field, "12");
    QTest::keyClick(&field, Qt::Key_Return);
    EXPECT_TRUE(field.isModified()) << "else it would be dropped without a question";
}

TEST(TypedFields, AValueIsExactUntilItIsEdited)
{
    CSurveyUtility units;
    units.SetDistanceUnits(unit::UsFoot);
    DistanceField field(units);
    field.setValue(6.5616667);
    EXPECT_EQ(field.text(), "6.562");
    EXPECT_EQ(field.unit(), "ftUS"); // not "ft", which means the international foot when it is typed
    EXPECT_EQ(field.value(), 6.5616667);
    retype(field, "6.562");
    EXPECT_EQ(field.value(), 6.562);
    retype(field, "6,5x");
    EXPECT_FALSE(field.value());
}

TEST(TypedFields, AValueTakenBetweenPointsNamesThem)
{
    Project project;
    CSurveyUtility units(&project);
    DirectionField direction(units);
    retype(direction, "1..2+90");
    EXPECT_EQ(direction.points(), QStringList({"1", "2"}));
    QTest::keyClick(&direction, Qt::Key_Return);
    EXPECT_EQ(direction.points(), QStringList({"1", "2"}));
    project.places["2"] = {1020, 2020, 10};
    EXPECT_NEAR(direction.value().value_or(undefined), 90, 1e-9) << "as the field shows it";
    retype(direction, "45");
    EXPECT_EQ(direction.points(), QStringList());
}
