#include "gnss/viewmodels/linkinfo.h"

#include "foundation/text.h"
#include "text_gnss_corrections.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

namespace {

constexpr double megahertz = 1e-6, kilohertz = 1e-3;

/// Bits of G2Base::GetLinkInfoFields().
enum Field {
    Format = 0x1,
    MessageCount = 0x2,
    Age = 0x4,
    Quality = 0x8,
    LinkText = 0x10,
    Station = 0x20,
    BasePosition = 0x40,
    StationStatus = 0x80,
    RadioText1 = 0x100,
    RadioText2 = 0x200,
    Frequency = 0x400,
    Spacing = 0x800,
    SecondLevel = 0x1000,
    FirstLevel = 0x2000,
    Power = 0x4000,
    RadioNumber = 0x8000,
    Protocol = 0x10000,
    LinkFields = 0x1F,
    StationFields = 0xE0,
    RadioFields = 0x1FF00,
};

struct Section : LinkInfoSection {
    void add(int label, const QString &value) { rows.append({CLoadStr(label), value}); }
    /// Adds a row; an empty value is shown as missing.
    void addKnown(int label, const QString &value)
    {
        add(label, value.isEmpty() ? CLoadStr(text::InfoMissing) : value);
    }
};

QString formatted(int format, double value, int decimals) { return CLoadStr(format).arg(value, 0, 'f', decimals); }
QString unlessZero(int value, const QString &text) { return value ? text : QString(); }
QString date(const QDateTime &time)
{
    return time == gpsTimeOrigin ? QString() : CSurveyUtility::FormatDate(time); // not reported
}
QString licenceDate(const QDateTime &time) { return time.date() < QDate(1999, 1, 1) ? QString() : date(time); }

Section linkSection(const G2DataCorrection &correction, const G2DriverState &state)
{
    const int fields = state.LinkInfoFields;
    Section section{{CLoadStr(text::InfoLinkHeading), {}}};
    if (state.Internet != InternetState::Idle)
        section.add(text::LinkByInternet, internetStateText(state.Internet));
    if (fields & Format)
        section.addKnown(text::InfoFormat, correction.CorrectionType);
    if (fields & MessageCount)
        section.addKnown(
            text::InfoMessages, unlessZero(correction.ReceivedCount, QString::number(correction.ReceivedCount)));
    if (fields & Age)
        section.addKnown(text::InfoAge,
            correction.CorrectionAge == noCorrections ? QString()
                                                      : formatted(text::InfoAgeValue, correction.CorrectionAge, 1));
    if (fields & Quality)
        section.addKnown(
            text::InfoQuality, unlessZero(correction.LinkQuality, QString::asprintf("%d%%", correction.LinkQuality)));
    if (fields & LinkText)
        section.add(text::InfoLinkStatus, correction.StatusText);
    return section;
}

Section stationSection(const G2DataCorrection &correction, int fields, const CSurveyUtility &units)
{
    Section section{{CLoadStr(text::InfoStationHeading), {}}};
    if (fields & Station)
        section.addKnown(text::InfoStation, correction.ReferenceId);
    if (fields & BasePosition) {
        const G2DataPosGeod &base = correction.ReferencePosition;
        const bool isKnown = base.Latitude != 0 || base.Longitude != 0 || base.Height != 0;
        const auto angle = [&](double degrees, int form) {
            return unlessZero(isKnown, units.FormatAngle(degrees, false, unit::Degrees, form));
        };
        section.addKnown(text::InfoBaseLatitude, angle(base.Latitude, unit::Latitude));
        section.addKnown(text::InfoBaseLongitude, angle(base.Longitude, unit::Longitude));
        section.addKnown(
            text::InfoBaseHeight, unlessZero(isKnown, units.FormatDistance(base.Height, false, unit::Metre)));
    }
    if (fields & StationStatus)
        section.addKnown(text::InfoStationStatus, correction.ReferenceAntenna);
    return section;
}

Section radioSection(const G2DataRadio &radio, int fields)
{
    const auto [frequency, spacing, firstLevel, secondLevel, power] = radio.Readings;
    const struct {
        Field field;
        QString label, value;
    } rows[] = {
        {RadioText1, radio.Label1, radio.Value1},
        {RadioText2, radio.Label2, radio.Value2},
        {Frequency, CLoadStr(text::InfoRadioFrequency), QString::asprintf("%.5f MHz", frequency * megahertz)},
        {Spacing, CLoadStr(text::InfoRadioSpacing), QString::asprintf("%.2f kHz", spacing * kilohertz)},
        {FirstLevel, CLoadStr(text::InfoRadioThreshold), QString::asprintf("%.0f dBm", firstLevel)},
        {SecondLevel, CLoadStr(text::InfoRadioLevel), QString::asprintf("%.0f dBm", secondLevel)},
        {Power, CLoadStr(text::InfoRadioPower), QString::asprintf("%.0f mW", power)},
        {RadioNumber, CLoadStr(text::InfoRadioNumber), QString::number(radio.ReadingCode)},
        {Protocol, CLoadStr(text::InfoRadioProtocol), radio.StatusText},
    };
    Section section{{CLoadStr(text::InfoRadioHeading), {}}};
    for (const auto &row : rows) {
        if (fields & row.field)
            section.rows.append({row.label, row.value});
    }
    return section;
}

void addBeam(Section &section, const G2DataLBand &band, quint32 model)
{
    const bool reportsLock = hasTrait(model, Trait::BeamLock);
    section.add(text::InfoBeamFrequency,
        band.Frequency < 1 ? CLoadStr(text::InfoBeamAuto)
                           : formatted(text::InfoBeamValue, band.Frequency * megahertz, 4));
    section.add(text::InfoBeamTracked, formatted(text::InfoBeamTrackedValue, band.TunedFrequency * megahertz, 4));
    section.add(text::InfoBeamRate, CLoadStr(text::InfoBeamRateValue).arg(band.BitRate));
    section.add(reportsLock ? text::InfoCarrierToNoise : text::InfoSignal,
        reportsLock ? formatted(text::InfoCarrierToNoiseValue, band.SignalLevel, 1)
                    : QString::number(band.SignalLevel, 'f', 0));
    section.addKnown(text::InfoTracking, band.LockText);
    if (reportsLock)
        section.add(text::InfoLockTime, formatted(text::InfoSecondsValue, band.LockTime, 0));
    section.addKnown(text::InfoService, band.ServiceName);
}

void addSubscription(Section &section, const G2DataLBand &band, quint32 model)
{
    section.add(text::InfoSerialNumber, band.SubscriberSerial);
    if (!hasTrait(model, Trait::HemisphereService)) {
        section.addKnown(text::InfoSubscription, band.Subscription1Text);
        section.add(text::InfoSubscriptionEnd, date(band.Subscription1End));
        return;
    }
    section.addKnown(text::InfoServiceId, band.ServiceId);
    section.addKnown(text::InfoServiceLevel, band.Subscription1Text);
    section.addKnown(text::InfoLicenceStart, licenceDate(band.LicenseStart));
    section.add(text::InfoExpires, date(band.Subscription1End));
}

void addHighPrecision(Section &section, const G2DataLBand &band, quint32 model)
{
    if (!hasTrait(model, Trait::HemisphereService)) {
        section.add(text::InfoPreciseRemaining, band.Subscription1Remaining);
        section.add(text::InfoPreciseEnd, date(band.Subscription2End));
        section.add(text::InfoPreciseStatus, band.Subscription2Status);
        section.add(text::InfoPreciseSubscription, band.Subscription2Text);
        section.add(text::InfoPreciseState, QString::number(band.ServiceState));
    }
    int number = 0;
    for (const int station : band.BeamTable[0])
        section.rows.append(
            {CLoadStr(text::InfoServiceStation).arg(++number), unlessZero(station, QString::number(station))});
    if (hasTrait(model, Trait::HemisphereService)) {
        section.add(text::InfoHourglass, band.Subscription2Status);
        section.add(text::InfoExtension, band.Subscription2Text);
        section.add(text::InfoServiceStatus, band.Subscription1Remaining);
        return;
    }
    section.add(text::InfoServiceText, band.Subscription1Status);
    section.add(text::InfoCounter1, QString::number(band.Counters[0]));
    section.add(text::InfoCounter2, QString::number(band.Counters[1]));
    section.add(text::InfoCounter3, QString::number(band.Counters[2]));
    section.add(text::InfoCounter4, {});
}

Section serviceSection(int linkKind, const G2DataLBand &band, const structProfileG2 &profile)
{
    const quint32 model = profile.GNSSModel;
    Section section;
    addBeam(section, band, model);
    if (linkKind == LinkPrecise) {
        section.addKnown(text::InfoAccess, band.Subscription1Status);
        section.addKnown(text::InfoExpires, licenceDate(band.Subscription2End));
    } else {
        addSubscription(section, band, model);
        if (profile.OmniStar.OmniStarMode & OmniStarHp)
            addHighPrecision(section, band, model);
    }
    if (hasTrait(model, Trait::SeedState)) {
        section.add(text::InfoSeedAge, formatted(text::InfoSecondsValue, band.DiffValue, 0));
        section.add(text::InfoSeedType, QStringList{"Not seeded", "Manual", "DGPS", "RTK Fixed"}.value(band.DiffCode));
    }
    return section;
}

Section starFireSection(const G2DataLBand &band)
{
    const auto [reached, needed] = band.FailureValues;
    Section section;
    section.addKnown(text::InfoSatellite,
        unlessZero(band.SatelliteState, CLoadStr(text::InfoSatelliteValue).arg(band.SatelliteState)));
    section.addKnown(text::InfoService, band.ServiceName);
    section.add(text::InfoGoodPackets, formatted(text::InfoPercentValue, band.LockValues[0], 1));
    section.add(text::InfoIdlePackets, formatted(text::InfoPercentValue, band.LockValues[1], 1));
    section.add(text::InfoSignal, formatted(text::InfoSignalValue, band.SignalLevel, 1));
    section.addKnown(text::InfoSignalStatus, band.LockText);
    section.addKnown(text::InfoLicence, band.LicenseStatus);
    section.addKnown(text::InfoLicenceAccuracy, band.LicenseText);
    section.addKnown(text::InfoLicenceKind, band.LicenseText2);
    section.addKnown(text::InfoLicenceState,
        unlessZero(!band.LicenseText2.isEmpty(), CLoadStr(band.LicenseCode ? text::InfoActive : text::InfoInactive)));
    section.addKnown(text::InfoLicenceRegion, band.AreaText);
    section.addKnown(text::InfoLicenceNets, band.NetworkText);
    section.addKnown(text::InfoLicenceStart, licenceDate(band.LicenseStart));
    section.addKnown(text::InfoLicenceEnd, licenceDate(band.LicenseEnd));
    section.addKnown(text::InfoQuickStart, band.Subscription1Status);
    section.addKnown(text::InfoQuickStartProgress,
        unlessZero(needed != 0, CLoadStr(text::InfoProgressValue).arg(reached, 0, 'f', 0).arg(needed, 0, 'f', 0)));
    return section;
}

} // namespace

std::vector<LinkInfoSection> linkInfo(int linkKind, const G2Data &data, const G2DriverState &state,
    const structProfileG2 &profile, const CSurveyUtility &units)
{
    if (linkKind == LinkStarFire)
        return {starFireSection(data.LBand)};
    if (linkKind == LinkLBand || linkKind == LinkPrecise)
        return {serviceSection(linkKind, data.LBand, profile)};
    const int fields = state.LinkInfoFields;
    std::vector<LinkInfoSection> sections;
    if (fields & LinkFields)
        sections.push_back(linkSection(data.Correction, state));
    if (fields & StationFields)
        sections.push_back(
            stationSection(data.Correction, linkKind == LinkSbas ? fields & ~BasePosition : fields, units));
    if (fields & RadioFields)
        sections.push_back(radioSection(data.Radio, fields));
    return sections;
}

G2Verdict queryLinkInfo(int linkKind, G2Base &driver)
{
    if (linkKind == LinkStarFire)
        return driver.QueryServiceStatus(G2Base::ServiceSubscription | G2Base::ServiceQuickStart);
    return linkKind == LinkLBand ? driver.QueryLBandStatus() : driver.QueryLinkStatus();
}

QString internetStateText(InternetState state)
{
    constexpr int texts[]
        = {text::InternetConnecting, text::InternetWorking, text::InternetReconnecting, text::InternetEnded};
    return state == InternetState::Idle ? QString() : CLoadStr(texts[int(state) - int(InternetState::Connecting)]);
}
