#include "foundation/files/inistore.h"
#include "foundation/files/wholefile.h"
#include "totalstation/t2.h"
#include "units/unitcodes.h"
#include <QFile>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace t2;

namespace {

struct Files : testing::Test {
    void write(const QByteArray &bytes) { ASSERT_FALSE(writeWholeFile(path, bytes)); }
    QByteArray read() const
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    T2ProfileList loadProfiles() const
    {
        IniStore ini;
        ini.config_setIniFileName(path);
        EXPECT_TRUE(ini.config_openIniFile() && ini.config_loadAllGroups());
        T2ProfileList profiles;
        profiles.LoadSettings(ini, secrets);
        return profiles;
    }
    void save(T2ProfileList &profiles) const
    {
        IniStore ini;
        ini.config_setIniFileName(path);
        ini.config_setItemValue("VERSION", "VersionNumber", "1");
        profiles.SaveSettings(ini, secrets);
        EXPECT_TRUE(ini.config_openIniFileForWrite() && ini.config_wrtAllGroupsToIniFile() && !ini.config_closeFile());
    }
    CTargetCollection loadTargets(const QByteArray &elements, const QByteArray &version = "1.1")
    {
        write("<?xml version=\"1.0\" encoding=\"UTF-8\"?><TVSettings Version=\"" + version + "\"><TargetCollection>"
            + elements + "</TargetCollection></TVSettings>");
        CTargetCollection targets;
        EXPECT_TRUE(targets.Load(path, {.prism = 1.8, .reflectorless = 0}));
        return targets;
    }

    QTemporaryDir folder;
    QString path = folder.filePath("targets.xml");
    SecretKey secrets{folder.filePath("key")};
};

using Profiles = Files;
using Targets = Files;

} // namespace

TEST_F(Profiles, ComeBackAsSavedAndHideThePin)
{
    T2ProfileList profiles;
    profiles.AddProfile("Robot");
    CProfileT2 &profile = profiles.working();
    profile.ModelId = 0x80000000;
    profile.Ports[1].BluetoothName = "RC-5";
    profile.Ports[1].BluetoothPIN = "987654";
    profile.Search.Auto = true;
    profile.Radio.SetChannel(12);
    profile.TargetHeightData.SetHeight(2, 1.25);
    profile.SetLevelTolerance(3);
    profile.SetTolerance(CProfileT2::Distance, -0.02);
    profiles.AddProfile("Second"); // also stores the changes to the first profile
    save(profiles);
    const QByteArray saved = read();
    for (const char *line : {"EDMDistMax=10000.0000000000", "PrismOffsetApply=YES", "TotalStationProfile=2"})
        EXPECT_TRUE(saved.contains(line)) << line;
    EXPECT_FALSE(saved.contains("987654"));

    T2ProfileList loaded = loadProfiles();
    EXPECT_EQ(loaded.working().Name, "Second");
    EXPECT_EQ(loaded.stored()[0].ModelId, 0x80000000);
    EXPECT_EQ(loaded.stored()[0].ToleranceDistance, 0.02);
    EXPECT_EQ(loaded.stored()[0].Ports[1].BluetoothPIN, "987654");
    save(loaded);
    const auto withoutPins = [](const QByteArray &file) { return QString(file).remove(QRegularExpression("PIN=.*")); };
    EXPECT_EQ(withoutPins(read()), withoutPins(saved));
}

TEST_F(Profiles, ADeletedOneStaysAway)
{
    T2ProfileList profiles;
    for (const char *name : {"One", "Two", "Three"})
        profiles.AddProfile(name);
    save(profiles);
    profiles.DeleteProfile(1);
    IniStore settings; // as the program saves them: with all that the file has
    settings.config_setIniFileName(path);
    ASSERT_TRUE(settings.config_openIniFile() && settings.config_loadAllGroups());
    profiles.SaveSettings(settings, secrets);
    ASSERT_TRUE(settings.config_openIniFileForWrite() && settings.config_wrtAllGroupsToIniFile());
    ASSERT_FALSE(settings.config_closeFile());
    EXPECT_EQ(loadProfiles().names(), QStringList({"One", "Three"}));
}

TEST_F(Profiles, OldAndIncompleteGroupsKeepTheDefaults)
{
    write("[TOTALSTATION01]\nProfile=Old\nMake&Model=65552\nPort=3\nBaud=4800\nPort1Port=7\nLevelSecDiv=45\n"
          "LevelTolerance=7.5\nRadioConnection=12\nEDMDistMin=abc\n[TOTALSTATION02]\nProfile=B\n[TOTALSTATION04]"
          "\nProfile=D\n");
    const T2ProfileList profiles = loadProfiles();
    EXPECT_EQ(profiles.names(), QStringList({"Old", "B"}));
    const CProfileT2 &old = profiles.working();
    EXPECT_EQ(old.ModelId, model::FlexLine);
    EXPECT_EQ(old.Ports[0].Port, 3);
    EXPECT_EQ(old.Ports[0].DataBits, 8);
    EXPECT_EQ(old.EDMDistMax, 10000);
    EXPECT_EQ(old.PrismOffsetRL, 0);
    EXPECT_TRUE(old.PrismOffsetApply && !old.CheckLevel);
    EXPECT_EQ(old.GetLevelSecDiv(), 30);
    EXPECT_EQ(old.GetLevelToleranceIndex(), 6);
    EXPECT_EQ(old.Radio.GetConnection(), CRadio::OwnLink);
}

TEST_F(Profiles, AModelBringsItsLineAndHasItsConstantZeroed)
{
    const struct {
        const char *name;
        int baud, dataBits, stopBits, parity;
    } rows[] = {{"TPS Robot (GeoCOM)", 19200, 8, 1, 0}, {"Auto Trigger v1", 1200, 7, 1, 2},
        {"Elta R Series", 1200, 7, 2, 1}, {"AP-L1A", 1200, 7, 1, 2}, {"CX", 9600, 8, 1, 0}};
    T2 station({});
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto model = std::ranges::find(modelTable(), QString(row.name), &ModelRecord::name);
        station.GetProfile().PrismOffsetApply = false;
        ASSERT_TRUE(station.SelectModel(model::TpsRobot, true));
        ASSERT_TRUE(station.SelectModel(model->id, true));
        const SerialPortSettings &line = station.GetProfile().Ports[0];
        EXPECT_EQ(std::tuple(line.Baud, line.DataBits, line.StopBits, line.Parity),
            std::tuple(row.baud, row.dataBits, row.stopBits, row.parity));
        EXPECT_TRUE(station.GetProfile().PrismOffsetApply);
    }
    station.GetProfile().PrismOffsetApply = false; // switched off by the surveyor
    station.SelectModel(model::Srx, true);
    EXPECT_FALSE(station.GetProfile().PrismOffsetApply);
}

TEST_F(Profiles, TheDistanceToleranceIsMetresInAProjectInFeet)
{
    CSurveyUtility feet;
    feet.SetDistanceUnits(unit::UsFoot);
    EXPECT_EQ(CheckSetTolerances({}, 30, -30, 0.03, feet), QString());
    EXPECT_EQ(CheckSetTolerances({}, 31, 0, -0.04, feet).count(u'\n'), 2);
}

TEST_F(Targets, ComeBackAsSavedInUtf8)
{
    CTargetCollection targets;
    targets.SetDefaults();
    CTarget own;
    ASSERT_FALSE(own.SetName(" Prisme é & ж ", CTarget::maxTypedNameLength, &targets));
    own.SetFromLeicaConstant(-30);
    own.SetHeight(1.875);
    own.SetEDMMode(2);
    ASSERT_TRUE(targets.Add(own));
    targets.SetDefaults();
    EXPECT_EQ(targets.GetCount(), 19);
    ASSERT_FALSE(targets.Save(path));
    EXPECT_TRUE(read().contains("\t\t<Target Name=\"Prisme é &amp; ж\" Manufacturer=\"0\">\n\t\t\t<Type>0</Type>\n"));

    CTargetCollection loaded;
    ASSERT_TRUE(loaded.Load(path));
    EXPECT_NEAR(loaded.GetAt(18)->GetPrismConstant(), 4.4, 1e-9);
    loaded.GetAt(18)->SetPrismConstant(own.GetPrismConstant());
    EXPECT_EQ(loaded.all(), targets.all());
    EXPECT_TRUE(targets.Save(folder.filePath("no/such/folder")));
}

TEST_F(Targets, KeepFromWhereTheirConstantCounts)
{
    const QByteArray oldTarget = "<Target Name='Old'><PrismConstant>-30</PrismConstant></Target>";
    CTargetCollection targets = loadTargets(
        "<Target Name='New'><PrismConstant>-30</PrismConstant><ConstantZero>1</ConstantZero></Target>" + oldTarget);
    ASSERT_FALSE(targets.Save(path));
    CTargetCollection saved;
    ASSERT_TRUE(saved.Load(path));
    EXPECT_EQ(saved.all(), targets.all());
    EXPECT_NEAR(saved.GetAt(0)->withConstantFrom(CTarget::RoundPrism).GetPrismConstant(), 4.4, 1e-9);
    EXPECT_EQ(saved.GetAt(1)->withConstantFrom(CTarget::RoundPrism).GetPrismConstant(), -30)
        << "taken from the one before";
}

TEST_F(Targets, NothingCarriesOverOrReachesACommand)
{
    const auto targets = loadTargets(
        "<Target Name='Caf\xE9'><Type>2</Type><Height>2.5</Height><PrismConstant>-30</PrismConstant></Target>"
        "<Target Name='B'><EdmMode>20</EdmMode><CloneName>x&#10;y</CloneName></Target>"
        "<Target Name='a&#13;&#10;b'/><Target Name='C' Manufacturer='3'/><Target Name='B'/>");
    ASSERT_EQ(targets.GetCount(), 2);
    EXPECT_EQ(targets.GetAt(0)->GetName(), u"Café");
    CTarget plain;
    ASSERT_FALSE(plain.SetName("B"));
    plain.SetHeight(1.8);
    EXPECT_EQ(*targets.GetAt(1), plain);
}

TEST_F(Targets, OldFilesGetTheBuiltInOnesAnew)
{
    EXPECT_EQ(
        loadTargets("<Target Name='Mine' Manufacturer='0'/><Target Name='Old' Manufacturer='1'/>", "1.0").GetCount(),
        19);
    write(
        "\xEF\xBB\xBF<TargetCollection><Target Name='Foil' IsLeica='0'><Type>tape</Type></Target></TargetCollection>");
    CTargetCollection old;
    ASSERT_TRUE(old.Load(path));
    EXPECT_EQ(old.FindByName("FOIL")->GetReflectorKind(), CTarget::Tape);
}

TEST_F(Targets, AnUnreadableFileIsKeptAside)
{
    write("<TVSettings Version='1.1'><TargetCollection><Target Name='Mine'/>");
    CTargetCollection targets;
    EXPECT_TRUE(targets.loadOrSetDefaults(path));
    EXPECT_EQ(targets.GetCount(), 18);
    EXPECT_TRUE(QFile::exists(folder.filePath("targets_damaged.xml")));
    EXPECT_FALSE(targets.loadOrSetDefaults(path)); // the file is now missing, which is no failure
}

TEST_F(Targets, EveryProfileStaysOnItsTargetWhenAnotherIsDeleted)
{
    T2 station({});
    for (const char *name : {"A", "B"})
        station.targets().Add({name, "", CTarget::Prism, CTarget::UserDefined, 0, CTarget::UserTarget});
    for (const int target : {19, 18}) {
        station.profiles().AddProfile("P");
        station.SelectModel(model::Zoom20, true);
        station.SetCurrentTarget(T2::Foresight, target);
    }
    ASSERT_TRUE(station.RemoveTarget(18));
    EXPECT_EQ(station.GetCurrentTarget(T2::Foresight)->GetName(), "Circular Prism");
    station.profiles().SelectProfile(0);
    EXPECT_EQ(station.GetCurrentTarget(T2::Foresight)->GetName(), "B");
}

// Some makes call the mode for reflective tape "Reflector", and mark it as reflectorless.
TEST(EdmModes, ABareSurfaceIsNotMeasuredAsASheet)
{
    const CTarget bare("Wall", {}, CTarget::Reflectorless, CTarget::NoPrism, 0, CTarget::UserTarget);
    const CTarget tape("Sheet", {}, CTarget::Tape, CTarget::ReflectiveTape, 0, CTarget::UserTarget);
    int models = 0;
    for (const ModelRecord &model : modelTable()) {
        const auto names = [&model](QStringView start) {
            return std::ranges::any_of(model.edm,
                [start](const EDMEntry &mode) { return mode.command.exists() && mode.name.startsWith(start); });
        };
        if (!names(u"Reflector -"))
            continue;
        ++models;
        EXPECT_EQ(model.GetEDMModeName(bare.FindMatchingEDMMode(model)), "No Prism - Fine") << qPrintable(model.name);
        EXPECT_EQ(model.GetEDMModeName(tape.FindMatchingEDMMode(model)), "Reflector - Fine") << qPrintable(model.name);
        CTarget chosenBefore = bare;
        chosenBefore.SetEDMMode(tape.FindMatchingEDMMode(model));
        chosenBefore.CheckEDMMode(model);
        EXPECT_EQ(model.GetEDMModeName(chosenBefore.GetEDMMode()), "No Prism - Fine");
    }
    EXPECT_GE(models, 3);
}

TEST(EdmModes, AnInstrumentWithoutModesLeavesTheChosenOne)
{
    T2 station({});
    station.SelectModel(model::Robotic, true);
    station.GetCurrentTarget(T2::Foresight)->SetEDMMode(1);
    for (const ModelId id : {model::Manual, model::Robotic}) {
        station.SelectModel(id, false);
        station.SelectForModel();
    }
    EXPECT_EQ(station.GetEDMModeIndex(), 1);
}
