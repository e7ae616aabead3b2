#include "gnss/ui/base/gpsrefautodlg.h"

#include "coordsys/localtransformation.h"
#include "foundation/text.h"
#include "gnss/ui/corrections/gpslinkpage.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "gnss/ui/receiverwait.h"
#include "text_answers.h"
#include "text_gnss.h"
#include "text_gnss_base.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/unitcodes.h"

#include <QLabel>
#include <QScopedValueRollback>

namespace {

constexpr int antennaCommand = CXGDialog::Extra + 1;

} // namespace

CGPSDlgRefAuto::CGPSDlgRefAuto(BaseSetup &setup, QWidget *parent)
    : CXGDialog(parent),
      m_setup(setup),
      m_gnss(setup.context.gnss),
      m_average(m_gnss.Config.Profile.Tolerances[0])
{
    SetTitle(CLoadStr(text::BaseAverageTitle));
    SetHelpPage(QStringLiteral("Reference_Receiver_Position.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::BaseAverageButton));
    SetExtraButton(CLoadStr(text::BaseAverageRestart), QStringLiteral("arrow-repeat"));
    addButton(CLoadStr(text::BaseAntennaButton), QStringLiteral("rover"), antennaCommand);
    const CSurveyUtility &units = setup.context.host.Units();
    m_status = form()->addHeading({});
    m_mean = form()->addValues({{CLoadStr(text::Latitude)}, {CLoadStr(text::Longitude)},
        {CLoadStr(text::EllipsoidalHeight)}, {CLoadStr(text::AntennaHeight)}});
    m_point = addField<PointField>(*form(), CLoadStr(text::BaseKnownPoint), units);
    m_pointPlace = form()->addValues(
        {{units.GetCoordinateLabel(0)}, {units.GetCoordinateLabel(1)}, {units.GetCoordinateLabel(2)},
            {CLoadStr(text::BaseDistanceToReceiver)}, {CLoadStr(text::BaseHeightOverReceiver)}});
    m_groundNote = form()->addNote(CLoadStr(text::BaseTiedToGround));
    connect(m_point, &QLineEdit::textChanged, this, &CGPSDlgRefAuto::Refresh);
    connect(&m_gnss, &G2::newData, this, &CGPSDlgRefAuto::OnG2Message);
}

bool CGPSDlgRefAuto::EnableInputs(bool withKnownPoint)
{
    m_hasKnownPoint = withKnownPoint;
    form()->setShown(m_point, withKnownPoint);
    form()->setShown(m_pointPlace, withKnownPoint);
    if (!withKnownPoint && !confirmFit(text::BaseAverageHasTransformation))
        return false;
    if (m_gnss.IsConnected() && !RunReceiverTask(m_gnss, g2tasks::closeCorrectionLink()))
        return false; // as a base, the receiver would keep reporting the position that it was given
    RestartAveraging();
    m_isAveraging = true;
    return true;
}

bool CGPSDlgRefAuto::confirmFit(int question)
{
    return IsIdentity(m_setup.context.host.Localization())
        || CPrompt(title()).confirmAction(CLoadStr(question), text::AnswerGoOn, text::AnswerCancel);
}

void CGPSDlgRefAuto::RestartAveraging()
{
    m_average.RestartAveraging();
    m_sinceStart.start();
    m_status->setText(CLoadStr(text::BaseAverageWaits));
    Refresh();
}

void CGPSDlgRefAuto::OnG2Message(const G2Data &epoch)
{
    if (!m_isAveraging)
        return;
    const QString refusal = m_average.take(epoch);
    const double minutes = double(m_sinceStart.elapsed() / 1000) / 60;
    m_status->setText(refusal.isEmpty()
            ? CLoadStr(text::BaseAverageStatus).arg(m_average.epochCount()).arg(minutes, 0, 'f', 1)
            : CLoadStr(text::BaseAverageRefused).arg(refusal));
    Refresh();
}

void CGPSDlgRefAuto::Refresh()
{
    const CSurveyUtility &units = m_setup.context.host.Units();
    const GeodeticPosition mean = m_average.mean();
    m_mean->setValue(0, units.FormatAngle(mean.latitude, false, unit::Degrees, unit::Latitude));
    m_mean->setValue(1, units.FormatAngle(mean.longitude, false, unit::Degrees, unit::Longitude));
    m_mean->setValue(2, units.FormatDistance(mean.height, false, unit::Metre));
    m_mean->setValue(3, m_setup.antennaHeightText());
    const std::optional<Pnt> point = m_point->point();
    const PntXYZ place = point ? PntXYZ(*point) : KnownPosition().place;
    for (int which = 0; which < 3; ++which)
        m_pointPlace->setValue(which, units.FormatCoordinate(place, which));
    const BasePlace there = point ? m_setup.context.base.placeOn(*point, mean) : BasePlace();
    const bool isKnown = there.point.has_value(); // by the coordinate system
    m_pointPlace->setValue(
        3, isKnown ? units.FormatDistance(metresBetween(there.mark, mean), false, unit::Metre) : QString());
    m_pointPlace->setValue(
        4, isKnown ? units.FormatDistance(there.mark.height - mean.height, false, unit::Metre) : QString());
    // Only a site with its own coordinates is tied by this base.
    form()->setShown(m_groundNote, m_average.epochCount() > 0 && !there.tiedTo.isEmpty());
    okButton()->setEnabled(m_average.epochCount() > 0);
}

void CGPSDlgRefAuto::OnCommand(int command)
{
    if (command == antennaCommand)
        CPageGPSCfgAnt(m_setup.context).DoModal();
    RestartAveraging();
}

void CGPSDlgRefAuto::OnOK()
{
    const QScopedValueRollback frozen(m_isAveraging, false);
    const GeodeticPosition mean = m_average.mean();
    if (m_average.epochCount() == 0 || !m_setup.isReady(mean))
        return RestartAveraging();
    const auto position = KnownPosition::ofGeodetic(m_setup.context.host, mean.latitude, mean.longitude, mean.height);
    if (!position.isComplete())
        return CPrompt(title()).ShowMessage(CLoadStr(text::SeedNotConverted));
    BasePlace place{.mark = mean, .isAverage = true};
    if ((m_hasKnownPoint && !takeKnownPoint(place)) || !m_setup.setUp(place, title()))
        return;
    m_status->setText(CLoadStr(text::BaseAverageDone));
    if (!place.tiedTo.isEmpty())
        PassingNotice::showText(
            CLoadStr(text::BaseTied).arg(place.tiedTo).arg(m_setup.context.host.Localization().scale, 0, 'f', 6));
    ShowLinkPage(m_setup.context);
    CXGDialog::OnOK();
}

bool CGPSDlgRefAuto::takeKnownPoint(BasePlace &place)
{
    const std::optional<Pnt> known = m_point->point();
    if (known && isDefined(known->z)) {
        place = m_setup.context.base.placeOn(*known, place.mark);
        return place.tiedTo.isEmpty() || confirmFit(text::BaseAverageReplacesTransformation);
    }
    CPrompt(title()).ShowMessage(
        known ? CLoadStr(text::BasePointHasNoElevation).arg(known->name) : CLoadStr(text::BaseAverageNeedsPoint));
    form()->refuse(m_point);
    return false;
}
