#include "gnss/base/baseposition.h"
#include "gnss/services/lbandrows.h"
#include "gnss/services/radiorows.h"
#include <gtest/gtest.h>

namespace {

ReceiverSettingRow rowOf(const SettingGroups &groups, const QString &label)
{
    for (const SettingGroup &group : groups) {
        for (const ReceiverSettingRow &row : group.rows)
            if (row.label == label)
                return row;
    }
    return ReceiverSettingRow{}.shownIf(false);
}

QString chosenText(const ReceiverSettingRow &row)
{
    return row.choices.selected < 0 ? QString() : row.choices.choices[size_t(row.choices.selected)].text;
}

TEST(RadioPage, ANarrowChannelEndsTheProtocolThatNeedsAWideOneAndTheBandIsKept)
{
    CGPSConfig config;
    config.Profile.Radio.RadioModel = RadioNetwork;
    config.Profile.CorrectionPort.Port = 2;
    RadioPage page(config, LinkRadio);
    page.radio.Bandwidths.Set(25000);
    page.radio.Protocols.Set(3);
    EXPECT_EQ(chosenText(rowOf(page.rows(), "Protocol")), "TRIMTALK GMSK");
    rowOf(page.rows(), "Channel Spacing").choose(12500);
    EXPECT_EQ(chosenText(rowOf(page.rows(), "Protocol")), "Satel 3AS");
    EXPECT_EQ(rowOf(page.rows(), "Protocol").choices.choices.size(), 3u);

    EXPECT_FALSE(rowOf(page.rows(), "Frequency").enter("450.125 MHz"));
    for (const char *wrong : {"399.9", "473.01", "", "MHz", "45 0"})
        EXPECT_TRUE(rowOf(page.rows(), "Frequency").enter(wrong)) << wrong;
    EXPECT_EQ(page.radio.Frequency, 450'125'000);
    EXPECT_EQ(config.Profile.Radio.RadioFrequency, 450.125);
}

// A profile has its radio's frequency in megahertz, but lists have hertz or numbers of beams.
TEST(RadioPage, ABeamIsNoFrequencyForARadio)
{
    CGPSConfig config;
    config.Profile.Radio.RadioFrequency = 450.125;
    for (const int link : {LinkLBand, LinkPrecise}) {
        RadioPage page(config, link);
        const ReceiverSettingRow beams = rowOf(page.rows(), "Frequency");
        beams.choose(beams.choices.choices.back().data);
        EXPECT_EQ(page.radio.Frequency, beams.choices.choices.back().data);
    }
    EXPECT_EQ(rowOf(RadioPage(config, LinkCdgps).rows(), "Frequency").text, "450.1250 MHz");
}

TEST(RadioPage, RowsKeepTheirPlacesWhateverIsChosen)
{
    for (int model = RadioSoh; model <= RadioAdl; model *= 2) {
        SCOPED_TRACE(model);
        CGPSConfig config;
        config.Profile.Radio.RadioModel = model;
        RadioPage page(config, LinkRadio);
        page.radio.Channels = page.radio.Protocols = radiolists::numbers(11, 13);
        const std::function<SettingGroups()> ways[]
            = {[&] { return page.rows(); }, [&] { return radioDialogRows(config.Profile, page.radio); }};
        for (const auto &rows : ways) {
            const std::vector<ReceiverSettingRow> first = rows().front().rows;
            for (const ReceiverSettingRow &row : first) {
                if (!row.choices.choices.empty())
                    row.choose(row.choices.choices.back().data);
                EXPECT_EQ(rows().front().rows.size(), first.size());
            }
        }
    }
}

TEST(LBandPage, ABeamCarriesItsRateAndAnUnlistedOneIsKept)
{
    structProfileG2 profile;
    profile.GNSSModel = 0x800008;
    CorrectionServices services;
    const CSurveyUtility units;
    LBandPage page(profile, services, units);
    page.settings.AddBeam("PORL", 1539952500, 600, {});
    page.settings.SelectedBeam = 1535125000;
    page.settings.AssignValues[0] = 1200;
    EXPECT_EQ(chosenText(rowOf(page.rows(), "Frequency (MHz)")), "User Defined");
    EXPECT_EQ(rowOf(page.rows(), "User Frequency (MHz)").text, "1535.1250");
    rowOf(page.rows(), "Frequency (MHz)").choose(1539952501);
    EXPECT_EQ(page.settings.SelectedBeam, 1539952500);
    EXPECT_EQ(page.settings.AssignValues[0], 600);
    EXPECT_FALSE(rowOf(page.rows(), "Data Rate").isShown);
}

TEST(LBandPage, AFixedDatumLeavesTheSurveyorsOwnAlone)
{
    structProfileG2 profile;
    profile.GNSSModel = 0x20000001;
    CorrectionServices services;
    const CSurveyUtility units;
    LBandPage page(profile, services, units);
    const auto shift = [&] { return rowOf(page.rows(), "Shift X (mm)"); };
    EXPECT_FALSE(shift().isShown);
    rowOf(page.rows(), "Datum").choose(2);
    EXPECT_FALSE(shift().enter("12.5"));
    rowOf(page.rows(), "Datum").choose(4);
    EXPECT_EQ(shift().text, "-45.9100");
    EXPECT_TRUE(shift().isLocked);
    EXPECT_EQ(profile.LBand.LBandDatumTransX, 0.0125);
    profile.LBand.LBandChannelSelection = 1;
    profile.LBand.LBandUserDefSatID = 700;
    EXPECT_TRUE(page.check());
    EXPECT_FALSE(rowOf(page.rows(), "Primary Caster").enter(" caster.example:2101 "));
    EXPECT_EQ(services.StarFirePrimaryCaster, "caster.example:2101");
}

TEST(BasePosition, TheMeanHoldsAtTheDateLineAndTakesNoPoorEpoch)
{
    BaseAverage average({});
    G2Data epoch;
    epoch.Position.SolutionType = SOLUTION_AUTONOMOUS;
    epoch.Position.IsMeasured = true;
    epoch.Satellites.SatellitesUsed = 8;
    epoch.Satellites.PDOP = 2;
    for (const double longitude : {179.99999, -179.99997}) {
        epoch.Position.Geodetic = {-16.8, longitude, 50};
        EXPECT_EQ(average.take(epoch), "");
    }
    epoch.Position.SolutionType = SOLUTION_MANUAL; // a base that still reports the position of its previous set-up
    EXPECT_NE(average.take(epoch), "");
    EXPECT_NEAR(average.mean().longitude, -179.99999, 1e-10);
    EXPECT_FALSE(misfitOf(average.mean(), epoch));
}

} // namespace
