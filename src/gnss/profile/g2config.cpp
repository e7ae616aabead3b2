#include "gnss/profile/g2config.h"

#include "foundation/text.h"
#include "gnss/data/g2data.h"
#include "gnss/data/modelids.h"
#include "gnss/data/solutiontext.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"
#include <algorithm>

namespace {

bool contains(int mask, int value) { return (value & mask) == value; }

void resetTolerance(structToleranceG2 &tolerance, int description, int solution, double deviation)
{
    tolerance = {};
    tolerance.Desc = CLoadStr(description);
    tolerance.Solution = solution;
    tolerance.StdDevHorz = tolerance.StdDevVert = deviation;
}

} // namespace

CGPSConfig::CGPSConfig() { Reset(); }

void CGPSConfig::Reset()
{
    m_profiles.clear();
    m_selectedDemo = m_selectedRover = m_selectedReference = 0;
    Profile = {};
    ResetProfile();
    LoadCurrentModel();
}

void CGPSConfig::ResetProfile()
{
    // The antenna height and the L-band source do not belong to a profile, so they are kept.
    const double antennaHeight = Profile.Antenna.AntHeight;
    const structLBandG2 lBand = Profile.LBand;
    Profile = {};
    Profile.Antenna.AntHeight = antennaHeight;
    Profile.LBand.LBandSourceAutoSwitch = lBand.LBandSourceAutoSwitch;
    Profile.LBand.LBandSourceMP = lBand.LBandSourceMP;
    Profile.ReceiverPort.Baud = Profile.CorrectionPort.Baud = 38400;
    resetTolerance(Profile.Tolerances[0], text::TolerancesAutonomous, SOLUTION_AUTONOMOUS, 5.0);
    resetTolerance(Profile.Tolerances[1], text::TolerancesFloat, SOLUTION_FLOAT, 0.1);
    resetTolerance(Profile.Tolerances[2], text::TolerancesFixed, SOLUTION_FIXED, 0.03);
}

void CGPSConfig::CreateDefaultProfiles(int handheldModel)
{
    ResetProfile();
    AddProfile(QStringLiteral("Demo"), InstrumentKind::GnssDemo);
    const auto addInternal = [this](quint32 model, int port, int baud) {
        Profile.GNSSModel = model;
        Profile.ReceiverPort.Port = port;
        Profile.ReceiverPort.Baud = baud;
        AddProfile(QStringLiteral("Internal GNSS"), InstrumentKind::GnssRover);
    };
    ResetProfile();
    if (handheldModel == 1) {
        for (const size_t set : {1, 2})
            resetTolerance(Profile.Tolerances[set], text::TolerancesDgps, SOLUTION_DGPS, 2.0);
        addInternal(receiver::BasicNmea, 4, 0);
    } else if (handheldModel == 11) {
        addInternal(receiver::ProMark100, 2, 115200);
    } else if (handheldModel == 16) {
        addInternal(receiver::BasicNmea, 3, 9600);
    }
    ResetProfile();
    AddProfile(QStringLiteral("Rover Sample"), InstrumentKind::GnssRover);
    AddProfile(QStringLiteral("Reference Sample"), InstrumentKind::GnssReference);
}

int *CGPSConfig::selectionOf(InstrumentKind mode)
{
    return mode == InstrumentKind::GnssRover    ? &m_selectedRover
        : mode == InstrumentKind::GnssReference ? &m_selectedReference
        : mode == InstrumentKind::GnssDemo      ? &m_selectedDemo
                                                : nullptr;
}

int CGPSConfig::GetSelected(InstrumentKind mode) const
{
    const int *selected = const_cast<CGPSConfig *>(this)->selectionOf(mode);
    return selected ? *selected : -1;
}

void CGPSConfig::AddProfile(const QString &name, InstrumentKind mode)
{
    Profile.GNSSProfile = name;
    Profile.GNSSMode = mode;
    m_profiles.push_back(Profile);
    SelectProfile(GetCount() - 1);
}

void CGPSConfig::SelectProfile(int index)
{
    if (index >= 0 && index < GetCount()) {
        Profile = m_profiles[size_t(index)];
        if (int *selected = selectionOf(Profile.GNSSMode))
            *selected = index;
    }
    LoadCurrentModel();
}

void CGPSConfig::StoreCurrentProfile()
{
    const int index = GetSelected(Profile.GNSSMode);
    if (index < 0 || index >= GetCount())
        return;
    structProfileG2 &stored = m_profiles[size_t(index)];
    if (stored.GNSSProfile == Profile.GNSSProfile && stored.GNSSMode == Profile.GNSSMode)
        stored = Profile;
}

void CGPSConfig::DeleteProfile(int index)
{
    if (index < 0 || index >= GetCount())
        return;
    const bool isWorking = index == GetSelected(Profile.GNSSMode);
    m_profiles.erase(m_profiles.begin() + index);
    // Selections are indexes into the profiles of all modes, so later ones move up.
    for (int *selected : {&m_selectedDemo, &m_selectedRover, &m_selectedReference})
        if (*selected > index)
            --*selected;
    if (isWorking) // the deleted profile must not be stored over the one that took its place
        FillProfileCombo(Profile.GNSSMode);
}

ChoiceList CGPSConfig::FillProfileCombo(InstrumentKind mode)
{
    ChoiceList list;
    for (int i = 0; i < GetCount(); ++i)
        if (m_profiles[size_t(i)].GNSSMode == mode)
            list.choices.push_back({m_profiles[size_t(i)].GNSSProfile, i});
    int *selected = selectionOf(mode);
    if (!selected || list.choices.empty())
        return list;
    const auto distance
        = [wanted = *selected](const ChoiceList::Choice &choice) { return std::abs(choice.data - wanted); };
    const auto nearest = std::min_element(list.choices.begin(), list.choices.end(),
        [&](const auto &a, const auto &b) { return distance(a) < distance(b); });
    list.selected = int(nearest - list.choices.begin());
    SelectProfile(nearest->data);
    return list;
}

bool CGPSConfig::SetModel(quint32 modelCode)
{
    const bool isReported = ReportedModel && ReportedModel->ModelCode == modelCode;
    const ReceiverModelRecord *model = isReported ? &*ReportedModel : findReceiverModel(modelCode);
    if (model)
        Model = *model;
    return model != nullptr;
}

int CGPSConfig::modesOf(const ReceiverModelRecord &model) const
{
    constexpr int roverAndReference = int(InstrumentKind::GnssRover) | int(InstrumentKind::GnssReference);
    return m_viewDebug && model.has(Trait::PlainNmea) ? roverAndReference : model.Modes;
}

ChoiceList CGPSConfig::FillManufacturerCombo() const
{
    ChoiceList list;
    for (const ReceiverMaker &maker : receiverMakers()) {
        const ChoiceList models = FillModelCombo(maker.Code);
        if (models.choices.empty())
            continue;
        if (maker.Code == GetManufacturerCode(Profile.GNSSModel))
            list.selected = int(list.choices.size());
        list.choices.push_back({maker.Name, int(maker.Code)});
    }
    return list;
}

ChoiceList CGPSConfig::FillModelCombo(quint32 manufacturerCode) const
{
    // The demo recording comes from an NMEA rover, so a demo profile uses the models for rovers.
    const int mode = int(Profile.GNSSMode == InstrumentKind::GnssDemo ? InstrumentKind::GnssRover : Profile.GNSSMode);
    ChoiceList list;
    for (const ReceiverModelRecord &model : ReceiverModelTable()) {
        if (GetManufacturerCode(model.ModelCode) != manufacturerCode || !contains(modesOf(model), mode))
            continue;
        if (model.ModelCode == Profile.GNSSModel)
            list.selected = int(list.choices.size());
        list.choices.push_back({model.Name, int(model.ModelCode)});
    }
    return list;
}

ChoiceList CGPSConfig::FillCorrectionFormats() const
{
    const int formats = Model.CorrectionFormats;
    ChoiceList list;
    const auto add = [&](int bit, const QString &name) {
        if (formats & bit)
            list.choices.push_back({name, bit});
    };
    const bool isRover = Profile.GNSSMode == InstrumentKind::GnssRover;
    if (isRover)
        add(FormatAutomatic, CLoadStr(text::FormatAutomatic));
    add(FormatRtcm2, QStringLiteral("RTCM 2"));
    add(FormatRtcm3, QStringLiteral("RTCM 3"));
    if (isRover) {
        if (formats & (FormatCmr | FormatCmrPlus))
            list.choices.push_back(
                {formats & FormatScmrx ? QStringLiteral("CMR/CMR+/sCMRx") : QStringLiteral("CMR/CMR+"), FormatCmr});
    } else {
        add(FormatCmr, QStringLiteral("CMR"));
        add(FormatCmrPlus, QStringLiteral("CMR+"));
        add(FormatScmrx, QStringLiteral("sCMRx"));
    }
    add(FormatLeica, QStringLiteral("Leica"));
    add(FormatLeica4G, QStringLiteral("Leica 4G"));
    add(FormatJps, QStringLiteral("Javad"));
    add(FormatDbn, QStringLiteral("Ashtech DBN"));
    add(FormatNct, QStringLiteral("NavCom NCT"));
    if (!isRover)
        add(FormatRox, QStringLiteral("Hemisphere ROX"));
    add(FormatGeoMaxX, QStringLiteral("GeoMax X"));
    add(FormatNovatelX, QStringLiteral("Novatel X"));
    for (size_t i = 0; i < list.choices.size(); ++i)
        if (list.choices[i].data == Profile.CorrectionMsg)
            list.selected = int(i);
    return list;
}

bool CGPSConfig::IsOptionSet(const QByteArray &options, int position)
{
    return position >= 0 && position < options.size() && options[position] == '1';
}

int CGPSConfig::PortIndexToBit(int port) { return port >= 0 && port <= 9 ? 2 << port : 1; }

void CGPSConfig::NormaliseProfile(InstrumentKind instrumentType)
{
    structProfileG2 &p = Profile;
    const auto firstOption = [](const QByteArray &options, int count, int current) {
        if (IsOptionSet(options, current))
            return current;
        for (int i = 0; i < count; ++i)
            if (IsOptionSet(options, i))
                return i;
        return current;
    };
    if (!Model.RoverReferenceId && instrumentType == InstrumentKind::GnssRover)
        p.Reference.ReferenceID = -1;
    p.GNSSPort = firstOption(Model.PortOptions, 4, p.GNSSPort);
    p.CorrectionPort.Flow = firstOption(Model.FlowOptions, 8, p.CorrectionPort.Flow);
    if (!Model.RawFormats && !m_viewDebug)
        p.activeTolerance().PostProcess = false;
    if (!p.activeTolerance().PostProcess) // otherwise no point would ever be complete
        p.activeTolerance().RealTime = true;
    for (structToleranceG2 &tolerance : p.Tolerances) {
        if (p.GNSSMode == InstrumentKind::GnssReference) {
            tolerance.Solution = SOLUTION_AUTONOMOUS;
        } else if (!contains(Model.SolutionTypes, tolerance.Solution)) {
            tolerance.Solution = SOLUTION_AUTONOMOUS;
            for (const int best : {SOLUTION_DGPS, SOLUTION_FLOAT, SOLUTION_FIXED})
                if (Model.SolutionTypes & best)
                    tolerance.Solution = best;
        }
    }
    const bool isOffered = p.Antenna.AntModel >= userDefinedAntenna
        && std::count(Model.AntennaIds.begin(), Model.AntennaIds.end(), p.Antenna.AntModel);
    if (!isOffered) {
        p.Antenna.AntModel = Model.AntennaIds[0];
        p.Antenna.AntModelOffset = 0;
    }
    if (!contains(Model.LinkModes, p.CorrectionMode)
        || (p.CorrectionMode == LinkRadio && !contains(Model.RadioModels, p.Radio.RadioModel)))
        p.CorrectionMode = LinkNone;
    if (!contains(Model.MobileModes, p.Modem.MobileMode)) {
        p.Modem.MobileMode = SourceNone;
        for (const int mode : {SourceDialUp, SourceNetworkClient, SourceNtripClient})
            if (Model.MobileModes & mode)
                p.Modem.MobileMode = mode;
    }
}

std::optional<G2Antenna> CGPSConfig::CurrentAntenna() const
{
    if (ReportedAntenna && ReportedAntenna->Id == Profile.Antenna.AntModel)
        return ReportedAntenna;
    return Antennas.FindCurrentAntenna(Profile.Antenna);
}

std::optional<Failure> CGPSConfig::CheckAntennaHeight(double metres, const CSurveyUtility &units) const
{
    const auto length = [&units](double value) { return units.FormatDistance(value, false, unit::Metre); };
    const double radius = antennaRadius(CurrentAntenna(), Profile.Antenna);
    if (!(metres >= 0 && metres <= highestAntennaMetres))
        return Failure{CLoadStr(text::AntennaHeightOutOfRange).arg(length(highestAntennaMetres))};
    if (metres < radius)
        return Failure{CLoadStr(text::AntennaSlantTooShort).arg(length(radius))};
    return std::nullopt;
}

bool CGPSConfig::NeedsAntennaCheck() const
{
    const structAntennaSetupG2 &own = Profile.Antenna;
    if (own.AntHeight == 0 && std::pair(Profile.GNSSMode, Profile.GNSSProfile) != m_profileWithAntenna)
        return true;
    return !(own.AntHeight >= antennaRadius(CurrentAntenna(), own) && own.AntHeight <= highestAntennaMetres);
}

QStringList CGPSConfig::GetToleranceText(const CSurveyUtility &units) const
{
    const structToleranceG2 &t = Profile.activeTolerance();
    const int station = Profile.Reference.ReferenceID;
    const auto length = [&units](double metres) { return units.FormatDistance(metres, false, unit::Metre); };
    QString realTime = QStringLiteral("GNSS Profile Tolerance RT: Not Active");
    if (t.RealTime)
        realTime = QStringLiteral(
            "GNSS Profile Tolerance RT: Obs=%1,Solution=%2,Elev=%3,PDOP=%4,SVs=%5,RefID=%6,StdDevH=%7,StdDevV=%8")
                       .arg(t.Observations)
                       .arg(GetSolutionText(t.Solution, Model))
                       .arg(t.SVMask)
                       .arg(t.PDOP, 0, 'f', 1)
                       .arg(t.SVs)
                       .arg(station == -1 ? QStringLiteral("Any") : QString::asprintf("%04d", station),
                           length(t.StdDevHorz), length(t.StdDevVert));
    QString postProcess = QStringLiteral("GNSS Profile Tolerance PP: Not Active");
    if (t.PostProcess) {
        const QStringList usages
            = {QStringLiteral("Always"), QStringLiteral("Auto Start"), QStringLiteral("Manual Start")};
        postProcess = QStringLiteral(
            "GNSS Profile Tolerance PP: Usage=%1,TimeLessThan5SV=%2,TimeLessThan6SV=%3,TimeLessThan7SV=%4,"
            "TimeLessThan8SV=%5,Time8OrMoreSV=%6")
                          .arg(usages.value(t.PPUsage))
                          .arg(t.PPTime4SV)
                          .arg(t.PPTime5SV)
                          .arg(t.PPTime6SV)
                          .arg(t.PPTime7SV)
                          .arg(t.PPTime8SV);
    }
    return {realTime, postProcess};
}
