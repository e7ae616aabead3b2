#include "gnss/services/lbandrows.h"

#include "foundation/text.h"
#include "gnss/data/receivermodel.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include "text_gnss_services.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

using namespace settingrows;

namespace {

enum DatumMode { DatumAsBroadcast = 0, DatumOwn = 2, DatumNad83 = 3, DatumGda94 = 4 };
constexpr int automatic = 0, userDefined = 1; // choices in the lists of satellites and frequencies
constexpr int lowestSatellite = 320, highestSatellite = 680;
constexpr int lowestFrequency = 15000000, highestFrequency = 16000000;
constexpr int omniStarStations = 6;
const QString overIp = QStringLiteral("StarFire Over IP");

/// The values of a datum shift. `factor` converts the profile's value to the one shown; the values for NAD83 and GDA94
/// are those shown.
constexpr struct {
    int label;
    double structLBandG2::*own;
    double factor, nad83, gda94;
} datumValues[] = {
    {text::LBandShiftX, &structLBandG2::LBandDatumTransX, 1000, 995.6, -45.91},
    {text::LBandShiftY, &structLBandG2::LBandDatumTransY, 1000, -1901.3, -29.85},
    {text::LBandShiftZ, &structLBandG2::LBandDatumTransZ, 1000, -521.4, -20.37},
    {text::LBandRotationX, &structLBandG2::LBandDatumTransRx, 1000, 25.915, -1.6705},
    {text::LBandRotationY, &structLBandG2::LBandDatumTransRy, 1000, 9.426, 0.4594},
    {text::LBandRotationZ, &structLBandG2::LBandDatumTransRz, 1000, 11.599, 1.9356},
    {text::LBandScale, &structLBandG2::LBandDatumTransScale, 1, 0.615, 7.07},
    {text::LBandShiftRateX, &structLBandG2::LBandDatumTransXRate, 1, 0.7, -4.66},
    {text::LBandShiftRateY, &structLBandG2::LBandDatumTransYRate, 1, -0.7, 3.55},
    {text::LBandShiftRateZ, &structLBandG2::LBandDatumTransZRate, 1, 0.5, 11.24},
    {text::LBandRotationRateX, &structLBandG2::LBandDatumTransRxRate, 1000, 0.067, 1.7454},
    {text::LBandRotationRateY, &structLBandG2::LBandDatumTransRyRate, 1000, -0.757, 1.4868},
    {text::LBandRotationRateZ, &structLBandG2::LBandDatumTransRzRate, 1000, -0.051, 1.224},
    {text::LBandScaleRate, &structLBandG2::LBandDatumTransScaleRate, 1, -0.182, 0.249},
};
constexpr int valuesBeforeYear = 7;

ReceiverSettingRow yesOrNo(const QString &label, int &setting)
{
    return list(label, {{CLoadStr(text::LBandYes), 1}, {CLoadStr(text::LBandNo), 0}}, setting);
}

/// A row for a caster's address: HOST or HOST:PORT.
ReceiverSettingRow caster(int label, QString &address)
{
    const auto take = [&address](const QString &typed) {
        address = typed.trimmed();
        return std::nullopt;
    };
    return {.label = CLoadStr(label), .text = address, .enter = take};
}

ReceiverSettingRow casterState(int isAvailable)
{
    return {CLoadStr(text::LBandCasterState),
        CLoadStr(isAvailable == 1 ? text::LBandCasterAvailable : text::LBandCasterUnavailable)};
}

} // namespace

LBandPage::Family LBandPage::family() const
{
    for (const auto &[trait, family] :
        {std::pair(Trait::StarFire, StarFire), {Trait::OmniStar, OmniStar}, {Trait::PreciseLBand, Precise}})
        if (hasTrait(m_profile.GNSSModel, trait))
            return family;
    return None;
}

QString LBandPage::title() const
{
    constexpr int titles[]
        = {text::LBandTitle, text::LBandStarFireTitle, text::OmniStarService, text::LBandPreciseTitle};
    return CLoadStr(titles[family()]);
}

SettingGroups LBandPage::rows()
{
    return family() == StarFire ? starFireRows() : family() == OmniStar ? omniStarRows() : preciseRows();
}

ReceiverSettingRow LBandPage::serviceSwitch() { return yesOrNo(CLoadStr(text::LBandEnabled), settings.PppEnabled); }

std::optional<LBandPage::SuspectValue> LBandPage::check() const
{
    const structLBandG2 &own = m_profile.LBand;
    if (family() != StarFire || own.LBandChannelSelection != userDefined)
        return std::nullopt;
    if (own.LBandUserDefSatID < lowestSatellite || own.LBandUserDefSatID > highestSatellite)
        return SuspectValue{CLoadStr(text::LBandSatelliteRange).arg(lowestSatellite).arg(highestSatellite),
            CLoadStr(text::LBandOwnSatelliteId)};
    if (!(own.LBandUserDefSatFreq >= lowestFrequency && own.LBandUserDefSatFreq <= highestFrequency))
        return SuspectValue{CLoadStr(text::SettingFrequencyRange).arg(lowestFrequency).arg(highestFrequency),
            CLoadStr(text::LBandOwnSatelliteFrequency)};
    return std::nullopt;
}

// ---- StarFire

SettingGroups LBandPage::starFireRows()
{
    using enum G2DataLBandConfig::Option;
    structLBandG2 &own = m_profile.LBand;
    const SettingGroup general{CLoadStr(text::LBandGeneralGroup),
        {serviceSwitch(),
            list(CLoadStr(text::LBandSource), {{QStringLiteral("StarFire"), 0}, {overIp, 1}}, settings.ServiceSource),
            toggle(CLoadStr(text::LBandAutoSwitch), own.LBandSourceAutoSwitch).shownIf(settings.ServiceSource),
            yesOrNo(QStringLiteral("RTK-X"), settings.PppService),
            yesOrNo(CLoadStr(text::LBandRapidRecovery), settings.Options[RapidRecovery]),
            list(CLoadStr(text::LBandRapidRecoveryMerit), numbers(1, 255), settings.Options[RapidRecoveryMerit])
                .shownIf(settings.Options[RapidRecovery])}};
    return {general, satelliteRows(), casterRows(), datumRows()};
}

SettingGroup LBandPage::casterRows()
{
    using enum G2DataLBandConfig::Option;
    int &chosen = m_profile.LBand.LBandSourceMP;
    ReceiverSettingRow mountpoint = list(CLoadStr(text::LBandMountpoint),
        {{QStringLiteral("SFGNSSCOMPACT.1"), 0}, {QStringLiteral("SFGNSS.1"), 2}, {QStringLiteral("SFGNSS.15"), 4},
            {QStringLiteral("SFGNSS.60"), 6}},
        chosen);
    if (mountpoint.choices.selected < 0)
        mountpoint.choices.selected = chosen = 0;
    return {overIp,
        {caster(text::LBandPrimaryCaster, m_services.StarFirePrimaryCaster),
            casterState(settings.Options[PrimaryCasterAvailable]),
            caster(text::LBandBackupCaster, m_services.StarFireBackupCaster),
            casterState(settings.Options[BackupCasterAvailable]), mountpoint}};
}

SettingGroup LBandPage::satelliteRows()
{
    structLBandG2 &own = m_profile.LBand;
    Choices satellites = named({text::LBandSatelliteAutomatic, text::LBandSatelliteOwn});
    const auto &numbers = state.SatelliteTable[0], &strengths = state.SatelliteTable[1];
    for (size_t i = 0; i < numbers.size() && int(i) < state.SatelliteCount; ++i) {
        if (strengths[i] > 0)
            satellites.push_back({CLoadStr(text::LBandSatelliteNumber).arg(numbers[i]), numbers[i]});
    }
    const bool isOwn = own.LBandChannelSelection == userDefined;
    return {QStringLiteral("StarFire"),
        {list(CLoadStr(text::InfoSatellite), satellites, own.LBandChannelSelection),
            wholeNumber(CLoadStr(text::LBandOwnSatelliteId), own.LBandUserDefSatID).shownIf(isOwn),
            number(CLoadStr(text::LBandOwnSatelliteFrequency), own.LBandUserDefSatFreq, 1, 0).shownIf(isOwn)}};
}

SettingGroup LBandPage::datumRows()
{
    structLBandG2 &own = m_profile.LBand;
    const int mode = own.LBandDatumTransMode;
    const bool isFixed = mode == DatumNad83 || mode == DatumGda94;
    std::vector<ReceiverSettingRow> rows;
    for (const auto &value : datumValues) {
        rows.push_back(number(CLoadStr(value.label), own.*value.own, value.factor, 4));
        if (isFixed)
            rows.back().text = QString::number(mode == DatumNad83 ? value.nad83 : value.gda94, 'f', 4);
    }
    ReceiverSettingRow year = wholeNumber(CLoadStr(text::LBandDatumYear), own.LBandDatumRefYear);
    if (isFixed)
        year.text = QString::number(mode == DatumNad83 ? 1997 : 1994);
    rows.insert(rows.begin() + valuesBeforeYear, year);
    for (ReceiverSettingRow &row : rows)
        row = std::move(row).shownIf(mode != DatumAsBroadcast).lockedIf(mode != DatumOwn);
    rows.insert(rows.begin(),
        list(CLoadStr(text::LBandDatumMode),
            {{CLoadStr(text::LBandDatumNone), DatumAsBroadcast}, {CLoadStr(text::LBandDatumOwn), DatumOwn},
                {CLoadStr(text::LBandDatumNad83), DatumNad83}, {QStringLiteral("GDA94"), DatumGda94}},
            own.LBandDatumTransMode));
    return {CLoadStr(text::LBandDatumGroup), rows};
}

// ---- OmniSTAR

/// Lists the beams. A beam is identified by its frequency and data rate, so the value of an entry is the frequency in
/// hertz with a code for the data rate as its last digit.
ReceiverSettingRow LBandPage::omniStarBeams()
{
    const auto keyOf = [](double hertz, int rate) {
        return int(std::clamp(hertz, 0.0, 2e9)) + (rate == 600 ? 1 : rate == 1200 ? 2 : 0);
    };
    Choices beams;
    for (const G2DataLBandBeamConfig &beam : settings.Beams)
        beams.push_back({QStringLiteral("%1 (%2)")
                             .arg(beam.Frequency / hertzInMegahertz, 0, 'f', 4)
                             .arg(beam.Name.isEmpty() ? beam.Description : beam.Name),
            keyOf(beam.Frequency, beam.Longitude)});
    beams.push_back({CLoadStr(text::LBandAutoSelect), automatic});
    beams.push_back({CLoadStr(text::LBandUserDefined), userDefined});
    int &rate = settings.AssignValues[0];
    const int current = keyOf(settings.SelectedBeam, settings.SelectedBeam > userDefined ? rate : 0);
    // An unlisted beam becomes the user-defined one, so that the receiver keeps it.
    if (std::ranges::count(beams, current, &ChoiceList::Choice::data) == 0) {
        settings.AssignValue2 = std::exchange(settings.SelectedBeam, userDefined);
        settings.AssignValue3 = rate;
    }
    return list(CLoadStr(text::RadioRowMegahertz), beams, settings.SelectedBeam == userDefined ? userDefined : current,
        [this, &rate](int key) {
            settings.SelectedBeam = key > userDefined ? key / 10 * 10 : key;
            if (key > userDefined)
                rate = key % 10 == 1 ? 600 : 1200;
        });
}

SettingGroups LBandPage::omniStarRows()
{
    const ReceiverSettingRow beams = omniStarBeams();
    const bool isOwn = settings.SelectedBeam == userDefined;
    structOmniStarG2 &own = m_profile.OmniStar;
    const SettingGroup service{CLoadStr(text::LBandServiceGroup),
        {serviceSwitch(), {CLoadStr(text::LBandOmniStarId), settings.SubscriberId}, beams,
            number(CLoadStr(text::LBandUserFrequency), settings.AssignValue2, 1 / hertzInMegahertz, 4).shownIf(isOwn),
            list(CLoadStr(text::RadioRowDataRate), {{QStringLiteral("1200"), 1200}, {QStringLiteral("600"), 600}},
                settings.AssignValue3)
                .shownIf(isOwn),
            bit(QStringLiteral("VBS"), own.OmniStarMode, OmniStarVbs),
            bit(QStringLiteral("HP"), own.OmniStarMode, OmniStarHp)}};
    SettingGroup stations{CLoadStr(text::LBandStationsGroup), {}};
    for (size_t i = 0; i < omniStarStations; ++i)
        stations.rows.push_back(wholeNumber(CLoadStr(text::LBandStation).arg(i + 1), own.Omnistar[i], true));
    return {service, stations};
}

// ---- Precise point positioning

SettingGroups LBandPage::preciseRows()
{
    Choices beams;
    for (int place = 0; place < settings.GetBeamCount(); ++place) {
        const G2DataLBandBeamConfig &beam = *settings.GetBeamAt(place);
        if (beam.Description.contains(QLatin1String("LBAS1|")))
            beams.push_back(
                {QStringLiteral("%1 MHz (%2)").arg(beam.Frequency / hertzInMegahertz, 0, 'f', 4).arg(beam.Name),
                    place});
        else if (beam.Description.contains(QLatin1String("User")))
            beams.push_back({beam.Description, place});
    }
    const auto takeCode = [this](const QString &typed) {
        settings.AccessText = typed.trimmed().toUpper();
        return std::nullopt;
    };
    const SettingGroup service{CLoadStr(text::LBandServiceGroup),
        {serviceSwitch(), {CLoadStr(text::LBandUserId), settings.SubscriberId},
            {.label = CLoadStr(text::LBandAccessCode), .text = settings.AccessText, .enter = takeCode},
            {CLoadStr(text::LBandAccessState), settings.AccessText2},
            list(CLoadStr(text::LBandBeam), beams, int(settings.SelectedBeam),
                [this](int place) { settings.SelectedBeam = place; }),
            userBand(QStringLiteral("User1")), userBand(QStringLiteral("User2")), userBand(QStringLiteral("User3"))}};
    const SettingGroup seeding{CLoadStr(text::LBandSeedGroup),
        {list(CLoadStr(text::LBandAutoSeed),
            named({text::LBandSeedNone, text::LBandSeedDgps, text::LBandSeedFixed, text::LBandSeedBoth}),
            settings.AutoSeed)}};
    auto &[x, y, z] = settings.DatumOffset;
    return {service, seeding,
        {CLoadStr(text::LBandOffsetGroup),
            {offset(text::LBandOffsetX, x), offset(text::LBandOffsetY, y), offset(text::LBandOffsetZ, z)}}};
}

ReceiverSettingRow LBandPage::userBand(const QString &description)
{
    double hertz = 0;
    for (const G2DataLBandBeamConfig &beam : settings.Beams) {
        if (beam.Description == description)
            hertz = beam.Frequency;
    }
    const QString shown = hertz == 0 ? QString() : QString::asprintf("%.4f MHz", hertz / hertzInMegahertz);
    return number(CLoadStr(text::LBandUserBand).arg(description), shown, [this, description](double megahertz) {
        for (G2DataLBandBeamConfig &beam : settings.Beams) {
            if (beam.Description == description)
                beam.Frequency = std::round(megahertz * hertzInMegahertz);
        }
        return std::nullopt;
    });
}

ReceiverSettingRow LBandPage::offset(int label, double &metres)
{
    const auto enter = [this, &metres](const QString &typed) -> std::optional<Failure> {
        QString reason;
        const auto length = m_units.RecallDistance(typed, unit::Display, unit::Metre, false, &reason, false);
        if (!length)
            return Failure{reason};
        metres = *length;
        return std::nullopt;
    };
    return {.label = CLoadStr(label),
        .text = m_units.FormatDistance(metres, false, unit::Metre, unit::Display),
        .enter = enter};
}
