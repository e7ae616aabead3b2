#include "gnss/ui/gnssinstrument.h"

#include "foundation/text.h"
#include "gnss/ui/measure/gpsmeasuredlg.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "text_instrument.h"

#include <QScopedValueRollback>

namespace {

constexpr int recordingSound = 2;

} // namespace

GnssInstrument::GnssInstrument(GnssContext &context) : m_context(context), m_gnss(context.gnss)
{
    m_start.setSingleShot(true);
    connect(&m_start, &QTimer::timeout, this, &GnssInstrument::ShowMeasureDialog);
    connect(&m_gnss, &G2::refreshed, this, &GnssInstrument::followReceiver);
    connect(&m_gnss, &G2::recordDue, this, &GnssInstrument::record);
    connect(&m_gnss, &G2::newData, this, [this](const G2Data &data) {
        m_epoch = data;
        emit liveChanged();
    });
}

void GnssInstrument::followReceiver()
{
    // An old position must not look like the current one.
    if (m_gnss.GetSolutionStatus() <= SOLUTION_NONE && m_epoch.Position.SolutionType > SOLUTION_NONE) {
        m_epoch = {};
        emit liveChanged();
    }
    if (m_isRecording && !m_gnss.IsRecording())
        cancel();
    emit changed();
}

std::optional<Failure> GnssInstrument::whyNotReady(const Want &want) const
{
    if (!isConnected())
        return Failure{CLoadStr(text::InstrumentIsOff)};
    if (want.quantity != Want::Place)
        return Failure{CLoadStr(text::ReceiverHasNoAngles)};
    if (!m_gnss.IsMeasureAllowed())
        return Failure{CLoadStr(text::ReceiverHasNoPosition)};
    return std::nullopt;
}

bool GnssInstrument::ensureCoordinates()
{
    const G2DataPosGeod here = m_epoch.Position.Geodetic;
    return m_epoch.Position.SolutionType > SOLUTION_NONE
        ? m_context.host.ConfirmPlace(here.Latitude, here.Longitude)
        : m_context.host.Converter() || m_context.host.ApplyProjectSystem();
}

std::optional<Reading> GnssInstrument::live() const
{
    if (m_epoch.Position.SolutionType <= SOLUTION_NONE)
        return std::nullopt;
    std::optional<Reading> reading = readingOf(m_epoch.ToStatistics(), m_gnss.Config, m_context.host);
    if (reading) {
        m_context.base.follow(*reading);
        reading->speed = m_epoch.Position.Speed == unknownSpeed ? undefined : m_epoch.Position.Speed;
        reading->course = courseInProject(m_epoch.Position, m_context.host);
        reading->isCoarse = m_gnss.GetSolutionStatus() < m_gnss.Config.Profile.activeTolerance().Solution;
    }
    return reading;
}

MeasureMode GnssInstrument::defaultMode() const
{
    return kind() == InstrumentKind::GnssReference ? MeasureMode::BaseKnown : MeasureMode::GnssTopo;
}

double GnssInstrument::heightToPhaseCentre(double measuredMetres) const
{
    structAntennaSetupG2 antenna = m_gnss.Config.Profile.Antenna;
    antenna.AntHeight = measuredMetres;
    return antennaHeight(m_gnss.Config.CurrentAntenna(), antenna, HeightToPhaseCentre);
}

std::optional<Failure> GnssInstrument::checkAntennaHeight(double measuredMetres) const
{
    return m_gnss.Config.CheckAntennaHeight(measuredMetres, m_context.host.Units());
}

void GnssInstrument::noteStored(const Reading &reading, const Pnt &point)
{
    if (m_dialog)
        m_dialog->noteStored(point);
    if (!reading.gnss || reading.gnss->record.measuredAntennaHeight == m_gnss.Config.GetAntennaHeight(HeightAsMeasured))
        return;
    m_gnss.Config.Profile.Antenna.AntHeight = reading.gnss->record.measuredAntennaHeight;
    m_gnss.ProfileChanged();
    m_context.host.SaveSettings();
}

// ---- Measuring

void GnssInstrument::startMeasuring(const Want &want)
{
    m_want = want;
    m_start.start(); // deferred, because the windows that open would keep the caller waiting
}

void GnssInstrument::stopMeasuring()
{
    ++m_cancels;
    m_start.stop();
    if (m_dialog)
        m_dialog->abandon();
    if (std::exchange(m_isRecording, false)) {
        m_gnss.SetRecording(false);
        m_context.host.PlaySoundEvent(recordingSound);
    }
}

void GnssInstrument::ShowMeasureDialog()
{
    const int cancels = m_cancels;
    m_gnss.QueryLink();
    const bool isReady = isReadyToMeasure();
    if (cancels != m_cancels)
        return;
    if (isReady && m_want.isSeries) {
        m_gnss.StartRecording();
        m_isRecording = true;
        m_context.host.PlaySoundEvent(recordingSound);
        return;
    }
    const bool isUsed = isReady && occupy();
    if (cancels == m_cancels)
        finish(isUsed ? std::nullopt : std::optional(Failure()));
}

/// Returns whether a point can be measured: the dimensions and the height of the antenna must be known, and the
/// coordinate system must suit the place. Asks the surveyor if necessary.
bool GnssInstrument::isReadyToMeasure()
{
    const bool needsAntenna = kind() != InstrumentKind::GnssReference && m_gnss.Config.NeedsAntennaCheck();
    return (!needsAntenna || AskForAntenna(m_context)) && ensureCoordinates();
}

bool GnssInstrument::occupy()
{
    CGPSMeasureDlg dialog(m_context);
    m_dialog = &dialog;
    return dialog.RunForKind(m_want, std::bind_front(&GnssInstrument::handOver, this)) == CXGDialog::Ok;
}

bool GnssInstrument::handOver(Reading reading)
{
    m_context.base.follow(reading);
    return deliver(reading);
}

void GnssInstrument::record(const G2Data &data)
{
    if (!m_isRecording || m_isTakingEpoch) // epochs continue to arrive while a question is open
        return;
    const QScopedValueRollback taking(m_isTakingEpoch, true);
    const G2DataPosGeod &here = data.Position.Geodetic;
    if (!m_context.host.ConfirmPlace(here.Latitude, here.Longitude))
        return cancel();
    std::optional<Reading> reading = readingOf(data.ToStatistics(), m_gnss.Config, m_context.host);
    if (!reading)
        return;
    if (handOver(*reading))
        m_context.host.PlaySoundEvent(recordingSound);
    else
        cancel();
}
