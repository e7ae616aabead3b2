#include "totalstation/profile/profilet2.h"

#include "foundation/text.h"
#include "text_totalstation.h"
#include "totalstation/models/modelrecord.h"
#include "units/unitcodes.h"

using namespace t2;

namespace {

constexpr int disto3DPort = 70;
constexpr int disto3DBaud = 115200;
constexpr int defaultSecDiv = 30;
constexpr double maxLevelTolerance = 6;

int defaultSearchMode(ModelId id)
{
    if (isGeoComRobot(id))
        return PowerSearchRight;
    if (id == model::TpsGsi || id == model::ApL1a || id == model::Robot5600)
        return SearchAroundTelescope;
    if (id == model::Robotic)
        return SearchByRemoteControlFast;
    return id == model::Srx || id == model::SrxSecond ? SearchByRemoteLight : NoSearch;
}

} // namespace

CProfileT2::CProfileT2()
{
    ResetPortSettings(0);
    ResetPortSettings(1);
}

void CProfileT2::ResetPortSettings(int index)
{
    SerialPortSettings &port = Ports.at(size_t(index));
    port.Reset();
    port.Port = SerialPortSettings::bluetoothPort;
    if (const ModelRecord *model = index == 0 ? findModel(ModelId) : nullptr) {
        port.Baud = model->baud;
        port.DataBits = model->dataBits;
        port.StopBits = model->stopBits;
        port.Parity = model->parity;
    }
    if (index == 0 && ModelId == model::ApL1a) {
        port.Port = 1;
        port.Baud = 1200;
        port.DataBits = 7;
        port.Parity = EvenParity;
    } else if (index == 0 && ModelId == model::Disto3D) {
        port.Port = disto3DPort;
        port.Baud = disto3DBaud;
    }
}

void CProfileT2::SetDistoDefaults()
{
    ModelId = model::Disto3D;
    ResetPortSettings(0);
}

void CProfileT2::ResetForModel()
{
    ResetPortSettings(0);
    ResetPortSettings(1);
    EGLLevel = CProfileT2().EGLLevel;
    Search.Mode = defaultSearchMode(ModelId);
}

double CProfileT2::*CProfileT2::member(Tolerance kind)
{
    const std::array members{&CProfileT2::EDMDistMin, &CProfileT2::EDMDistMax, &CProfileT2::EDMDistStdDev,
        &CProfileT2::ToleranceHorzAngle, &CProfileT2::ToleranceVertAngle, &CProfileT2::ToleranceDistance};
    return members.at(size_t(kind - DistMin));
}

void CProfileT2::SetTolerance(Tolerance kind, double value)
{
    this->*member(kind) = kind >= HorzAngle ? std::abs(value) : value;
}

void CProfileT2::SetLevelSecDiv(int seconds)
{
    m_levelSecDiv = seconds == 20 || seconds == 60 ? seconds : defaultSecDiv;
}

void CProfileT2::SetLevelTolerance(double minutes)
{
    m_levelTolerance = minutes > 1 && minutes <= maxLevelTolerance ? minutes : maxLevelTolerance;
}

double CProfileT2::GetLevelToleranceIndex() const
{
    for (const double offered : {2, 3, 4, 6})
        if (std::abs(m_levelTolerance - offered) <= 0.001)
            return m_levelTolerance;
    return maxLevelTolerance;
}

QString CheckSetTolerances(const CProfileT2 &profile, double horizontalSeconds, double verticalSeconds, double distance,
    const CSurveyUtility &utility)
{
    const double distanceTolerance = utility.fromMetres(profile.ToleranceDistance);
    QStringList lines;
    if (std::abs(horizontalSeconds) > profile.ToleranceHorzAngle)
        lines += CLoadStr(text::T2HorizontalOverTolerance).arg(profile.ToleranceHorzAngle);
    if (std::abs(verticalSeconds) > profile.ToleranceVertAngle)
        lines += CLoadStr(text::T2VerticalOverTolerance).arg(profile.ToleranceVertAngle);
    if (std::abs(distance) > distanceTolerance)
        lines += CLoadStr(text::T2DistanceOverTolerance).arg(utility.FormatDistance(distanceTolerance));
    if (!lines.isEmpty())
        lines += CLoadStr(text::T2AcceptAnyway);
    return lines.join(u'\n');
}
