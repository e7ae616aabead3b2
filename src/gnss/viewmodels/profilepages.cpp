#include "gnss/viewmodels/profilepages.h"

#include "foundation/text.h"
#include "gnss/data/solutiontext.h"
#include "gnss/viewmodels/choices.h"
#include "job/points/pointreport.h"
#include "text_gnss.h"
#include "text_link.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

std::optional<double> typedLength(const CSurveyUtility &units, const QString &text, double before, QString *error)
{
    const ShownLength shown = shownLength(units.fromMetres(before), units);
    if (text == units.FormatDistance(before, false, unit::Metre) || text == shown.number)
        return before;
    return units.RecallDistance(text, unit::Display, unit::Metre, false, error);
}

// ---- Receiver and port

ReceiverPage::Lists ReceiverPage::GetLists() const
{
    const CGPSConfig &config = m_gnss.Config;
    const structProfileG2 &profile = config.Profile;
    const SerialPortSettings &port = profile.ReceiverPort;
    Lists lists;
    lists.manufacturers = config.FillManufacturerCombo();
    lists.models = config.FillModelCombo(CGPSConfig::GetManufacturerCode(profile.GNSSModel));

    std::vector<ChoiceList::Choice> receiverPorts;
    std::vector<ChoiceList::Choice> ports{{QStringLiteral("Bluetooth"), SerialPortSettings::bluetoothPort}};
    for (int i = 0; i < 9; ++i)
        if (CGPSConfig::IsOptionSet(config.Model.PortOptions, i))
            receiverPorts.push_back({config.Model.PortNames[size_t(i)], i});
    for (const int number : CGPSSerial::ListPortNumbers())
        ports.push_back({CLoadStr(text::NumberedPort).arg(number), number});
    lists.receiverPorts = choices(receiverPorts, profile.GNSSPort);
    lists.ports = choices(ports, port.Port);

    std::vector<ChoiceList::Choice> bauds{{CLoadStr(text::BaudSearched), SearchBaud}};
    if (config.Model.AutoBaud)
        bauds.push_back({QStringLiteral("Auto Set (%1)").arg(config.Model.AutoBaud), SearchAndSetBaud});
    for (const int baud : {4800, 9600, 19200, 38400, 57600, 115200})
        bauds.push_back({QString::number(baud), baud});
    lists.bauds = choices(bauds, port.Baud);
    lists.parities = choices({{CLoadStr(text::NoParity), NoParity}, {CLoadStr(text::OddParity), OddParity},
                                 {CLoadStr(text::EvenParity), EvenParity}},
        port.Parity);
    lists.dataBits = choices({{QStringLiteral("7"), 7}, {QStringLiteral("8"), 8}}, port.DataBits);
    lists.stopBits = choices({{QStringLiteral("1"), 1}, {QStringLiteral("2"), 2}}, port.StopBits);
    lists.isBluetooth = port.Port == SerialPortSettings::bluetoothPort;
    lists.bluetoothDevice = CLoadStr(text::BluetoothDevice)
        + (port.BluetoothName.isEmpty() ? CLoadStr(text::NoBluetoothDevice) : port.BluetoothName);
    return lists;
}

void ReceiverPage::SetManufacturer(int code)
{
    if (quint32(code) == CGPSConfig::GetManufacturerCode(m_gnss.Config.Profile.GNSSModel))
        return;
    // Most manufacturers have a model 1. For the others, the first one in the list is selected.
    const quint32 first = quint32(code) | 1;
    const ChoiceList models = m_gnss.Config.FillModelCombo(quint32(code));
    const bool isOffered = std::any_of(models.choices.begin(), models.choices.end(),
        [first](const auto &model) { return quint32(model.data) == first; });
    if (isOffered)
        SetModel(int(first));
    else if (!models.choices.empty())
        SetModel(models.choices.front().data);
}

void ReceiverPage::SetModel(int code)
{
    CGPSConfig &config = m_gnss.Config;
    if (quint32(code) == config.Profile.GNSSModel && quint32(code) == config.Model.ModelCode)
        return;
    m_gnss.Disconnect();
    if (!config.SetModel(quint32(code)))
        return;
    config.Profile.GNSSModel = config.Model.ModelCode;
    config.Profile.Antenna.AntModel = config.Profile.Antenna.AntModelOffset = 0;
    config.NormaliseProfile(config.Profile.GNSSMode);
}

// ---- Antenna

AntennaPage::View AntennaPage::GetView() const
{
    const CGPSConfig &config = m_gnss.Config;
    const structAntennaSetupG2 &setup = config.Profile.Antenna;
    View view;
    std::vector<ChoiceList::Choice> antennas;
    for (const int id : config.Model.AntennaIds)
        if (const G2Antenna *antenna = config.Antennas.FindById(id))
            antennas.push_back({antenna->Name, id});
    view.antennas = choices(antennas, setup.AntModel);
    const auto antenna = config.CurrentAntenna();
    if (!antenna)
        return view;
    view.takesOwnValues = antenna->TakesUserValues();
    view.hidesDimensions = config.Model.has(Trait::HiddenAntenna) && !view.takesOwnValues;
    std::vector<ChoiceList::Choice> points;
    for (int i = 0; i < antenna->GetOffsetCount(); ++i)
        points.push_back({antenna->GetOffsetAt(i)->Name, i});
    view.points = choices(points, setup.AntModelOffset);
    const CSurveyUtility &units = m_host.Units();
    view.height = shownLength(units.fromMetres(setup.AntHeight), units).number;
    const G2AntennaOffset *point = antenna->GetOffsetAt(setup.AntModelOffset);
    if (!point)
        return view;
    view.description = point->Name;
    const bool isKnown = m_gnss.IsReceiverResponding() || !antenna->FromReceiver;
    const auto millimetres
        = [isKnown](double value) { return isKnown ? QString::number(value, 'f', 1) : QStringLiteral("TBD"); };
    view.phaseCentre = millimetres(antenna->PhaseCentreL1);
    view.vertical = millimetres(point->Vertical);
    view.horizontal = millimetres(point->Horizontal);
    return view;
}

void AntennaPage::SetAntenna(int id)
{
    structAntennaSetupG2 &setup = m_gnss.Config.Profile.Antenna;
    if (id == setup.AntModel)
        return;
    setup.AntModel = id;
    setup.AntModelOffset = 0;
}

std::optional<Failure> AntennaPage::SetHeight(const QString &text)
{
    double &height = m_gnss.Config.Profile.Antenna.AntHeight;
    QString error;
    const auto metres = typedLength(m_host.Units(), text, height, &error);
    if (!metres)
        return Failure{error};
    if (const auto failure = m_gnss.Config.CheckAntennaHeight(*metres, m_host.Units()))
        return failure;
    height = *metres;
    return std::nullopt;
}

std::optional<Failure> AntennaPage::setMillimetres(const QString &text, double &value)
{
    QString error;
    const auto read = m_host.Units().RecallDistance(text, unit::Millimetre, unit::Millimetre, false, &error);
    if (!read)
        return Failure{error};
    value = *read;
    return std::nullopt;
}

// ---- Auto-record

ChoiceList AutoRecordPage::GetMethods() const
{
    return choices({{CLoadStr(text::RecordByDistance), 1}, {CLoadStr(text::RecordByTime), 0}}, m_record.AutoRecordMode);
}

ShownLength AutoRecordPage::GetDistance() const
{
    return shownLength(m_units.fromMetres(m_record.AutoRecordDistance), m_units);
}

bool AutoRecordPage::SetDistance(const QString &text)
{
    const auto metres = typedLength(m_units, text, m_record.AutoRecordDistance);
    if (!metres || !(*metres > 0))
        return false;
    m_record.AutoRecordDistance = *metres;
    return true;
}

bool AutoRecordPage::SetTime(const QString &text)
{
    const double seconds = CSurveyUtility::TextToDouble(text);
    if (!(seconds >= 1 && seconds <= 86400))
        return false;
    m_record.AutoRecordTime = int(seconds);
    return true;
}

// ---- Tolerances

ChoiceList TolerancePage::GetSolutions() const
{
    std::vector<ChoiceList::Choice> solutions;
    for (const int solution : {SOLUTION_MANUAL, SOLUTION_AUTONOMOUS, SOLUTION_SBAS, SOLUTION_CDGPS, SOLUTION_DGPS,
             SOLUTION_SERVICE1, SOLUTION_SERVICE2, SOLUTION_SERVICE3, SOLUTION_FLOAT, SOLUTION_PRECISE1,
             SOLUTION_PRECISE2, SOLUTION_PRECISE3, SOLUTION_FIXED})
        if (m_config.Model.SolutionTypes & solution)
            solutions.push_back({GetSolutionText(solution, m_config.Model, true), solution});
    return choices(solutions, m_set.Solution);
}

ChoiceList TolerancePage::GetUsages() const
{
    return choices({{CLoadStr(text::LogAlways), LogAlways}, {CLoadStr(text::LogWhenNeeded), LogIfAveragingFails},
                       {CLoadStr(text::LogByHand), LogStartedByHand}},
        m_set.PPUsage);
}

std::optional<TolerancePage::Problem> TolerancePage::Validate() const
{
    const bool hasPostProcessing = OffersPostProcessing();
    const int shortestTime
        = std::min({m_set.PPTime4SV, m_set.PPTime5SV, m_set.PPTime6SV, m_set.PPTime7SV, m_set.PPTime8SV});
    const struct {
        bool isWrong;
        Item item;
        int message;
    } checks[] = {
        {!m_set.RealTime && !(hasPostProcessing && m_set.PostProcess), None, text::NoToleranceActive},
        {OffersElevationMask() && (m_set.SVMask < 0 || m_set.SVMask > 89), ElevationMask, text::ElevationMaskWrong},
        {!(m_set.PDOP >= 1), Pdop, text::PdopLimitWrong},
        {m_set.SVs < 3, Satellites, text::SatelliteLimitWrong},
        {!(m_set.StdDevHorz > 0), Horizontal, text::HorizontalLimitWrong},
        {!(m_set.StdDevVert > 0), Vertical, text::VerticalLimitWrong},
        {m_set.Observations < 1, Observations, text::ObservationsWrong},
        {hasPostProcessing && m_set.PPUsage != LogAlways && !m_set.RealTime, Usage, text::UsageNeedsRealTime},
        {hasPostProcessing && m_set.PostProcess && shortestTime < 1, LoggingTime, text::LoggingTimeWrong},
    };
    std::optional<Problem> problem;
    for (const auto &check : checks)
        if (check.isWrong)
            problem = Problem{check.item, CLoadStr(check.message)};
    return problem;
}
