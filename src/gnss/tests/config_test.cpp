#include "foundation/files/inistore.h"
#include "gnss/data/g2data.h"
#include "gnss/profile/g2config.h"
#include "gnss/profile/profilesettings.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <numeric>

namespace {

/// Writes the settings and returns them as the next start of the program reads them.
IniStore reopened(IniStore &settings, const QString &path)
{
    settings.config_setIniFileName(path);
    EXPECT_TRUE(settings.config_openIniFileForWrite());
    EXPECT_TRUE(settings.config_wrtAllGroupsToIniFile());
    EXPECT_FALSE(settings.config_closeFile());
    IniStore read;
    read.config_setIniFileName(path);
    EXPECT_TRUE(read.config_openIniFile());
    EXPECT_TRUE(read.config_loadAllGroups());
    return read;
}

} // namespace

TEST(ReceiverModels, TheTableIsWhole)
{
    std::vector<ReceiverModelRecord> models = ReceiverModelTable();
    // Drops copies of other rows, so that only original rows count.
    std::erase_if(models, [](const auto &model) { return model.LikeModel != 0; });
    ASSERT_EQ(models.size(), 58u);
    const auto sum = [&models](auto field) {
        return std::accumulate(models.begin(), models.end(), 0LL,
            [field](long long total, const auto &model) { return total + (model.*field); });
    };
    using R = ReceiverModelRecord;
    EXPECT_EQ(sum(&R::ModelCode), 27170177663);
    const struct {
        const char *name;
        int R::*field;
        long long sum;
    } columns[] = {
        {"Modes", &R::Modes, 1032},
        {"AutoBaud", &R::AutoBaud, 345600},
        {"OutputRates", &R::OutputRates, 3},
        {"LinkModes", &R::LinkModes, 39712},
        {"RadioPorts", &R::RadioPorts, 321},
        {"InternalRadioPorts", &R::InternalRadioPorts, 960},
        {"ModemPorts", &R::ModemPorts, 713},
        {"InternetPorts", &R::InternetPorts, 151},
        {"ExternalPorts", &R::ExternalPorts, 280},
        {"CorrectionFormats", &R::CorrectionFormats, 35384},
        {"Rtcm2Contents", &R::Rtcm2Contents, 264},
        {"RadioModels", &R::RadioModels, 410325681},
        {"RadioPortModels", &R::RadioPortModels, 41059155},
        {"ModemModels", &R::ModemModels, 157},
        {"MobileModes", &R::MobileModes, 597},
        {"ModemPageOptions", &R::ModemPageOptions, 4071},
        {"InternetModes", &R::InternetModes, 457},
        {"RawFormats", &R::RawFormats, 36},
        {"LogRates", &R::LogRates, 64704},
        {"LogFileNameLength", &R::LogFileNameLength, 638},
        {"SolutionTypes", &R::SolutionTypes, 2019504},
        {"ElevationMaskOption", &R::ElevationMaskOption, 54},
        {"RoverReferenceId", &R::RoverReferenceId, 48},
        {"BaseReferenceId", &R::BaseReferenceId, 56},
        {"TaskMenuExtra", &R::TaskMenuExtra, 24},
    };
    for (const auto &column : columns)
        EXPECT_EQ(sum(column.field), column.sum) << column.name;

    const ReceiverModelRecord *last = findReceiverModel(0x80100001);
    ASSERT_TRUE(last);
    EXPECT_EQ(last->Name, "K200");
    EXPECT_EQ(last->PortNames[2], "Internal Device");
    EXPECT_EQ(last->BaudOptions.size(), 32);
    EXPECT_EQ(findReceiverModel(0x20000001)->InfoLabels[23], "Network RTK");
    EXPECT_EQ(findReceiverModel(0x20000001)->SolutionNames[2], "StarFire Single");
    EXPECT_EQ(findReceiverModel(0x100200), nullptr);
    EXPECT_EQ(receiverMakers().size(), 24u);
    for (const ReceiverModelRecord &model : models) {
        const auto maker = std::find_if(receiverMakers().begin(), receiverMakers().end(),
            [&model](const auto &known) { return known.Code == CGPSConfig::GetManufacturerCode(model.ModelCode); });
        ASSERT_NE(maker, receiverMakers().end());
        EXPECT_EQ(maker->Name, model.Maker) << model.Name.toStdString();
    }
}

TEST(Antennas, TheCatalogueIsWhole)
{
    const G2AntennaList antennas;
    ASSERT_EQ(antennas.GetCount(), 83);
    int codes = 0, known = 0;
    for (int i = 0; i < 83; ++i) {
        EXPECT_EQ(antennas.GetAt(i)->Id, 100 + i);
        EXPECT_EQ(antennas.GetAt(i)->NgsRecord.size(), 80) << i;
        codes += !antennas.GetAt(i)->NgsRecord.trimmed().isEmpty();
        known += antennas.GetAt(i)->HasKnownDimensions;
    }
    EXPECT_EQ(codes, 56);
    EXPECT_EQ(known, 39);
    for (const ReceiverModelRecord &model : ReceiverModelTable())
        for (const int id : model.AntennaIds)
            EXPECT_TRUE(id == 0 || antennas.FindById(id)) << model.Name.toStdString();
}

TEST(Antennas, SlantHeightsAreReduced)
{
    const struct {
        const char *name;
        int antenna, point;
        double height, toReference, toPhaseCentre;
    } rows[] = {
        {"slant to an edge", 101, 1, 1.5, 1.436757, 1.550257},
        {"hook on the axis", 122, 0, 1.0, 1.360, 1.425},
        {"shorter than the radius", 138, 0, 0.05, 0, 0},
        {"the surveyor's own", 100, 0, 2.0, 1.970, 2.030},
    };
    CGPSConfig config;
    config.Profile.Antenna.AntUser0APCL1 = 60;
    config.Profile.Antenna.AntUser0OffsetVert = -30;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        config.Profile.Antenna.AntModel = row.antenna;
        config.Profile.Antenna.AntModelOffset = row.point;
        config.Profile.Antenna.AntHeight = row.height;
        EXPECT_EQ(config.GetAntennaHeight(HeightAsMeasured), row.height);
        EXPECT_NEAR(config.GetAntennaHeight(HeightToReferencePoint), row.toReference, 1e-6);
        EXPECT_NEAR(config.GetAntennaHeight(HeightToPhaseCentre), row.toPhaseCentre, 1e-6);
    }
    config.Profile.Antenna.AntModelOffset = 3;
    EXPECT_EQ(config.GetAntennaHeight(HeightAsMeasured), 0);
}

TEST(Antennas, AHeightOfZeroIsSeenOnceForEachProfile)
{
    CGPSConfig config;
    structProfileG2 &profile = config.Profile;
    profile.Antenna.AntModel = 144;
    EXPECT_TRUE(config.NeedsAntennaCheck());
    config.ConfirmAntenna();
    EXPECT_FALSE(config.NeedsAntennaCheck());
    profile.GNSSProfile = "Second";
    EXPECT_TRUE(config.NeedsAntennaCheck());
    profile.Antenna.AntHeight = 2;
    EXPECT_FALSE(config.NeedsAntennaCheck());
    profile.Antenna.AntHeight = -2;
    EXPECT_TRUE(config.NeedsAntennaCheck());
}

TEST(Profiles, SurviveTheSettingsFile)
{
    QTemporaryDir folder;
    CGPSConfig written;
    written.ResetProfile();
    // Give every setting a different value.
    int counter = 3;
    structProfileG2 &profile = written.Profile;
    visitProfileSettings(profile, [&counter](const QString &, auto &value) {
        ++counter;
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, QString>)
            value = QStringLiteral("text %1").arg(counter);
        else if constexpr (std::is_same_v<std::decay_t<decltype(value)>, bool>)
            value = counter % 2;
        else if constexpr (std::is_same_v<std::decay_t<decltype(value)>, double>)
            value = counter + 0.125;
        else
            value = std::decay_t<decltype(value)>(counter);
    });
    EXPECT_EQ(counter, 180);
    profile.GNSSModel = 0x80010002; // needs all 32 bits
    profile.LBand.LBandBeamFrequency = 1535137500;
    profile.Tolerance = 1;
    written.AddProfile("Büro", InstrumentKind::GnssRover);

    IniStore out;
    EXPECT_EQ(written.SaveProfiles(out, InstrumentKind::GnssRover), InstrumentKind::GnssRover);
    IniStore in = reopened(out, folder.filePath("Tarvesta.ini"));
    CGPSConfig read;
    EXPECT_EQ(read.LoadProfiles(in), InstrumentKind::GnssRover);
    ASSERT_EQ(read.GetCount(), 1);
    EXPECT_EQ(read.GetSelected(InstrumentKind::GnssRover), 0);
    QStringList before, after;
    const auto list = [](QStringList &lines) {
        return [&lines](const QString &key, const auto &value) {
            if constexpr (std::is_enum_v<std::decay_t<decltype(value)>>)
                lines += key + QStringLiteral("=%1").arg(int(value));
            else
                lines += key + QStringLiteral("=%1").arg(value);
        };
    };
    visitProfileSettings(written.GetAt(0), list(before));
    visitProfileSettings(read.GetAt(0), list(after));
    EXPECT_EQ(before, after);
    EXPECT_EQ(read.Model.Name, "Zenith25");
}

TEST(Profiles, DeletedOnesStayAwayWithTheirPasswords)
{
    CGPSConfig config;
    config.AddProfile("One", InstrumentKind::GnssRover);
    config.Profile.Ntrip.NTRIPPassword = "secret";
    config.AddProfile("Two", InstrumentKind::GnssRover);
    QTemporaryDir folder;
    const QString path = folder.filePath("Tarvesta.ini");
    IniStore first;
    config.SaveProfiles(first, InstrumentKind::GnssRover);
    IniStore second = reopened(first, path);
    config.SelectProfile(0);
    config.DeleteProfile(1);
    config.SaveProfiles(second, InstrumentKind::GnssRover);
    IniStore third = reopened(second, path);
    CGPSConfig read;
    read.LoadProfiles(third);
    ASSERT_EQ(read.GetCount(), 1);
    EXPECT_EQ(read.GetAt(0).GNSSProfile, "One");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_FALSE(file.readAll().contains("secret"));
}

TEST(Profiles, ADeletedOneTakesNoOtherWithIt)
{
    CGPSConfig config;
    const auto add = [&config](const char *name, InstrumentKind mode, double antennaHeight) {
        config.Profile.Antenna.AntHeight = antennaHeight;
        config.AddProfile(name, mode);
    };
    add("Other", InstrumentKind::GnssRover, 1);
    add("Site", InstrumentKind::GnssRover, 2);
    add("Site", InstrumentKind::GnssReference, 3);
    add("Site", InstrumentKind::GnssRover, 4); // two profiles with one name, which only old files have
    config.SelectProfile(1);
    config.DeleteProfile(1);
    config.StoreCurrentProfile();
    ASSERT_EQ(config.GetCount(), 3);
    EXPECT_EQ(config.GetAt(1).GNSSMode, InstrumentKind::GnssReference);
    for (const auto &[index, height] : {std::pair(0, 1.0), {1, 3.0}, {2, 4.0}})
        EXPECT_EQ(config.GetAt(index).Antenna.AntHeight, height);
}

TEST(Profiles, OldAndDamagedFilesKeepTheDefaults)
{
    IniStore settings;
    settings.config_setItemIntValue("INSTRUMENT", "Type", 4);
    settings.config_setItemIntValue("INSTRUMENT", "GNSSProfileRov", 3);
    settings.config_setItemValue("GNSS01", "GNSSProfile", "Demo");
    settings.config_setItemIntValue("GNSS01", "GNSSMode", 32);
    settings.config_setItemValue("GNSS03", "GNSSProfile", "After a gap");
    settings.config_setItemIntValue("GNSS03", "GNSSMode", 4);
    settings.config_setItemIntValue("GNSS03", "Tolerance2PPTime6SV", 0);
    settings.config_setItemValue("GNSS03", "InternetAPN", "old");
    settings.config_setItemValue("GNSS03", "GSMAPN", "new");
    QTemporaryDir folder;
    IniStore old = reopened(settings, folder.filePath("Tarvesta.ini"));
    CGPSConfig config;
    EXPECT_EQ(config.LoadProfiles(old), InstrumentKind::GnssRover);
    ASSERT_EQ(config.GetCount(), 2);
    EXPECT_EQ(config.GetSelected(InstrumentKind::GnssRover), 1);
    EXPECT_EQ(config.GetSelected(InstrumentKind::GnssReference), -1);
    const structProfileG2 &profile = config.GetAt(1);
    EXPECT_EQ(profile.GNSSModel, 0x400001u);
    EXPECT_EQ(profile.Tolerances[1].PPTime6SV, 20);
    EXPECT_EQ(profile.Tolerances[0].PDOP, 4.0);
    EXPECT_TRUE(profile.AutoRecord.AutoRecordMode);
    EXPECT_EQ(profile.Reference.ReferenceLatitude, 0);
    EXPECT_EQ(profile.Gsm.GSMAPN, "new"); // the old keys only count if all three are set

    CGPSConfig empty;
    IniStore fresh;
    EXPECT_EQ(empty.SaveProfiles(fresh, InstrumentKind::GnssRover, 1), InstrumentKind::None);
    ASSERT_EQ(empty.GetCount(), 4);
    EXPECT_EQ(empty.GetAt(1).GNSSProfile, "Internal GNSS");
    EXPECT_EQ(empty.GetAt(1).Tolerances[2].Solution, SOLUTION_DGPS);
    EXPECT_EQ(empty.GetAt(2).Tolerances[2].Solution, SOLUTION_FIXED);
    const ChoiceList rovers = empty.FillProfileCombo(InstrumentKind::GnssRover);
    ASSERT_EQ(rovers.choices.size(), 2u);
    EXPECT_EQ(rovers.selected, 0);
    EXPECT_EQ(empty.Profile.GNSSProfile, "Internal GNSS");
}

TEST(Profiles, AgreeWithWhatTheReceiverCanDo)
{
    CGPSConfig config;
    const auto normalised = [&config](auto change) {
        config.ResetProfile();
        config.Profile.GNSSMode = InstrumentKind::GnssRover;
        config.Profile.GNSSModel = 0x80080001;
        config.LoadCurrentModel();
        change(config.Profile, config.Model);
        config.NormaliseProfile(InstrumentKind::GnssRover);
        return config.Profile;
    };
    using P = structProfileG2;
    using M = ReceiverModelRecord;
    const struct {
        int types;
        InstrumentKind mode;
        int solution;
    } solutions[] = {
        {0x68, InstrumentKind::GnssRover, 32},
        {0x28, InstrumentKind::GnssRover, 32},
        {0x8, InstrumentKind::GnssRover, 8},
        {0x8868, InstrumentKind::GnssRover, 0x8000},
        {0x868, InstrumentKind::GnssRover, 2048},
        {0x8868, InstrumentKind::GnssReference, 8},
    };
    for (const auto &row : solutions)
        EXPECT_EQ(normalised([&row](P &p, M &m) {
            m.SolutionTypes = row.types;
            p.GNSSMode = row.mode;
        })
                      .Tolerances[2]
                      .Solution,
            row.solution);
    EXPECT_EQ(normalised([](P &p, M &) { p.Antenna.AntModel = 100; }).Antenna.AntModel, 100);
    EXPECT_EQ(normalised([](P &p, M &) {
        p.Antenna.AntModel = 144;
        p.Antenna.AntModelOffset = 1;
    }).Antenna.AntModel,
        179);
    EXPECT_EQ(normalised([](P &p, M &) {
        p.CorrectionMode = LinkRadio;
        p.Radio.RadioModel = 0x10;
    }).CorrectionMode,
        1);
    EXPECT_EQ(normalised([](P &p, M &) {
        p.CorrectionMode = LinkRadio;
        p.Radio.RadioModel = 0x800000;
    }).CorrectionMode,
        4);
    EXPECT_EQ(normalised([](P &p, M &m) {
        p.Modem.MobileMode = SourceNtripServer;
        m.MobileModes = 0xC;
    }).Modem.MobileMode,
        8);
    EXPECT_EQ(normalised([](P &p, M &m) {
        p.Modem.MobileMode = SourceNtripServer;
        m.MobileModes = 1;
    }).Modem.MobileMode,
        1);
    EXPECT_EQ(normalised([](P &p, M &m) {
        p.GNSSPort = 7;
        m.PortOptions = "0011000000";
    }).GNSSPort,
        2);
    // Without raw data, only the real-time average can complete a point.
    for (const int rawFormats : {0, 1})
        EXPECT_EQ(normalised([rawFormats](P &p, M &m) {
            p.activeTolerance().RealTime = false;
            p.activeTolerance().PostProcess = true;
            m.RawFormats = rawFormats;
        })
                      .activeTolerance()
                      .RealTime,
            rawFormats == 0);
}

TEST(Profiles, OfferWhatFitsTheirMode)
{
    CGPSConfig config;
    const auto texts = [](const ChoiceList &list) {
        QStringList texts;
        for (const auto &choice : list.choices)
            texts += choice.text;
        return texts;
    };
    config.Profile.GNSSMode = InstrumentKind::GnssReference;
    EXPECT_FALSE(texts(config.FillManufacturerCombo()).contains("NMEA"));
    EXPECT_TRUE(texts(config.FillModelCombo(0x100000)).contains("GPS1200"));
    EXPECT_FALSE(texts(config.FillModelCombo(0x100000)).contains("GPS900")); // it can only be a rover
    config.SetViewDebug(true);
    EXPECT_EQ(texts(config.FillModelCombo(0x400000)), QStringList{"Basic"});

    config.Model.CorrectionFormats = 0x1007;
    EXPECT_EQ(texts(config.FillCorrectionFormats()), (QStringList{"RTCM 2", "RTCM 3", "CMR", "sCMRx"}));
    config.Profile.GNSSMode = InstrumentKind::GnssRover;
    EXPECT_EQ(texts(config.FillCorrectionFormats()), (QStringList{"RTCM 2", "RTCM 3", "CMR/CMR+/sCMRx"}));
    EXPECT_EQ(CGPSConfig::PortIndexToBit(9), 1024);
    EXPECT_EQ(CGPSConfig::PortIndexToBit(10), 1);
    EXPECT_TRUE(CGPSConfig::IsOptionSet("1111000000", 3));
    EXPECT_FALSE(CGPSConfig::IsOptionSet("11", 5));
}

TEST(Profiles, TolerancesAreNotedWhenTheyChange)
{
    CSurveyUtility units;
    CGPSConfig config;
    config.Profile.Tolerance = 2;
    config.Profile.Reference.ReferenceID = 7;
    EXPECT_EQ(config.GetToleranceText(units).join('\n').toStdString(),
        "GNSS Profile Tolerance RT: Obs=5,Solution=RTK "
        "fixed,Elev=10,PDOP=4.0,SVs=5,RefID=0007,StdDevH=0.030m,StdDevV=0.030m\n"
        "GNSS Profile Tolerance PP: Not Active");
    config.Profile.activeTolerance().PostProcess = true;
    EXPECT_EQ(config.GetToleranceText(units).last(),
        "GNSS Profile Tolerance PP: "
        "Usage=Always,TimeLessThan5SV=30,TimeLessThan6SV=25,TimeLessThan7SV=20,TimeLessThan8SV=15,"
        "Time8OrMoreSV=10");
}

TEST(Profiles, KeepNoSecretInTheClear)
{
    QTemporaryDir folder;
    IniStore settings;
    CGPSConfig written;
    written.Key = SecretKey(folder.filePath("key"));
    structProfileG2 &profile = written.Profile;
    profile.ReceiverPort.BluetoothPIN = profile.Gsm.GSMPIN = profile.Gsm.GSMPUK = "sesame1";
    profile.Gsm.GSMPassword = profile.Ntrip.NTRIPPassword = profile.Network.NetworkPassword = "sesame2";
    written.Services.ServicePassword = written.Services.ServiceCasterPassword = written.Services.SouthModemCode
        = "sesame3";
    written.AddProfile("Rover", InstrumentKind::GnssRover);
    settings.config_setItemValue("GNSS01", "InternetPassword", "sesame4");
    written.SaveProfiles(settings, InstrumentKind::GnssRover);
    settings.config_setItemValue("GNSS01", "GSMPUK", "plain");
    QFile file(folder.filePath("settings.ini"));
    IniStore stored = reopened(settings, file.fileName());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray text = file.readAll().replace('\0', "");
    EXPECT_TRUE(text.contains("NTRIPPassword="));
    EXPECT_FALSE(text.contains("sesame"));

    const auto load = [&](const char *keyFile) {
        CGPSConfig read;
        read.Key = SecretKey(folder.filePath(keyFile));
        read.LoadProfiles(stored);
        return QStringList{read.Profile.Ntrip.NTRIPPassword, read.Services.ServicePassword, read.Profile.Gsm.GSMPUK};
    };
    EXPECT_EQ(load("key"), QStringList({"sesame2", "sesame3", "plain"}));
    EXPECT_EQ(load("lost"), QStringList({"", "", "plain"}));
}

TEST(Antennas, ASlantHeightIsNoShorterThanTheRadius)
{
    CGPSConfig config;
    config.Profile.Antenna.AntModel = userDefinedAntenna;
    config.Profile.Antenna.AntUser0OffsetHorz = 100;
    EXPECT_TRUE(config.CheckAntennaHeight(0.09, CSurveyUtility()));
    EXPECT_FALSE(config.CheckAntennaHeight(1.8, CSurveyUtility()));
}
