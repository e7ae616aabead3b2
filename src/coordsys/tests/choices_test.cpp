#include "coordsys/geodeticcalculator.h"
#include "coordsys/systemeditor.h"
#include "coordsys/systemlines.h"
#include "coordsys/systemlistmodel.h"
#include "coordsys/systemselection.h"
#include "coordsys/tests/fakehost.h"
#include "foundation/text.h"
#include "text_coordsys.h"
#include "units/unitcodes.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

namespace {

struct Choices : testing::Test {
    QTemporaryDir folder;
    geodesy::Dictionary dictionary;
    CGPSPosition positions{dictionary};
    CSurveyUtility utility;
    FakeHost host{positions};

    void SetUp() override
    {
        ASSERT_FALSE(positions.SetMappingFolder(folder.path()));
        host.list = QStringList{"UTM83-11", "S-JTSK.KROVAK"};
        host.defaults = {"UTM83-11", "Ellipsoidal", {}};
    }
    QString madeSystem(const QString &name)
    {
        SystemEditor editor(dictionary, utility, SystemEditor::Copy, "UTM83-11");
        editor.setName(name);
        EXPECT_FALSE(editor.save());
        return name;
    }
};

} // namespace

TEST_F(Choices, AGeoidFileIsCopiedBesideTheOthers)
{
    const QTemporaryDir stick;
    const QString file = stick.filePath("north.gtx"), geoid = "/usr/share/proj/egm96_15.gtx";
    ASSERT_TRUE(QFile::copy(geoid, file));
    SystemSelection selection(positions, host);
    for (int again = 0; again < 2; ++again) {
        ASSERT_FALSE(selection.addGeoid(file));
        EXPECT_EQ(selection.geoidName(), "north.gtx");
    }
    ASSERT_TRUE(QFile::remove(file));
    ASSERT_FALSE(selection.confirm());
    EXPECT_EQ(positions.Converter()->names().geoidName, "north.gtx");

    // A different geoid with this name does not replace it, because other projects may use the file.
    QFile present(folder.filePath("north.gtx"));
    ASSERT_TRUE(present.resize(present.size() - 4));
    ASSERT_TRUE(QFile::copy(geoid, file));
    ASSERT_FALSE(selection.addGeoid(file));
    EXPECT_EQ(selection.geoidName(), "north_2.gtx");

    QFile spoiled(stick.filePath("spoiled.gtx"));
    ASSERT_TRUE(spoiled.open(QIODevice::WriteOnly) && spoiled.write("no geoid") > 0);
    spoiled.close();
    EXPECT_TRUE(selection.addGeoid(spoiled.fileName()));
    EXPECT_EQ(selection.geoidName(), "north_2.gtx");
}

// A record has no room for a comma within a name.
TEST_F(Choices, AGeoidIsFoundByItsNameInTheRecords)
{
    ASSERT_TRUE(QFile::copy("/usr/share/proj/egm96_15.gtx", folder.filePath("Geoid, Süd.gtx")));
    ASSERT_FALSE(positions.SetCoordinateSystem({"UTM83-11", "Geoid; Süd.gtx", {}}));
    const ChoiceList list = positions.FillGeoidCombo("Geoid; Süd.gtx", true);
    EXPECT_EQ(list.choices.at(std::size_t(list.selected)).text, "Geoid, Süd.gtx");
}

// Expected values from cs2cs.
TEST_F(Choices, SystemsOfNearlyOneNameAreToldApartByTheirNumbers)
{
    const struct {
        const char *key, *north, *east;
        int unit = unit::Metre;
    } rows[] = {{"ETRS89.GK25FIN", "7 147 000 m", "25 500 000 m"}, {"ETRS89.ETRS-GK25", "7 147 000 m", "500 000 m"},
        {"MGI.GK-M28", "228 000 m", "177 000 m"}, {"MGI.M28", "5 228 000 m", "177 000 m"},
        {"ETRS89.GK25FIN", "23 447 000 ft", "83 661 000 ft", unit::FootInches}};
    for (const auto &[key, north, east, unit] : rows) {
        utility.SetDistanceUnits(unit);
        const auto system = dictionary.open(key);
        ASSERT_TRUE(system) << key;
        const auto thin = [](const char *number) { return QString(number).replace(u' ', QChar(0x202f)); };
        const QString line = coordinatesText(*system, utility);
        EXPECT_TRUE(line.endsWith(thin("N ") + thin(north) + ", " + thin("E ") + thin(east))) << line.toStdString();
    }
    for (const char *key : {"HART94.LO29", "S-JTSK.KROVAK"})
        EXPECT_TRUE(coordinatesText(*dictionary.open(key), utility).contains("to the south")) << key;
    EXPECT_FALSE(coordinatesText(*dictionary.open("S-JTSK.KROVAK-EN"), utility).contains("to the south"));
}

TEST_F(Choices, SelectionStoresWhatIsInForce)
{
    SystemSelection selection(positions, host);
    EXPECT_EQ(selection.key(), "UTM83-11") << "the default, for a project without a choice";
    selection.setKey("s-jtsk.krovak");
    EXPECT_EQ(selection.wantedMapRotation(), 180);
    host.place = geodesy::LatLon{50, 14.5};
    ASSERT_FALSE(selection.confirm());
    EXPECT_EQ(host.project.systemKey, "S-JTSK.KROVAK");
    EXPECT_FALSE(host.project.datumShift.isEmpty());
    EXPECT_EQ(positions.Converter()->names().systemKey, "S-JTSK.KROVAK");

    // If the geoid file is missing, nothing changes.
    SystemSelection later(positions, host);
    later.setKey("UTM83-11");
    later.setGeoidName("gone.byn");
    EXPECT_TRUE(later.confirm());
    EXPECT_EQ(host.project.systemKey, "S-JTSK.KROVAK");
    EXPECT_EQ(positions.Converter()->names().systemKey, "S-JTSK.KROVAK");
}

TEST_F(Choices, UnknownProjectSystemIsNotReplaced)
{
    host.project = {"OLD-SYSTEM", "Ellipsoidal", {}};
    SystemSelection selection(positions, host);
    EXPECT_TRUE(selection.key().isEmpty());
    EXPECT_TRUE(selection.confirm());
    EXPECT_EQ(host.project.systemKey, "OLD-SYSTEM");
}

TEST_F(Choices, DeletionsHappenOnConfirmation)
{
    host.list.append(madeSystem("SITE:1"));
    for (const bool confirms : {false, true}) {
        SystemSelection selection(positions, host);
        CGeocsCollection list(dictionary);
        list.AddByNames(selection.keys());
        list.RemoveAt(list.Find("SITE:1"), true);
        selection.takeList(list, false);
        if (confirms) {
            EXPECT_FALSE(selection.confirm());
        }
        EXPECT_EQ(dictionary.find("SITE:1").has_value(), !confirms);
        EXPECT_EQ(host.list.contains("SITE:1"), !confirms);
    }
    CGeocsCollection backup(dictionary);
    CGeocsCollection::Import import;
    ASSERT_FALSE(backup.ReadCsmapFile(folder.filePath("BackupUserCoordSys.csmap"), {}, import));
    EXPECT_EQ(backup.keys(), QStringList("SITE:1")) << "another project may use it";
}

TEST_F(Choices, ADamagedBackupIsKeptAndTold)
{
    const QString path = folder.filePath("BackupUserCoordSys.csmap");
    const auto backUp = [&] {
        const auto failure = BackupUserCoordSys(dictionary, host);
        EXPECT_FALSE(failure) << qPrintable(failure->text);
    };
    for (const char *key : {"SITE:1", "SITE:2"})
        madeSystem(key);
    backUp();
    EXPECT_EQ(host.notice, QString());
    for (const char *key : {"SITE:1", "SITE:2"})
        ASSERT_FALSE(CGeoCoordSys(dictionary, key).DeleteFromDictionaries());

    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.resize(file.size() - 20));
    const QByteArray cut = file.readAll();
    file.close();
    madeSystem("SITE:3");
    backUp();
    CGeocsCollection backup(dictionary);
    CGeocsCollection::Import import;
    ASSERT_FALSE(backup.ReadCsmapFile(path, {}, import));
    EXPECT_EQ(backup.GetCount(), 2) << "the new system, and the one that can still be read";
    const QStringList kept = QDir(folder.path()).entryList({"BackupUserCoordSys_*"});
    ASSERT_EQ(kept.size(), 1);
    QFile aside(folder.filePath(kept.first()));
    EXPECT_TRUE(aside.open(QIODevice::ReadOnly) && aside.readAll() == cut);
    EXPECT_TRUE(host.notice.contains(kept.first())) << qPrintable(host.notice);
}

TEST_F(Choices, EditorLeadsToTheFirstProblem)
{
    SystemEditor editor(dictionary, utility, SystemEditor::New);
    EXPECT_EQ(editor.save()->field, FieldKeyName);
    editor.setName(" SITE ");
    EXPECT_EQ(editor.name(), "SITE:1");
    EXPECT_EQ(editor.save()->field, FieldProjectionChoice);
    editor.setProjection(geodesy::Utm);
    EXPECT_EQ(editor.save()->field, FieldUtmZone);
    for (const auto &[id, text] :
        {std::pair(FieldUtmZone, "33"), {FieldHemisphere, "1"}, {FieldFalseEasting, "0"}, {FieldFalseNorthing, "0"}})
        EXPECT_TRUE(editor.setText(id, text));
    EXPECT_EQ(editor.save()->field, FieldDatumChoice);
    editor.setDatumMethod(geodesy::NoDatumShift);
    EXPECT_EQ(editor.save()->field, FieldSemiMajorAxis);
    EXPECT_TRUE(editor.setText(FieldSemiMajorAxis, "6378137"));
    EXPECT_TRUE(editor.setText(FieldSemiMinorAxis, "6356752.314245"));
    EXPECT_EQ(editor.field(FieldFlattening)->GetText(), "298.257224");
    EXPECT_FALSE(editor.setText(FieldSemiMinorAxis, "short"));
    ASSERT_FALSE(editor.save());
    EXPECT_NEAR(dictionary.open("SITE:1")->fromWgs84({48, 15})->x, 500000, 1e-4);

    SystemEditor second(dictionary, utility, SystemEditor::Copy, "UTM83-11");
    second.setName("SITE:1");
    EXPECT_EQ(second.save()->field, FieldKeyName) << "a copy never replaces a system";
    second.setName("SITE");
    EXPECT_EQ(second.name(), "SITE:2");
    SystemEditor change(dictionary, utility, SystemEditor::Edit, "SITE:1");
    EXPECT_TRUE(change.setText(FieldUtmZone, "32"));
    EXPECT_FALSE(change.save());
    EXPECT_NEAR(dictionary.open("SITE:1")->fromWgs84({48, 9})->x, 500000, 1e-4);
}

TEST_F(Choices, AnEllipsoidIsTypedAsItIsPublished)
{
    const struct {
        const char *ellipsoid, *major, *inverse;
        double minor; // from the EPSG register
    } rows[] = {{"GRS 1980", "6378137", "298.257222101", 6356752.314140},
        {"Clarke 1866", "6378206.4", "6356583.8", 6356583.8},
        {"Bessel 1841", "6377397.155", "299.1528128", 6356078.962818}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.ellipsoid);
        for (const bool isMajorFirst : {true, false}) {
            SystemEditor editor(dictionary, utility, SystemEditor::New);
            if (isMajorFirst)
                EXPECT_TRUE(editor.setText(FieldSemiMajorAxis, row.major));
            EXPECT_TRUE(editor.setText(FieldSemiMinorAxis, row.inverse));
            if (!isMajorFirst)
                EXPECT_TRUE(editor.setText(FieldSemiMajorAxis, row.major));
            EXPECT_NEAR(editor.field(FieldSemiMinorAxis)->value(), row.minor, 1e-6);
        }
    }
}

TEST_F(Choices, ACopyGivesTheSameCoordinates)
{
    const std::pair<const char *, geodesy::LatLon> rows[]
        = {{"OSGB36.BNG", {52, -1}}, {"ADINDAN.UTM-35N", {15, 27}}, {"ED50.UTM-31N", {50, 2}}};
    for (const auto &[key, place] : rows) {
        SCOPED_TRACE(key);
        EXPECT_TRUE(CGeoCoordSys::IsSupportedDatumMethod(CGeoCoordSys(dictionary, key).GetDatumMethod()));
        SystemEditor editor(dictionary, utility, SystemEditor::Copy, key);
        editor.setName("COPY:1");
        ASSERT_FALSE(editor.save());
        const auto copied = dictionary.open("COPY:1")->fromWgs84(place, 100);
        const auto original = dictionary.open(key)->fromWgs84(place, 100);
        EXPECT_NEAR(copied->x, original->x, 1e-4);
        EXPECT_NEAR(copied->y, original->y, 1e-4);
        EXPECT_TRUE(dictionary.remove("COPY:1"));
    }
}

TEST_F(Choices, AUtmZoneHasItsOwnOffsets)
{
    SystemEditor editor(dictionary, utility, SystemEditor::Copy, "UTM84-33S");
    editor.setName("SITE:1");
    EXPECT_TRUE(editor.setText(FieldFalseEasting, "200000"));
    EXPECT_EQ(editor.save()->field, FieldFalseEasting);
    EXPECT_TRUE(editor.setText(FieldFalseEasting, "0"));
    ASSERT_FALSE(editor.save());
    const SystemEditor shown(dictionary, utility, SystemEditor::View, "SITE:1");
    EXPECT_EQ(shown.field(FieldFalseEasting)->value(), 500000);
    EXPECT_EQ(shown.field(FieldFalseNorthing)->value(), 10000000);
}

TEST_F(Choices, SystemsAreFoundByAllTheirWords)
{
    madeSystem("SITE:1");
    SystemListModel model(dictionary, false, {"UTM83-12"});
    EXPECT_EQ(model.rowCount(), 0);
    model.setGroup("UTM83");
    EXPECT_GE(model.rowOf("utm83-11"), 0);
    EXPECT_EQ(model.rowOf("UTM83-12"), -1) << "left out";
    const struct {
        const char *words, *key;
    } rows[] = {{"FRANCE lambert-93", "RGF93-V2B.LAMBERT-93"}, {"site", "SITE:1"}, {"32611", "UTM84-11N"},
        {"EPSG:2056", "CH1903P.LV95"}, {"2232", "CO83-C"}, {"EPSG:2223", "AZ83-C"}, {"ETRS89/UTM32N", "ETRS89.UTM-32N"},
        {"EUREF89 UTM zone 32", "ETRS89.UTM-32N"}, {"NAD83(2011) / UTM zone 4N", "NSRS11.UTM-4N"},
        {"Lambert II étendu", "NTF.LAMBERT-II"}, {"SWEREF99TM", "SWEREF99.TM"}, {"MN95", "CH1903P.LV95"},
        {"GDA94 MGA55", "GDA94.MGA-55"}, {"PL2000 zone 7", "ETRF-PL.CS2000-21"}, {"ITM", "IRENET95.ITM"},
        {"SPCS California 5", "CA11-V"}, {"DHDN Gauss-Krüger Zone 4", "DHDN.GK3-4"}, {"Deutschl", "ETRS89.UTM-32N"},
        {"Holland", "AMERSFOORT.RD-NEW"}, {"Česko", "S-JTSK.KROVAK"}, {"India", "KALIANPU75.UTM-42N"}, {"dutch", ""},
        {"ll84", ""}, {"UTM 43 Germany", ""}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.words);
        model.setSearch(row.words);
        EXPECT_EQ(model.rowOf(row.key) >= 0, *row.key != 0);
        EXPECT_EQ(model.rowCount() > 0, *row.key != 0);
        EXPECT_LT(model.rowCount(), 100);
    }
    for (const auto &[words, other] : {std::pair("Ghana", "UTM84-28N"), {"India", "IN11.ADAMS"}}) {
        model.setSearch(words);
        EXPECT_EQ(model.rowOf(other), -1) << words;
    }
}

/// GNSS surveys use the UTM zones on WGS 84 where a country's own systems have old datums.
TEST_F(Choices, EachCountryOffersTheWorldsZones)
{
    SystemListModel model(dictionary, false);
    for (const geodesy::Group &group : dictionary.groups()) {
        if (group.countries.isEmpty())
            continue;
        model.setGroup(group.name);
        int zones = 0;
        for (int row = 0; row < model.rowCount(); ++row)
            zones += model.keyAt(row).startsWith("UTM84-");
        EXPECT_GT(zones, 0) << qPrintable(group.name);
    }
    model.setGroup("NIGERIA");
    EXPECT_TRUE(model.rowOf("UTM84-31N") >= 0 && model.rowOf("UTM84-34N") < 0);
}

TEST_F(Choices, ACountryOffersTheSystemsOfItsContinent)
{
    SystemListModel model(dictionary, false);
    model.setGroup("GERMANY");
    const int official = model.rowOf("ETRS89.UTM-32N"), zoned = model.rowOf("ETRS89.UTM-32N-Z");
    ASSERT_GE(official, 0);
    EXPECT_EQ(model.index(official, 0).data().toString(), "ETRS89 / UTM zone 32N");
    EXPECT_EQ(model.index(official, 0).data(SystemListModel::DescriptionRole).toString(), "EPSG 25832, ETRS89.UTM-32N");
    EXPECT_TRUE(model.index(zoned, 0).data().toString().contains("zone in the easting"));
    EXPECT_EQ(model.rowOf("ETRS89.UTM-35N"), -1);
    model.setSearch("germany utm 32");
    EXPECT_EQ(model.keyAt(0), "ETRS89.UTM-32N");
}

TEST_F(Choices, ACountrysPresentGridComesFirstAndOldDatumsLast)
{
    SystemListModel model(dictionary, false);
    const struct {
        const char *country, *first, *old;
    } rows[] = {{"Sweden", "SWEREF99.TM", "RT90.25-V"}, {"Ireland", "IRENET95.ITM", "TM65.IRISH-GRID"},
        {"Germany", "ETRS89.UTM-32N", "DHDN.GK3-3"}, {"Poland", "ETRF-PL.CS92", "S42-58.ZONE-I"},
        {"France", "RGF93-V2B.LAMBERT-93", "NTF.LAMBERT-II"}, {"Australia", "GDA2020.MGA-49", "AGD66.AMG-56"},
        {"Finland", "ETRS89.TM35FIN", "KKJ.YKJ"}, {"New Zealand", "NZGD2000.NZTM", "NZGD49.NZMG"},
        {"Portugal", "ETRS89.PORTUGAL-TM06", "DATUM73.UTM-29N"},
        {"Singapore", "SVY21.SINGAPORE-TM", "KERTAU68.SINGAPORE-GRID"},
        {"Italy", "RDN2008.ZONE-12", "MONTEMARIO.ITALY-1"}, {"Norway", "ETRS89.UTM-32N", "NGO48-OSLO.ZONE-I"},
        {"Denmark", "ETRS89.UTM-32N", "ED50.UTM-32N"}, {"Faeroe Islands", "ETRS89.FAROE-TM", "FD54.UTM-29N"},
        {"Albania", "ETRS89.ALBANIA-TM-2010", ""}, {"India", "UTM84-42N", "KALIANPU75.UTM-42N"},
        {"Uruguay", "SIRGAS2000.UTM-21S", ""}, {"Czechia", "S-JTSK.KROVAK", ""},
        {"Wallis and Futuna", "RGWF96.UTM-1S", ""}, {"United Kingdom", "OSGB36.BNG", ""},
        {"Netherlands", "AMERSFOORT.RD-NEW", ""}, {"Switzerland", "CH1903P.LV95", ""}, {"Hungary", "HD72.EOV", ""},
        {"Idaho West", "ID11-W", ""}, {"Georgia", "GA11-E", "S42.CS63-A1"},
        {"South Sudan", "UTM84-35N", "ADINDAN.UTM-35N"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.country);
        model.setSearch(row.country);
        EXPECT_EQ(model.keyAt(0).toStdString(), row.first);
        if (!*row.old)
            continue;
        int zone = 0; // the first UTM zone on WGS 84, which suits GNSS without a datum shift
        while (zone < model.rowCount() && !model.keyAt(zone).startsWith("UTM84-"))
            ++zone;
        EXPECT_LT(zone, model.rowOf(row.old));
    }
}

TEST_F(Choices, OnlyTheShippedSystemIsNoChoice)
{
    host.defaults = {};
    EXPECT_FALSE(SystemSelection(positions, host).hasNoUserChoice());
    host.list = QStringList{"UTM83-11"};
    EXPECT_TRUE(SystemSelection(positions, host).hasNoUserChoice());
    host.defaults = {"UTM83-11", "Ellipsoidal", {}};
    EXPECT_FALSE(SystemSelection(positions, host).hasNoUserChoice());
    host.defaults = {};
    host.project = {"UTM83-11", "Ellipsoidal", {}};
    EXPECT_FALSE(SystemSelection(positions, host).hasNoUserChoice());
}

TEST_F(Choices, TheFirstPlaceSettlesTheDatumShiftOnce)
{
    const struct {
        const char *key;
        geodesy::LatLon place;
        std::size_t offered;
        const char *shift;
    } rows[] = {
        {"UTM83-11", {49, -117}, 0, ""}, {"OSGB36.BNG", {52, -1}, 0, "Inverse of OSGB36 to WGS 84 (6)"},
        {"ED50.UTM-30N", {40.42, -3.70}, 0, "Inverse of ED50 to WGS 84 (28)"}, // Madrid
        {"ED50.UTM-29N", {38.88, -6.97}, 2, "Inverse of ED50 to WGS 84 (28)"}, // Badajoz, near Portugal
    };
    host.chosenShift = 1;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.key);
        const ProjectSystem names{row.key, "Ellipsoidal", {}};
        const auto settled = withDatumShift(dictionary, host, names, row.place);
        ASSERT_TRUE(settled);
        EXPECT_EQ(settled->datumShift, row.shift);
        EXPECT_EQ(std::exchange(host.offered, {}).size(), row.offered);
        EXPECT_EQ(withDatumShift(dictionary, host, *settled, row.place), settled);

        host.place = row.place;
        host.list = QStringList(row.key);
        SystemSelection selection(positions, host);
        selection.setKey(row.key);
        ASSERT_FALSE(selection.confirm());
        EXPECT_EQ(host.project.datumShift, row.shift);
        EXPECT_EQ(positions.Converter()->names().datumShift, row.shift);
        EXPECT_EQ(std::exchange(host.offered, {}).size(), row.offered);
        ASSERT_FALSE(SystemSelection(positions, host).confirm());
        EXPECT_TRUE(host.offered.empty()) << "it stays with the system";
    }
    const ProjectSystem before = std::exchange(host.project, {});
    host.chosenShift.reset();
    const auto failure = host.ChangeProjectSystem({before.systemKey, before.geoidName, {}});
    EXPECT_TRUE(failure && failure->text.isEmpty()) << "nothing chosen";
    EXPECT_EQ(host.project, ProjectSystem());
}

TEST_F(Choices, CalculatorConvertsBothWays)
{
    GeodeticCalculator calculator(positions, utility, {"LL84", "Ellipsoidal", "UTM83-11", "Ellipsoidal"});
    using Calculator = GeodeticCalculator;
    ASSERT_TRUE(calculator.isReady());
    EXPECT_TRUE(calculator.setText(Calculator::First, Calculator::Height, "500"));
    EXPECT_FALSE(calculator.convertFrom(Calculator::First).isConverted) << "no position";
    EXPECT_TRUE(calculator.setText(Calculator::First, Calculator::FirstCoordinate, "49.15N"));
    EXPECT_TRUE(calculator.setText(Calculator::First, Calculator::SecondCoordinate, "116.30W"));
    EXPECT_FALSE(calculator.setText(Calculator::First, Calculator::SecondCoordinate, "here"));
    const auto outcome = calculator.convertFrom(Calculator::First);
    EXPECT_TRUE(outcome.isConverted);
    EXPECT_TRUE(outcome.remark.isEmpty());
    EXPECT_EQ(calculator.text(Calculator::Second, Calculator::FirstCoordinate), "5455367.981m");
    EXPECT_EQ(calculator.text(Calculator::Second, Calculator::SecondCoordinate), "536387.808m");
    EXPECT_EQ(calculator.text(Calculator::Second, Calculator::Height), "500.000m");
    EXPECT_TRUE(calculator.information(Calculator::Second).contains("0.999616265"));

    utility.coordinateOrder = 2;
    EXPECT_EQ(calculator.text(Calculator::Second, Calculator::FirstCoordinate), "536387.808m");
    EXPECT_TRUE(calculator.setText(Calculator::Second, Calculator::FirstCoordinate, "1500000"));
    const auto outside = calculator.convertFrom(Calculator::Second);
    EXPECT_TRUE(outside.isConverted);
    calculator.setSystems({"UTM83-11", "Ellipsoidal", "UTM83-12", "Ellipsoidal"});
    EXPECT_TRUE(calculator.text(Calculator::First, Calculator::Height).isEmpty());
}
