#include "job/points/pointentry.h"
#include "job/points/pointstore.h"

#include "job/points/codechange.h"
#include "job/replay/rawreplay.h"
#include "job/tests/pointproject.h"

namespace {

struct PointEntries : testing::Test {
    PointProject project;
    PointEntry entry{project.points, project.nextName};
    PointDefaults defaults{.code = "CURB", .note = "wet"};
    PointNameRules numbers{.allowsLetters = false, .lowest = 1, .highest = 1000};

    PointEntries()
    {
        project.nextName.SetNextPointIdText("101");
        project.add("7", 10, 20, 30, "TREE", "oak");
    }
    PointEntry::NameVerdict verdict(const QString &name, bool isNew = true, bool allowsLetters = true)
    {
        PointNameRules rules = numbers;
        rules.allowsLetters = allowsLetters;
        project.points.setAlphaNumericIds(allowsLetters);
        return entry.ValidateName(name, rules, isNew);
    }
    using Verdict = PointEntry::NameVerdict;
};

} // namespace

TEST_F(PointEntries, BeginWithWhatTheLastPointSuggests)
{
    entry.begin(Pnt(1, 2), PointOrigin::typed(), 0, defaults);
    EXPECT_EQ(entry.point.name, "101");
    EXPECT_EQ(entry.point.code, "CURB");
    EXPECT_EQ(entry.point.note, "");
    EXPECT_EQ(entry.attributes.role, EnumSurveyRoleType::userEnteredPoint);
    EXPECT_FALSE(entry.isPlaceFixed());
    EXPECT_FALSE(isDefined(entry.point.z)); // a missing elevation stays undefined, and is not 0

    defaults.keepsNote = true;
    Pnt given(1, 2, 3);
    given.name = "BM";
    given.code = "PIPE";
    entry.begin(given, PointOrigin::measured(PointOrigin::OnGround), PointEntry::KeepsNameAndCode, {}, 2334);
    EXPECT_EQ(entry.point.name, "BM");
    EXPECT_EQ(entry.point.code, "PIPE");
    EXPECT_EQ(entry.attributes.geometry, EnumPointGeometryType::curve);
    EXPECT_TRUE(entry.isPlaceFixed());

    given.note = "brass";
    entry.begin(given, PointOrigin::typed(), PointEntry::KeepsNameAndCode, defaults);
    EXPECT_EQ(entry.point.note, "brass") << "of a design";
}

TEST_F(PointEntries, TheRoleTellsWhetherThePlaceIsOpen)
{
    using Role = EnumSurveyRoleType;
    for (const PointOrigin &origin : {PointOrigin::typed(), PointOrigin::measured(PointOrigin::OnGround)}) {
        entry.begin(Pnt(1, 2), origin);
        EXPECT_EQ(entry.isPlaceFixed(), origin.isMeasured());
        entry.attributes.role = Role::controlPoint;
        EXPECT_TRUE(entry.isPlaceFixed());
        entry.attributes.role = Role::userEnteredPoint;
        EXPECT_FALSE(entry.isPlaceFixed());
    }
    for (const int role : {Role::null, Role::userEnteredPoint, Role::measured, Role::calculated, Role::controlPoint,
             Role::toStakeOut, Role::stakedOut}) {
        SCOPED_TRACE(role);
        ASSERT_FALSE(project.points.EditPoint("7", [role](CgPointQM &point) { point.setRole(role); }));
        entry.begin(*project.points.pointRecord("7"), PointOrigin::correction());
        EXPECT_EQ(entry.isPlaceFixed(), role != Role::null && role != Role::userEnteredPoint);
        entry.attributes.role = Role::userEnteredPoint;
        EXPECT_FALSE(entry.isPlaceFixed());
        entry.begin(*project.points.pointRecord("7"), PointOrigin::correction(), PointEntry::HasFixedPlace);
        EXPECT_TRUE(entry.isPlaceFixed());
    }
}

TEST_F(PointEntries, WhatWasSaidOfAPointStaysWhenItsPlaceIsTypedAgain)
{
    using Role = EnumSurveyRoleType;
    ASSERT_FALSE(project.points.EditPoint("7", [](CgPointQM &point) {
        point.setRole(Role::controlPoint);
        point.setDTMAttribute(EnumDTMAttributeType::donotinclude);
    }));
    const auto storeAgain = [&](const PointOrigin &origin) {
        Pnt point(11, 25, 30);
        point.name = "7";
        EXPECT_FALSE(project.points.AddOrReplacePoint({.record = point, .origin = origin, .replace = true}));
        ReplayResult replayed;
        EXPECT_FALSE(project.points.raw().Replay(ReplayMode::RecomputeAll, replayed));
        const CgPointQM *stored = project.points.FindPoint("7");
        EXPECT_EQ(replayed.points.front().role, stored->getRole());
        EXPECT_EQ(stored->getDTMAttribute(), EnumDTMAttributeType::donotinclude);
        EXPECT_EQ(replayed.points.front().dtmAttribute, EnumDTMAttributeType::donotinclude);
        return stored->getRole();
    };
    EXPECT_EQ(storeAgain(PointOrigin::typed()), Role::controlPoint);
    EXPECT_EQ(storeAgain(PointOrigin::imported(Role::userEnteredPoint)), Role::controlPoint);
    EXPECT_EQ(storeAgain(PointOrigin::measured(PointOrigin::OnGround)), Role::measured) << "that says something else";
}

TEST(TypedCode, MayHaveANoteBehindAColon)
{
    const struct {
        const char *typed, *before, *code, *note;
    } rows[] = {{"TREE", "near the gate", "TREE", "near the gate"}, {"TREE:oak", "", "TREE", "oak"},
        {"TREE: oak", "near the gate", "TREE", "near the gate oak"},
        {"TREE:gate", "near the gate", "TREE", "near the gate"}, {"PIPE:10", "DN100", "PIPE", "DN100 10"},
        {":oak", "", "", "oak"}, {"TREE:", "", "TREE", ""}, {"TREE:at 12:30", "", "TREE", "at 12:30"},
        {"PIPE~2:steel", "", "PIPE", "steel"}};
    for (const auto &row : rows) {
        Pnt point;
        point.note = row.before;
        setTypedCode(point, row.typed);
        EXPECT_EQ(point.code, row.code) << row.typed;
        EXPECT_EQ(point.note, row.note) << row.typed;
    }
}

TEST_F(PointEntries, KeepWhatAStoredPointHas)
{
    ASSERT_FALSE(project.points.EditPoint("7", [](CgPointQM &point) {
        point.setPointGeometry(EnumPointGeometryType::curve);
        point.setZoneNumber(4);
        point.setNote(QString(60, 'n'));
    }));
    entry.begin(project.points.FindPoint("7")->NewPnt(), PointOrigin::correction(), 0, defaults);
    EXPECT_TRUE(entry.isStored());
    EXPECT_EQ(entry.point.code, "TREE");
    entry.point.z = 31;
    ASSERT_FALSE(project.points.AddOrReplacePoint(entry.toStore()));
    const CgPointQM *stored = project.points.FindPoint("7");
    EXPECT_EQ(stored->getElevation(), 31);
    EXPECT_EQ(stored->getPointGeometry(), EnumPointGeometryType::curve);
    EXPECT_EQ(stored->getZoneNumber(), 4);
    EXPECT_EQ(stored->getNote().size(), 60);
    EXPECT_EQ(stored->getRole(), EnumSurveyRoleType::userEnteredPoint);
}

TEST_F(PointEntries, JudgeNames)
{
    entry.begin(Pnt(1, 2), PointOrigin::typed(), 0, defaults);
    EXPECT_EQ(verdict("").kind, Verdict::Refused);
    EXPECT_EQ(verdict(" 5").kind, Verdict::Refused);
    EXPECT_EQ(verdict("..\\x").kind, Verdict::Refused);
    EXPECT_EQ(verdict(QString(33, '1')).kind, Verdict::Refused);
    EXPECT_EQ(verdict("12A").kind, Verdict::Valid);
    EXPECT_EQ(verdict("12A", true, false).kind, Verdict::HasLetters);
    EXPECT_EQ(verdict("1001", true, false).kind, Verdict::Refused);
    EXPECT_EQ(verdict("1001", false, false).kind, Verdict::Valid); // only new points keep to the range
    EXPECT_EQ(verdict("1001").kind, Verdict::Valid);
    EXPECT_EQ(verdict("7").kind, Verdict::Taken);
    EXPECT_EQ(verdict("7").freeName, "8");
    entry.begin(project.points.FindPoint("7")->NewPnt(), PointOrigin::correction(), 0, defaults);
    EXPECT_EQ(verdict("7", false).kind, Verdict::Valid);
}

TEST_F(PointEntries, NeedAPlaceAndASafeCode)
{
    entry.begin({}, PointOrigin::typed(), 0, {});
    EXPECT_TRUE(entry.check());
    entry.begin({}, PointOrigin::typed(), PointEntry::NeedsNoPlace, {});
    EXPECT_FALSE(entry.check());
    entry.begin(Pnt(1, 2), PointOrigin::typed(), 0, {});
    for (const auto &[code, isGood] : {std::pair("A;B", true), {"A,B", false}, {"2\"", false}}) {
        entry.point.code = code;
        EXPECT_EQ(!entry.check(), isGood) << code;
    }
}

TEST_F(PointEntries, FindThePointThatLiesThere)
{
    const CSurveyUtility &units = project.job.units;
    entry.begin(Pnt(10.0005, 20, 30), PointOrigin::typed(), 0, {});
    ASSERT_TRUE(entry.pointAtPlace(units, 1));
    EXPECT_EQ(entry.pointAtPlace(units, 1)->name, "7");
    entry.begin(Pnt(10, 20), PointOrigin::typed(), 0, {});
    EXPECT_TRUE(entry.pointAtPlace(units, 1));
    entry.begin(Pnt(10, 20, 30.002), PointOrigin::typed(), 0, {});
    EXPECT_FALSE(entry.pointAtPlace(units, 1));
}

TEST_F(PointEntries, GoIntoTheProjectWithTheirOwnRecords)
{
    entry.begin(Pnt(1, 2, 3), PointOrigin::measured(PointOrigin::OnGround), 0, defaults);
    const Shot shot{10, 90, 50, 1.5};
    RawRecords records = project.points.raw().records();
    records.WriteSideshot(project.points.FindPoint("7")->NewPnt(), entry.point, shot);
    ASSERT_FALSE(project.points.AddOrReplacePoint(entry.toStore(), records));
    EXPECT_TRUE(project.read("site.raw").endsWith("SS,OP7,FP101,AR10.00000,ZE90.00000,SD50.0000,--CURB\n"));
    EXPECT_EQ(project.points.FindPoint("101")->getRole(), EnumSurveyRoleType::measured);
}

namespace {

/// Points of all kinds, which a new code must leave as they are.
struct MixedProject : PointProject {
    QStringList names;

    MixedProject()
    {
        using Role = EnumSurveyRoleType;
        const GnssPosition position{48.1, 11.5, 500, 0.01, 0.01, 0.02};
        for (const int role : {Role::null, Role::userEnteredPoint, Role::measured, Role::calculated, Role::controlPoint,
                 Role::toStakeOut, Role::stakedOut, Role::storedDuringStakeOut}) {
            for (const bool hasPosition : {false, true}) {
                names << QString::number(names.size() + 1);
                Pnt point(names.size() / 3.0, 20);
                point.name = names.back();
                point.code = names.back() == "4" ? "TREE" : "OLD" + names.back();
                point.note = QString(60, 'n');
                PointToStore stored{.record = point, .origin = PointOrigin::designed()};
                stored.chosen = PointAttributes{.role = role,
                    .dtmAttribute = EnumDTMAttributeType::donotinclude,
                    .surveyKind = 2,
                    .geometry = hasPosition ? EnumPointGeometryType::point : EnumPointGeometryType::curve,
                    .zone = 3};
                if (hasPosition)
                    stored.position = position;
                EXPECT_FALSE(points.AddOrReplacePoint(stored));
            }
        }
    }
    /// Returns everything that the table and the records have about the points.
    std::string state()
    {
        QStringList all;
        for (const QString &name : std::as_const(names)) {
            const CgPointQM &point = *points.FindPoint(name);
            all << QStringList{name, point.getCode(), point.getNote(), QString::number(point.getEasting(), 'g', 17),
                QString::number(point.getRole()), QString::number(point.GetStakeOrder()),
                QString::number(point.getDTMAttribute()), QString::number(point.getPntSurv()),
                QString::number(point.getZoneNumber()), QString::number(point.getPointGeometry()),
                QString::number(point.getLatitude())}
                       .join(' ');
        }
        ReplayResult replayed;
        EXPECT_FALSE(points.raw().Replay(ReplayMode::RecomputeAll, replayed));
        for (const ReplayedPoint &point : replayed.points)
            all << QStringList{point.record.name, point.record.code, QString::number(point.role),
                QString::number(point.dtmAttribute), QString::number(point.position.has_value())}
                       .join(' ');
        return all.join('\n').toStdString();
    }
};

} // namespace

TEST(PointCodes, ManyChangeAsOneThatIsEdited)
{
    MixedProject edited, together;
    for (const QString &name : edited.names) {
        PointEntry entry{edited.points, edited.nextName};
        entry.begin(edited.points.FindPoint(name)->NewPnt(), PointOrigin::correction(), 0, {});
        entry.point.code = "TREE";
        ASSERT_FALSE(edited.points.AddOrReplacePoint(entry.toStore()));
    }
    const std::string before = together.state();
    ASSERT_FALSE(changeCodes(together.points, together.names, "TREE"));
    EXPECT_EQ(together.state(), edited.state());
    together.points.UndoLastPoint();
    EXPECT_EQ(together.state(), before) << "one step, however many points";
}
