#include "survey/setup/ui/orientatesetupdlg.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "shell/report.h"
#include "shell/ui/workbench.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_setup.h"
#include "text_totalstation_ui.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"

COrientateSetupDlg::COrientateSetupDlg(CSetupManager &manager, const SetupRecord &proposed)
    : m_manager(manager),
      m_setup(proposed)
{
    const CSurveyUtility &units = manager.bench().units;
    const COrientate &orientation = m_setup.orientation;
    SetHelpPage(QStringLiteral("Setup_Occupy_Point.htm"));
    m_occupied = addField<PointField>(*form(), CLoadStr(text::SetupOccupied), units);
    m_height = addField<DistanceField>(*form(), CLoadStr(text::SetupInstrumentHeight), units);
    m_ways = form()->addButtons(
        {{CLoadStr(text::SetupByPoint), "backsight"}, {CLoadStr(text::SetupByAzimuth), "compass"}});
    m_backsight = addField<PointField>(*form(), CLoadStr(text::SetupBacksightPoint), units);
    m_azimuth = addField<DirectionField>(*form(), CLoadStr(text::SetupBacksightAzimuth), units);
    m_targetHeight = addField<DistanceField>(*form(), CLoadStr(text::SetupTargetHeight), units);
    m_values = form()->addValues({});
    CBtn *targets = form()->addButtons({{CLoadStr(text::StationTargets), "prism"}}).first();

    m_occupied->setText(orientation.GetOccupiedPoint().value_or(Pnt()).name);
    m_backsight->setText(orientation.GetBacksightPoint().value_or(Pnt()).name);
    // The field is empty instead of 0, which would be overlooked.
    m_height->setValue(orientation.instrumentHeight > 0 ? orientation.instrumentHeight : undefined);
    m_targetHeight->setValue(presentTargetHeight());
    m_azimuth->setValue(normang(orientation.backsightAzimuth));
    for (CBtn *way : m_ways) {
        way->setCheckable(true);
        connect(way, &CBtn::clicked, this, [this, way] { chooseWay(way == m_ways.last()); });
    }
    for (PointField *field : {m_occupied, m_backsight})
        connect(field, &QLineEdit::textChanged, this, &COrientateSetupDlg::Refresh);
    // The proposed instrument height and azimuth belong to the proposed station. Another station clears them unless
    // they were changed, and the proposed one brings them back.
    for (TypedField *field : std::initializer_list<TypedField *>{m_height, m_azimuth})
        connect(m_occupied, &QLineEdit::textChanged, this,
            [field, station = m_occupied->text(), text = field->text(), value = field->value()](const QString &name) {
                if (name == station && field->text().isEmpty())
                    field->setValue(value.value_or(undefined));
                else if (name != station && !station.isEmpty() && field->text() == text)
                    field->clear();
            });
    connect(targets, &CBtn::clicked, this, [this] {
        const double before = presentTargetHeight();
        m_manager.station().ShowTargetManager(true);
        if (const double now = presentTargetHeight(); isDefined(now) && now != before) // otherwise a typed height stays
            m_targetHeight->setValue(now);
    });
    setFirstField(m_occupied);
    chooseWay(m_setup.isByAzimuth);
}

double COrientateSetupDlg::presentTargetHeight() const
{
    TotalStationTools &station = m_manager.station();
    const CTarget *target = station.station().GetCurrentTarget(T2::Backsight);
    const bool isMissing = target && target->lacksHeight();
    return isMissing ? undefined : station.instrument().targetHeight(Want::Backsight);
}

void COrientateSetupDlg::chooseWay(bool isByAzimuth)
{
    m_setup.isByAzimuth = isByAzimuth;
    m_ways.first()->setChecked(!isByAzimuth);
    m_ways.last()->setChecked(isByAzimuth);
    if (isByAzimuth)
        m_backsight->clear();
    form()->setShown(m_backsight, !isByAzimuth);
    form()->setShown(m_azimuth, isByAzimuth);
    Refresh();
}

void COrientateSetupDlg::Refresh()
{
    const JobState &job = m_manager.bench().job;
    QVector<ValueCard::Row> rows;
    if (!m_setup.isByAzimuth) {
        const Pnt from = m_occupied->point().value_or(Pnt()), to = m_backsight->point().value_or(Pnt());
        const double distance = std::hypot(to.x - from.x, to.y - from.y) / job.scale.cogoCalc_getScaleFactor();
        rows += {CLoadStr(text::SetupByAzimuth), distance > 0 ? directionText(job.units, azm(from, to)) : QString()};
        rows += {CLoadStr(text::SetupDistance), job.units.FormatDistance(distance)};
    }
    m_values->setRows(rows);
}

void COrientateSetupDlg::refuse(QWidget *field, const QString &reason)
{
    CPrompt(title()).ShowMessage(reason);
    form()->refuse(field);
}

std::optional<Pnt> COrientateSetupDlg::pointOf(PointField *field, int missing, int unknown)
{
    if (field->name().isEmpty()) {
        refuse(field, CLoadStr(missing));
        return std::nullopt;
    }
    const auto found = field->pointOrShowError(CLoadStr(unknown).arg(field->name()));
    if (!found)
        form()->refuse(field);
    return found;
}

void COrientateSetupDlg::OnOK()
{
    const auto occupied = pointOf(m_occupied, text::SetupNeedsOccupied, text::SetupOccupiedUnknown);
    if (!occupied)
        return;
    const auto backsight = m_setup.isByAzimuth
        ? std::nullopt
        : pointOf(m_backsight, text::SetupNeedsBacksight, text::SetupBacksightUnknown);
    if (!m_setup.isByAzimuth && !backsight)
        return;
    if (backsight && !(dist(*occupied, *backsight) > 0.001))
        return refuse(m_backsight, CLoadStr(text::SetupSamePoints));
    COrientate &orientation = m_setup.orientation;
    double azimuth = 0, targetHeight = 0;
    if (!m_height->readInto(orientation.instrumentHeight) || (m_setup.isByAzimuth && !m_azimuth->readInto(azimuth))
        || !m_targetHeight->readInto(targetHeight))
        return;
    orientation.SetOccupiedPoint(occupied->name);
    orientation.SetBacksightPoint(backsight.value_or(Pnt()).name);
    orientation.backsightAzimuth = azimuth;
    orientation.ComputeBacksightAzimuth();
    m_manager.station().setTargetHeight(T2::Backsight, targetHeight);
    CXGDialog::OnOK();
}
