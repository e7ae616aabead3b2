#include "datamodel/points/points.h"
#include "datamodel/xml/fstream.h"
#include "datamodel/xml/xmlnumber.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

template <class T> QByteArray xmlOf(const T &object)
{
    QByteArray xml;
    {
        FStream out(xml);
        object.toXml(out);
    }
    return xml;
}

struct Document : Element {
    std::vector<std::unique_ptr<CgPoint>> points;
    const CgPoint *FindPoint(const QString &name) const override
    {
        for (const auto &point : points)
            if (point->getName() == name)
                return point.get();
        return nullptr;
    }
};

} // namespace

TEST(XmlNumber, ReadsWholeNumbersOnly)
{
    const struct {
        const char *text;
        NumberCheck check;
        double value;
    } rows[] = {
        {" 12.5\n", NumberCheck::number, 12.5},
        {"+1e3", NumberCheck::number, 1000},
        {"-.5", NumberCheck::number, -0.5},
        {"1e-999", NumberCheck::number, 0},
        {"1e999", NumberCheck::tooLarge, 0},
        {"-1e999", NumberCheck::tooLarge, 0},
        {"", NumberCheck::none, 0},
        {"12,5", NumberCheck::notANumber, 0},
        {"1 2", NumberCheck::notANumber, 0},
        {"0x10", NumberCheck::notANumber, 0},
        {"nan", NumberCheck::notANumber, 0},
        {"INF", NumberCheck::notANumber, 0},
        {"+-1", NumberCheck::notANumber, 0},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.text);
        double value = 0;
        EXPECT_EQ(readNumber(row.text, value), row.check);
        if (row.check == NumberCheck::number) {
            EXPECT_EQ(value, row.value);
        }
    }
}

TEST(XmlNumber, WritesWhatReadsBackExactly)
{
    for (const double value :
        {0.1, 1145.99755444, 500000.123456789, 1.0 / 3, -0.0, 1e-300, 1.7e308, 5e-324, 123456789012345678.0}) {
        char text[32];
        const QByteArray written(text, formatNumber(text, value));
        SCOPED_TRACE(written.constData());
        double back = 0;
        ASSERT_EQ(readNumber(written, back), NumberCheck::number);
        EXPECT_EQ(back, value);
    }
}

TEST(Points, OwnCoordinatesOrThoseOfTheirReference)
{
    Document document;
    document.points.push_back(std::make_unique<CgPoint>(&document));
    document.points[0]->setName("A 1");
    document.points[0]->setNorthing(100);
    document.points[0]->setEasting(200);

    Start start(&document);
    start.setNorthing(1);
    start.setPntRef("A 1");
    EXPECT_EQ(start.getNorthing(), 100);
    EXPECT_EQ(start.getEasting(), 200);
    EXPECT_FALSE(isDefined(start.getElevation()));

    start.setEasting(undefined);
    EXPECT_TRUE(start.hasValue_PntRef());
    start.setEasting(5);
    EXPECT_FALSE(start.hasValue_PntRef());
    EXPECT_FALSE(isDefined(start.getNorthing()));

    start.setPntRef("gone");
    EXPECT_FALSE(isDefined(start.getEasting()));

    CgPoint other(&document);
    other.setPntRef("A 1");
    EXPECT_FALSE(isDefined(other.getEasting()));
    EXPECT_FALSE(isDefined(static_cast<const PointType &>(other).getEasting())) << "the same point, asked otherwise";
}

TEST(Points, ReadTheirText)
{
    const struct {
        const char *text;
        ReadCheck check;
        double north, east, elevation;
    } rows[] = {
        {"100.5 200.25 10", ReadCheck::fine, 100.5, 200.25, 10},
        {"\n100.5\t200.25\r\n", ReadCheck::fine, 100.5, 200.25, undefined},
        {"100.5 200.25 -99999", ReadCheck::fine, 100.5, 200.25, undefined},
        {"100.5", ReadCheck::fine, undefined, undefined, undefined},
        {"1e999 2", ReadCheck::numberTooLarge, undefined, undefined, undefined},
        {"100.5 east", ReadCheck::notANumber, undefined, undefined, undefined},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.text);
        CgPoint point;
        EXPECT_EQ(point.OnEndElement(row.text), row.check);
        const auto same = [](double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); };
        EXPECT_TRUE(same(point.getNorthing(), row.north));
        EXPECT_TRUE(same(point.getEasting(), row.east));
        EXPECT_TRUE(same(point.getElevation(), row.elevation));
    }
}

TEST(Points, KeepWhatTheyDoNotKnow)
{
    const char *attributes[] = {
        "NAME", "<\"7\">&\n", "role", "staked out", "state", "rebuilt", "x:colour", "red", "zoneNumber", "0", nullptr};
    CgPoint point;
    ASSERT_EQ(point.OnStartElement(attributes), ReadCheck::fine);
    ASSERT_EQ(point.OnEndElement("1 2"), ReadCheck::fine);
    EXPECT_EQ(point.getName(), "<\"7\">&\n");
    EXPECT_EQ(point.getRole(), EnumSurveyRoleType::stakedOut);
    EXPECT_FALSE(point.hasValue_State());
    EXPECT_FALSE(point.hasValue_ZoneNumber());
    EXPECT_EQ(xmlOf(point),
        "<CgPoint name=\"&lt;&quot;7&quot;&gt;&amp;&#10;\" role=\"staked out\" state=\"rebuilt\" x:colour=\"red\""
        " zoneNumber=\"0\">1 2</CgPoint>");
    point.setState(EnumStateType::proposed);
    EXPECT_EQ(xmlOf(point).count(" state="), 1);
}

TEST(Points, TakeRoomOnlyForWhatIsSet)
{
    EXPECT_LE(sizeof(CgPoint), 56u);
    CgPoint point;
    point.setName("");
    EXPECT_FALSE(point.hasValue_Name());
    point.setName("7");
    point.setName("");
    EXPECT_TRUE(point.hasValue_Name()) << "an emptied name is written as empty";
    point.SetStakeOrder(12);
    EXPECT_EQ(point.GetStakeOrder(), 12);
    EXPECT_FALSE(point.hasValue_SurveyVerticalOrder());
    point.SetStakeOrder(0);
    EXPECT_FALSE(point.hasValue_StakeOrder());
}

TEST(Points, CollectionFindsByNameThroughChanges)
{
    CgPointCollection points;
    for (int i = 0; i < 1000; ++i) {
        auto point = std::make_unique<CgPoint>();
        point->setName(QString::number(i));
        points.append(std::move(point));
    }
    for (int i = 0; i < 1000; i += 2)
        EXPECT_TRUE(points.take(points.find(QString::number(i))));
    points.rename(points.find(QString("501")), "five hundred and one");
    for (int i = 0; i < 600; ++i) {
        auto point = std::make_unique<CgPoint>();
        point->setName("new" + QString::number(i));
        points.append(std::move(point));
    }
    EXPECT_EQ(points.size(), 1100);
    int seen = 0;
    for (const CgPoint *point : points)
        seen += point != nullptr;
    EXPECT_EQ(seen, 1100);
    EXPECT_EQ(points.find(QString("2")), nullptr);
    EXPECT_EQ(points.find(QString("501")), nullptr);
    ASSERT_TRUE(points.find(QString("five hundred and one")));
    ASSERT_TRUE(points.find(QString("new599")));
    EXPECT_EQ(points.find(QString("new599"))->getName(), "new599");
    EXPECT_EQ(points.take(nullptr), nullptr);
}

TEST(Points, DistanceAndDirection)
{
    CgPoint from, to;
    from.setNorthing(0), from.setEasting(0), from.setElevation(0);
    to.setNorthing(4), to.setEasting(3), to.setElevation(12);
    EXPECT_DOUBLE_EQ(from.Distance(to, 1), 13);
    EXPECT_DOUBLE_EQ(from.Distance(to, 0, 2), 2.5);
    to.setNorthing(0), to.setEasting(-1);
    EXPECT_DOUBLE_EQ(from.Direction(to), 270);
}

TEST(Enumerations, ReadEarlierWordsAndWriteTheStandards)
{
    EXPECT_EQ(
        EnumZoneCategoryType::parseString("road_curb_gutter"), EnumZoneCategoryType::parseString("road curb-gutter"));
    EXPECT_EQ(EnumZoneVertType::String(EnumZoneVertType::vertDistance), "vertical distance");
    EXPECT_EQ(EnumStateType::parseString("Existing"), -1);
    EXPECT_EQ(EnumSurveyRoleType::String(EnumSurveyRoleType::storedDuringStakeOut), "staked out");
    EXPECT_EQ(EnumStateType::String(99), "");
}
