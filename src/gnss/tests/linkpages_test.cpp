#include "gnss/viewmodels/linkinfo.h"
#include "gnss/viewmodels/modempage.h"
#include "gnss/viewmodels/mountpointlist.h"
#include "units/surveyutility.h"
#include <gtest/gtest.h>

namespace {

void use(CGPSConfig &config, quint32 model, InstrumentKind mode, int link)
{
    config.Profile.GNSSModel = model;
    config.Profile.GNSSMode = mode;
    config.Profile.CorrectionMode = link;
    ASSERT_TRUE(config.LoadCurrentModel());
}

std::string editableGroups(ModemPage &page)
{
    QStringList titles;
    for (const ModemPage::Group &group : page.BuildTree()) {
        if (group.isEditable)
            titles += group.title;
    }
    return titles.join('|').toStdString();
}

} // namespace

TEST(ModemPage, OffersWhatLinkAndSourceNeed)
{
    CGPSConfig config;
    structProfileG2 &profile = config.Profile;
    ModemPage page(config);
    use(config, 0x10002, InstrumentKind::GnssRover, LinkInternet);
    EXPECT_EQ(editableGroups(page), "Port Options|Data Source|NTRIP caster");
    EXPECT_EQ(profile.InternetDataPort, 2); // the receiver cannot share its port, and COM1 is in use for it

    use(config, 0x10002, InstrumentKind::GnssRover, LinkModem);
    profile.Modem.MobileModel = 4;
    profile.Modem.MobileMode = SourceNetworkClient;
    EXPECT_EQ(editableGroups(page), "Modem|Data Source|Network server");
    profile.Network.NetworkIPAddress = "caster.example";
    EXPECT_TRUE(page.Validate());
    profile.Network.NetworkIPAddress = "172.16.254.1";
    EXPECT_FALSE(page.Validate());

    use(config, 0x10002, InstrumentKind::GnssReference, LinkModem);
    EXPECT_EQ(editableGroups(page), "Modem|Data Source|NTRIP caster");
    EXPECT_EQ(profile.Modem.MobileMode, SourceNtripServer);
}

// Otherwise the driver would report the link to a network server as ready, although nothing is connected.
TEST(ModemPage, AModemThatSpeaksOnlyNtripGetsNoNetworkServer)
{
    constexpr quint32 s82 = 0x30004, s86 = 0x30008;
    const auto sourcesOffered = [](CGPSConfig &config) {
        QStringList titles;
        for (const ModemPage::Group &group : ModemPage(config).BuildTree())
            titles += group.title;
        return titles.mid(titles.indexOf("Data Source") + 1).join('|').toStdString();
    };
    for (const quint32 model : {s82, s86}) {
        SCOPED_TRACE(model);
        CGPSConfig config;
        use(config, model, InstrumentKind::GnssRover, LinkModem);
        config.Profile.Modem.MobileMode = SourceNetworkClient; // stored earlier, or for another model
        config.NormaliseProfile(InstrumentKind::GnssRover);
        EXPECT_EQ(config.Profile.correctionSource(), SourceNtripClient);
        EXPECT_EQ(sourcesOffered(config), "NTRIP caster");
        use(config, model, InstrumentKind::GnssRover, LinkInternet);
        EXPECT_EQ(sourcesOffered(config), "Network server|NTRIP caster");
    }
}

// Codes, addresses and passwords from manufacturers and services apply to all profiles.
TEST(ModemPage, HasWhatMakersAndNetworksGaveTheSurveyor)
{
    constexpr quint32 s82 = 0x30004, gs14 = 0x100100, aps3 = 0x10001;
    const struct {
        quint32 model;
        InstrumentKind mode;
        int link, source;
        QString CorrectionServices::*value;
    } rows[] = {
        {s82, InstrumentKind::GnssRover, LinkModem, SourceNtripClient, &CorrectionServices::SouthModemCode},
        {gs14, InstrumentKind::GnssRover, LinkInternet, SourceNtripClient, &CorrectionServices::DataSocketAddress},
        {aps3, InstrumentKind::GnssRover, LinkModem, SourcePentax, &CorrectionServices::ServiceUsername},
        {aps3, InstrumentKind::GnssRover, LinkModem, SourcePentax, &CorrectionServices::ServicePassword},
        {aps3, InstrumentKind::GnssReference, LinkModem, SourcePentax, &CorrectionServices::ServiceCasterPassword},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.model);
        CGPSConfig config;
        use(config, row.model, row.mode, row.link);
        config.Model.MobileModes |= row.source;
        config.Profile.Modem.MobileMode = row.source;
        int found = 0;
        for (const ModemPage::Group &group : ModemPage(config).BuildTree())
            found += group.isEditable
                && std::ranges::count(
                    group.rows, ModemPage::Value(&(config.Services.*row.value)), &ModemPage::Row::value);
        EXPECT_EQ(found, 1);
    }
}

TEST(ModemPage, AnotherCasterHasOtherMountpoints)
{
    CGPSConfig config;
    structNtripG2 &caster = config.Profile.Ntrip;
    caster = {"here", 2101, "me", "", "VRS"};
    ModemPage page(config);
    page.SetText(caster.NTRIPIPAddress, "here");
    EXPECT_TRUE(page.SetPort(caster.NTRIPPort, "2101"));
    EXPECT_FALSE(page.SetPort(caster.NTRIPPort, "70000"));
    EXPECT_EQ(caster.NTRIPCasterMountpoint, "VRS");
    EXPECT_TRUE(page.SetPort(caster.NTRIPPort, "2102"));
    EXPECT_EQ(caster.NTRIPCasterMountpoint, "");
}

TEST(LinkInfo, PutsEachValueBesideItsLabel)
{
    G2Data data;
    data.Radio.Readings = {450125000, 12500, -110, -70, 1000};
    data.LBand.LicenseEnd = QDateTime(QDate(1998, 12, 31), QTime(0, 0));
    const auto shown = [&data](int kind, int fields) {
        G2DriverState state;
        state.LinkInfoFields = fields;
        QStringList lines;
        for (const LinkInfoSection &section : linkInfo(kind, data, state, {}, CSurveyUtility())) {
            lines += section.heading;
            for (const auto &[label, value] : section.rows)
                lines += label + '=' + value;
        }
        return lines.join('|');
    };
    EXPECT_EQ(shown(LinkRadio, 0x4).toStdString(), "Corrections|Age=Unknown");
    EXPECT_EQ(shown(LinkSbas, 0x40).toStdString(), "Reference station");
    EXPECT_EQ(shown(LinkRadio, 0x1C00).toStdString(),
        "Radio|Frequency=450.12500 MHz|Channel spacing=12.50 kHz|Signal level=-70 dBm");
    EXPECT_TRUE(shown(LinkLBand, 0).startsWith("|Frequency=Auto|"));
    EXPECT_TRUE(shown(LinkStarFire, 0).contains("|Ends=Unknown|"));
}

TEST(MountpointList, ShowsAndSearches)
{
    G2DataNTRIPSourcetable table;
    for (const char *name : {"NORTH", "SOUTH"}) {
        G2DataNTRIPMountpoint entry;
        entry.Mountpoint = name;
        entry.Longitude = -13.5;
        entry.Authentication = "D";
        table.AddMountpoint(entry);
    }
    const CSurveyUtility units;
    MountpointList list(units);
    list.FillSourceTable(table);
    list.search("sou");
    ASSERT_EQ(list.rowCount(), 1);
    EXPECT_EQ(list.at(0)->Mountpoint, "SOUTH");
    EXPECT_EQ(list.rowOf("NORTH"), -1);
    const auto cell = [&list](int column) { return list.index(0, column).data().toString(); };
    EXPECT_EQ(cell(8), "");
    EXPECT_TRUE(cell(9).contains("13°30") && cell(9).contains('W')) << cell(9).toStdString();
    EXPECT_EQ(cell(14), "Digest");
}
