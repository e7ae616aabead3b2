#include "gnss/ui/base/gpsrefknowndlg.h"

#include "foundation/text.h"
#include "gnss/ui/corrections/gpslinkpage.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "gnss/ui/receiverwait.h"
#include "job/points/pointstore.h"
#include "shell/ui/tools/selectpointbar.h"
#include "shell/ui/workbench.h"
#include "text_gnss.h"
#include "text_gnss_base.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "units/unitcodes.h"

CGPSDlgRefKnown::CGPSDlgRefKnown(BaseSetup &setup, QWidget *parent)
    : CXGDialog(parent),
      m_setup(setup),
      m_gnss(setup.context.gnss),
      m_check(form()->addValues({{CLoadStr(text::BaseDistanceToReceiver)}, {CLoadStr(text::BaseHeightOverReceiver)},
          {CLoadStr(text::AntennaHeight)}})),
      m_fields(*form(), setup.context.host, CLoadStr(text::PositionGrid))
{
    SetTitle(CLoadStr(text::BaseKnownTitle));
    SetHelpPage(QStringLiteral("Reference_Receiver_Position.htm"));
    SetOkButton(CLoadStr(text::BaseKnownButton));
    connect(addButton(CLoadStr(text::BasePickButton), QStringLiteral("geo-alt"), Extra + 1), &CBtn::clicked, this,
        &CGPSDlgRefKnown::pickPoint);
    connect(
        addButton(CLoadStr(text::BaseAntennaButton), QStringLiteral("rover"), Extra + 2), &CBtn::clicked, this, [this] {
            CPageGPSCfgAnt(m_setup.context).DoModal();
            Refresh();
        });
    connect(&m_fields, &PositionFields::edited, this, [this] {
        m_pickedPoint.clear();
        Refresh();
    });
    connect(&m_gnss, &G2::newData, this, [this] {
        if (isVisible())
            Refresh();
    });
}

void CGPSDlgRefKnown::LoadConfiguredPosition()
{
    // As a base, the receiver would report the position that it was given instead of measuring one, so its link is
    // closed. A base that is sending is left alone until it gets a new position.
    if (!m_setup.context.base.isRunning() && m_gnss.IsConnected() && !m_gnss.GetDataCopy()->Position.IsMeasured)
        RunReceiverTask(m_gnss, g2tasks::closeCorrectionLink());
    const structReferenceG2 &last = m_gnss.Config.Profile.Reference;
    const GeodeticPosition mark = m_setup.context.base.corrected(
        geodeticAt(last.ReferenceLatitude, last.ReferenceLongitude, last.ReferenceHeight));
    const bool hasNone = mark.latitude == 0 && mark.longitude == 0;
    m_fields.setPosition(hasNone
            ? KnownPosition()
            : KnownPosition::ofGeodetic(m_setup.context.host, mark.latitude, mark.longitude, mark.height));
    m_fields.setGrid(false);
    m_pickedPoint.clear();
    Refresh();
}

QString CGPSDlgRefKnown::length(double metres) const
{
    return m_setup.context.host.Units().FormatDistance(metres, false, unit::Metre);
}

void CGPSDlgRefKnown::Refresh()
{
    const KnownPosition &position = m_fields.position();
    const auto misfit = position.hasGeodetic() ? misfitOf(position.geodetic, m_gnss.GetDataCopy()) : std::nullopt;
    m_check->setValue(0, misfit ? length(misfit->distance) : QString());
    m_check->setValue(1, misfit ? length(misfit->rise) : QString());
    m_check->setValue(2, m_setup.antennaHeightText());
    SetSubtitle(m_pickedPoint.isEmpty() ? QString() : CLoadStr(text::BaseOnPoint).arg(m_pickedPoint));
    okButton()->setEnabled(position.isComplete());
}

void CGPSDlgRefKnown::pickPoint()
{
    EndModeless();
    ToolBar::of<CSelectPointToolbar>(m_setup.bench)
        .start(CLoadStr(text::BasePickTitle), m_pickedPoint, [dialog = QPointer(this)](const auto &name) {
            if (!dialog || !dialog->m_gnss.IsConnected())
                return;
            if (name)
                dialog->takePoint(*name);
            dialog->ShowModeless();
            dialog->okButton()->setFocus();
        });
}

void CGPSDlgRefKnown::takePoint(const QString &name)
{
    const CSvPnts &points = m_setup.bench.points;
    const CgPointQM *point = points.FindPoint(name);
    const KnownPosition position = point
        ? KnownPosition::ofPoint(m_setup.context.host, *points.pointRecord(name), points.positionOf(*point))
        : KnownPosition();
    if (!position.isComplete())
        return CPrompt(title()).ShowMessage(CLoadStr(text::BasePointNotConverted).arg(name));
    m_fields.setPosition(position);
    m_fields.setGrid(false);
    m_pickedPoint = name;
    Refresh();
}

void CGPSDlgRefKnown::OnOK()
{
    const KnownPosition position = m_fields.position();
    if (!position.isComplete() || !m_setup.isReady(position.geodetic))
        return;
    const BasePlace place{.mark = position.geodetic,
        .point = m_setup.bench.points.pointRecord(m_pickedPoint),
        .isOnGrid = position.isOnGrid};
    if (!m_setup.setUp(place, title()))
        return;
    ShowLinkPage(m_setup.context);
    CXGDialog::OnOK();
}
