#include "coordsys/geocscollection.h"
#include "coordsys/geocsfield.h"
#include "foundation/text.h"
#include "kit/geodesy/projectiontable.h"
#include "text_coordsys.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include <cmath>

namespace {

struct GeoCoordSys : testing::Test {
    QTemporaryDir folder;
    geodesy::Dictionary dictionary;

    void SetUp() override { ASSERT_TRUE(dictionary.openFolder(folder.path())); }

    /// Returns a transverse Mercator grid on the Bessel ellipsoid, with a datum of its own. It is not saved yet.
    CGeoCoordSys made(const QString &key, double centralMeridian = 9)
    {
        CGeoCoordSys system(dictionary);
        EXPECT_FALSE(system.CreateUserDefinition(key, "Site"));
        EXPECT_TRUE(system.ApplyProjectionParameters(geodesy::TransverseMercator,
            {{FieldLongitude, centralMeridian}, {FieldLatitude, 0}, {FieldScaleReduction, 1},
                {FieldFalseEasting, 500000}, {FieldFalseNorthing, 0}}));
        EXPECT_TRUE(system.ApplyDatumParameters(
            geodesy::ThreeParameters, {{FieldShiftX, 582}, {FieldShiftY, 105}, {FieldShiftZ, 414}}));
        EXPECT_TRUE(system.ApplyEllipsoidParameters({{FieldSemiMajorAxis, 6377397.155},
            {FieldSemiMinorAxis, 6356078.962818}, {FieldFlattening, 1 / 299.1528128}}));
        return system;
    }
    int problemField(const CGeoCoordSys &system) const
    {
        const auto problems = system.Validate();
        return problems.empty() ? 0 : problems.front().field;
    }
};

} // namespace

TEST_F(GeoCoordSys, ChecksNamesWhenADefinitionBegins)
{
    const struct {
        QString key, description;
        int field;
    } rows[] = {
        {"SITE:NORTH", "", 0},
        {QString(22, 'A') + ':', QString(63, 'd'), 0},
        {QString(23, 'A') + ':', "", FieldKeyName},
        {"", "", FieldKeyName},
        {"UTM83-11", "", FieldKeyName},
        {"SITE:1", QString(64, 'd'), FieldDescription},
    };
    for (const auto &row : rows) {
        const auto problem = CGeoCoordSys(dictionary).CreateUserDefinition(row.key, row.description);
        EXPECT_EQ(problem ? problem->field : 0, row.field) << qPrintable(row.key);
    }
}

TEST_F(GeoCoordSys, SavesFindsAndDeletesAUserSystem)
{
    EXPECT_FALSE(CGeoCoordSys(dictionary, "SITE:1").Exists());
    EXPECT_TRUE(CGeoCoordSys(dictionary, "SITE:1").IsUserDefined()) << "an unknown name counts as the surveyor's own";
    ASSERT_FALSE(made("SITE:1").SaveToDictionaries());
    const auto first = dictionary.open("site:1")->fromWgs84({50, 9});
    ASSERT_TRUE(first);

    // A changed system does not come from the cache, and is found again after the next start of the program.
    ASSERT_FALSE(made("SITE:1", 10).SaveToDictionaries());
    const auto changed = dictionary.open("SITE:1")->fromWgs84({50, 9});
    EXPECT_GT(std::abs(first->x - changed->x), 1000);
    geodesy::Dictionary later;
    ASSERT_TRUE(later.openFolder(folder.path()));
    EXPECT_EQ(later.open("SITE:1")->fromWgs84({50, 9})->x, changed->x);
    EXPECT_EQ(later.groups().back().name, "UDS");

    EXPECT_TRUE(CGeoCoordSys(dictionary, "UTM83-11").DeleteFromDictionaries());
    EXPECT_TRUE(dictionary.open("UTM83-11"));
    EXPECT_FALSE(CGeoCoordSys(dictionary, "SITE:1").DeleteFromDictionaries());
    EXPECT_FALSE(CGeoCoordSys(dictionary, "SITE:1").Exists());
}

TEST_F(GeoCoordSys, NamesTheFieldThatIsWrong)
{
    using Values = std::vector<ParameterValue>;
    const struct {
        const char *name;
        int projection;
        Values values;
        int field;
    } projections[] = {
        {"zone", geodesy::Utm, {{FieldUtmZone, 61}, {FieldHemisphere, 1}}, FieldUtmZone},
        {"hemisphere", geodesy::Utm, {{FieldUtmZone, 33}, {FieldHemisphere, 0}}, FieldHemisphere},
        {"scale", geodesy::TransverseMercator, {{FieldScaleReduction, 9996}}, FieldScaleReduction},
        {"parallels", geodesy::LambertTwoParallels, {{FieldFirstParallel, 40}, {FieldSecondParallel, -40}},
            FieldFirstParallel},
        {"pole", geodesy::PolarStereographic, {{FieldLatitude, 60}}, FieldLatitude},
        {"longitude", geodesy::LambertOneParallel, {{FieldLatitude, 60}, {FieldLongitude, 400}}, FieldLongitude},
        {"good", geodesy::Utm, {{FieldUtmZone, 33}, {FieldHemisphere, -1}}, 0},
    };
    for (const auto &row : projections) {
        CGeoCoordSys system = made("A:1");
        ASSERT_TRUE(system.ApplyProjectionParameters(row.projection, row.values));
        EXPECT_EQ(problemField(system), row.field) << row.name;
        EXPECT_EQ(system.SaveToDictionaries().has_value(), row.field != 0) << row.name;
    }
    const struct {
        const char *name;
        Values datum, ellipsoid;
        int field;
    } others[] = {
        {"limit", {{FieldShiftX, 50000}}, {}, 0},
        {"shift", {{FieldShiftX, 50000.001}}, {}, FieldShiftX},
        {"sphere", {}, {{FieldSemiMajorAxis, 6370000}, {FieldSemiMinorAxis, 6370000}}, 0},
        {"axis", {}, {{FieldSemiMajorAxis, 0}}, FieldSemiMajorAxis},
        {"long", {}, {{FieldSemiMajorAxis, 6350000}}, FieldEllipsoid},
    };
    for (const auto &row : others) {
        CGeoCoordSys system = made("A:1");
        system.ApplyDatumParameters(geodesy::ThreeParameters, row.datum);
        system.ApplyEllipsoidParameters(row.ellipsoid);
        EXPECT_EQ(problemField(system), row.field) << row.name;
    }
}

// The parameters shown for a predefined system must suffice for a copy that computes the same coordinates.
TEST_F(GeoCoordSys, CopiesOfPredefinedSystemsComputeTheSame)
{
    const struct {
        const char *key;
        geodesy::LatLon position;
    } rows[] = {{"UTM83-11", {49.25, -116.5}}, {"CA83-VI", {33, -117}}, {"GDM2000.PENINSULA-RSO", {4, 102}},
        {"NAD83.CONUS-ALBERS", {40, -100}}, {"S-JTSK.KROVAK-EN", {50, 14.5}}, {"OSGB36.BNG", {52, -1}},
        {"AMERSFOORT.RD-NEW", {52, 5}}, {"RGF93.LAMBERT-93", {46, 2}}, {"ETRS89.LAEA-EUROPE", {50, 5}},
        {"WGS84.ANTARCTIC-PS", {-75, 120}}, {"BD72.BELGIAN-LAMBERT-72", {50.5, 4.5}}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.key);
        const CGeoCoordSys original(dictionary, row.key);
        const int projection = original.GetProjectionCode();
        const int method = original.GetDatumMethod();
        ASSERT_TRUE(CGeoCoordSys::IsSupportedProjection(projection));
        ASSERT_TRUE(CGeoCoordSys::IsSupportedDatumMethod(method));
        const auto valuesOf = [](const std::vector<ParameterRow> &parameters) {
            std::vector<ParameterValue> values;
            for (const ParameterRow &parameter : parameters)
                values.push_back({parameter.id, parameter.value});
            return values;
        };
        CGeoCoordSys copy(dictionary);
        ASSERT_FALSE(copy.CreateUserDefinition("COPY:1", {}));
        copy.ApplyProjectionParameters(
            projection, valuesOf(CGeoCoordSys::GetProjectionParameters(&original, projection)));
        copy.ApplyDatumParameters(method, valuesOf(CGeoCoordSys::GetDatumParameters(&original, method)));
        copy.ApplyEllipsoidParameters(valuesOf(CGeoCoordSys::GetEllipsoidParameters(&original)));
        const auto problems = copy.Validate();
        ASSERT_TRUE(problems.empty()) << qPrintable(problems.front().message);
        ASSERT_FALSE(copy.SaveToDictionaries());
        const auto expected = dictionary.open(row.key)->fromWgs84(row.position);
        const auto found = dictionary.open("COPY:1")->fromWgs84(row.position);
        EXPECT_NEAR(found->x, expected->x, 1e-4);
        EXPECT_NEAR(found->y, expected->y, 1e-4);
    }
}

TEST_F(GeoCoordSys, SomeSetsCanBeShownButNotApplied)
{
    constexpr int gaussKrueger = 46, modifiedStereographic = 15, obliqueCylindrical = 56, withoutRows = 1281;
    const auto rows = [](int projection) { return CGeoCoordSys::GetProjectionParameters(nullptr, projection); };
    EXPECT_EQ(rows(gaussKrueger).size(), 5u);
    EXPECT_EQ(rows(modifiedStereographic).at(12).label, "Parameter 12");
    EXPECT_EQ(rows(modifiedStereographic).at(12).kind, ValueKind::Number);
    EXPECT_EQ(rows(obliqueCylindrical).at(2).kind, ValueKind::Latitude);
    EXPECT_TRUE(rows(withoutRows).empty());
    EXPECT_FALSE(made("SITE:1").ApplyProjectionParameters(gaussKrueger, {{FieldLongitude, 9}}));
}

TEST_F(GeoCoordSys, CsmapFilesCarryUserSystemsOnly)
{
    ASSERT_FALSE(made("SITE:1").SaveToDictionaries());
    ASSERT_FALSE(made("SITE:2", 12).SaveToDictionaries());
    CGeocsCollection list(dictionary);
    EXPECT_EQ(list.AddByNames({"UTM83-11", "SITE:1", "site:2", "SITE:1", "GONE:1"}), QStringList{"GONE:1"});
    EXPECT_EQ(list.GetCount(), 3);
    const QString path = folder.filePath("export.csmap");
    int written = 0;
    ASSERT_FALSE(list.WriteCsmapFile(path, written));
    EXPECT_EQ(written, 2);
    QFile file(path);
    EXPECT_EQ(file.size(), 5 + 2 * 1300);

    QTemporaryDir elsewhere;
    geodesy::Dictionary other;
    ASSERT_TRUE(other.openFolder(elsewhere.path()));
    CGeocsCollection imported(other);
    CGeocsCollection::Import result;
    ASSERT_FALSE(imported.ReadCsmapFile(path, {}, result));
    EXPECT_EQ(result.stored, 2);
    EXPECT_EQ(imported.keys(), QStringList({"SITE:1", "SITE:2"}));
    EXPECT_EQ(other.open("SITE:2")->fromWgs84({50, 9})->x, dictionary.open("SITE:2")->fromWgs84({50, 9})->x);

    result = {};
    ASSERT_FALSE(imported.ReadCsmapFile(
        path, [](const QString &key, bool exists) { return exists && key == "SITE:2"; }, result));
    EXPECT_EQ(result.stored, 1) << "existing systems are replaced only when the surveyor agrees";

    // A truncated file, and a record that has the name of a predefined system.
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    QByteArray bytes = file.readAll();
    const auto importOf = [&](const QByteArray &content) {
        QFile damaged(folder.filePath("damaged.csmap"));
        EXPECT_TRUE(damaged.open(QIODevice::WriteOnly) && damaged.write(content) == content.size());
        damaged.close();
        result = {};
        return imported.ReadCsmapFile(damaged.fileName(), {}, result);
    };
    EXPECT_TRUE(importOf(bytes.chopped(1)));
    EXPECT_TRUE(importOf({}));
    EXPECT_FALSE(importOf(bytes.left(4)));
    EXPECT_EQ(result.stored, 0);
    for (const int record : {0, 728 + 364})
        bytes.replace(5 + record, 9, QByteArray("UTM83-11\0", 9));
    EXPECT_FALSE(importOf(bytes));
    EXPECT_EQ(result.stored, 1);
    EXPECT_EQ(result.refused, QStringList{"UTM83-11"});
}

TEST_F(GeoCoordSys, ReadsOlderCsmapFiles)
{
    CGeoCoordSys system = made("OLD:1");
    const auto bytes = system.records()->toBytes();
    const QByteArray older
        = QByteArray("\1\0\0\0", 4) + bytes.left(728 + 340) + QByteArray(12, 'x') + bytes.mid(728 + 364);
    QFile file(folder.filePath("old.csmap"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(older) == 4 + 1288);
    file.close();
    CGeocsCollection list(dictionary);
    CGeocsCollection::Import result;
    ASSERT_FALSE(list.ReadCsmapFile(file.fileName(), {}, result));
    EXPECT_EQ(result.stored, 1);
    EXPECT_EQ(dictionary.userDefinition("OLD:1")->toBytes(), bytes);
}

TEST_F(GeoCoordSys, DeletionsWaitInTheCollection)
{
    ASSERT_FALSE(made("SITE:1").SaveToDictionaries());
    CGeocsCollection list(dictionary);
    list.AddByNames({"UTM83-11", "SITE:1"});
    EXPECT_FALSE(list.RemoveAt(-1, true));
    EXPECT_TRUE(list.RemoveAt(1, true));
    EXPECT_EQ(list.GetPendingDeletions(), QStringList{"SITE:1"});
    EXPECT_TRUE(CGeoCoordSys(dictionary, "SITE:1").Exists());
    EXPECT_TRUE(list.Add("site:1"));
    EXPECT_TRUE(list.GetPendingDeletions().isEmpty());
}

TEST(GeocsField, ShowsAndReadsEachKind)
{
    const CSurveyUtility utility;
    const struct {
        ValueKind kind;
        const char *typed;
        double value;
        const char *shown;
    } rows[] = {
        {ValueKind::Longitude, "117.3015w", -(117 + 30 / 60. + 15 / 3600.), "W117°30'15.00000\""},
        {ValueKind::Longitude, "10.5d", 10.5, "E10°30'00.00000\""},
        {ValueKind::Latitude, "S10.30", -10.5, "S10°30'00.00000\""},
        {ValueKind::Length, "500000", 500000, "500000.000"},
        {ValueKind::Length, "1640416.667usft", 500000.0001, "500000.000"},
        {ValueKind::Number, "0.9996012717", 0.9996012717, "0.999601"},
        {ValueKind::Integer, "33", 33, "33"},
        {ValueKind::Flattening, "100", 0.01, "100.000000"},
        {ValueKind::ArcSeconds, "0.5", 0.5, "0.500000\""},
        {ValueKind::ArcSeconds, "0,343", 0.343, "0.343000\""},
        {ValueKind::Number, "0,9996", 0.9996, "0.999600"},
        {ValueKind::Longitude, "10,5d", 10.5, "E10°30'00.00000\""},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.typed);
        CGeocsField field(utility, {.id = 1, .label = {}, .kind = row.kind});
        ASSERT_TRUE(field.SetText(QString::fromUtf8(row.typed)));
        EXPECT_NEAR(field.value(), row.value, 1e-4 * (row.value > 1000 ? 1 : 1e-8));
        EXPECT_EQ(field.GetText(), QString::fromUtf8(row.shown));
        const double kept = field.value();
        EXPECT_TRUE(field.SetText(field.GetText()));
        EXPECT_EQ(field.value(), kept) << "the shown text keeps all digits";
        EXPECT_FALSE(field.SetText("x!"));
        EXPECT_EQ(field.value(), kept);
        EXPECT_TRUE(field.SetText({}));
        EXPECT_FALSE(field.HasValue());
    }
    CGeocsField rotation(utility, {.id = 1, .label = {}, .kind = ValueKind::ArcSeconds});
    EXPECT_FALSE(rotation.SetText("1,234")) << "one second, or a thousand: " << rotation.value();

    CGeocsField integer(utility, {.id = 1, .label = {}, .kind = ValueKind::Integer, .value = 1.9});
    EXPECT_EQ(integer.GetText(), "1");

    CGeocsField flattening(utility, {.id = FieldFlattening, .label = {}, .kind = ValueKind::Flattening});
    flattening.UpdateFromAxes(undefined, 990);
    EXPECT_EQ(flattening.GetText(), CLoadStr(text::FlatteningFollows));
    flattening.UpdateFromAxes(1000, 990);
    EXPECT_EQ(flattening.GetText(), "100.000000");
    flattening.UpdateFromAxes(1000, 1000);
    EXPECT_EQ(flattening.GetText(), CLoadStr(text::Sphere));
}
