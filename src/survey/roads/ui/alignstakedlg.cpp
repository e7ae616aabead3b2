#include "survey/roads/ui/alignstakedlg.h"

#include "document/roads/listname.h"
#include "foundation/text.h"
#include "mapview/ui/ndccontrol.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "survey/roads/roadsketch.h"
#include "survey/roads/roadstaking.h"
#include "survey/roads/roadstations.h"
#include "text_road_staking.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/theme/theme.h"
#include "units/surveyutility.h"

#include <QHBoxLayout>

using enum PropertyGrid::Kind;

namespace {

QString besideText(int side, const QString &length)
{
    return CLoadStr(side > 0 ? text::RoadStakeRight : text::RoadStakeLeft).arg(length);
}

/// Shows an adjustment separately from the offset, because it stays for the next station and the next edge.
QString sideText(const RoadStaking &staking, const CSurveyUtility &units)
{
    const RoadStakeChoice &choice = staking.choice();
    if (choice.offset == 0 && choice.adjustment == 0)
        return CLoadStr(text::RoadStakeCentre);
    return besideText(choice.side, stakeOffsetText(choice, units));
}

/// Says where the elevation of the stake comes from, if that isn't obvious: a stake beside a kerb may have another
/// elevation than the kerb.
QString elevationText(const RoadStaking &staking, const CSurveyUtility &units)
{
    const RoadStakeChoice &choice = staking.choice();
    const double elevation = staking.designElevation();
    if (!isDefined(elevation))
        return CLoadStr(text::RoadStakeNoElevation);
    if (staking.source() == ElevationSource::Profile)
        return choice.totalOffset() == 0 ? QString() : CLoadStr(text::RoadStakeCentreElevation);
    if (choice.adjustment == 0 && !staking.isBeyondSection())
        return {};
    const QString there
        = CLoadStr(staking.isBeyondSection() ? text::RoadStakeBeyondSection : text::RoadStakeElevationAt)
              .arg(units.FormatDistance(staking.elevationOffset()));
    const QString marked = units.FormatDistance(staking.chosenElevation() - choice.verticalOffset);
    if (choice.adjustment == 0 || marked == units.FormatDistance(elevation))
        return there;
    return there + u' ' + CLoadStr(text::RoadStakeElevationMarked).arg(units.FormatDistance(choice.offset), marked);
}

/// Returns the slope that a slope stake uses: that of the road or, without one, that of the settings.
QString slopeText(double own, double fromSettings)
{
    const bool isOfRoad = isDefined(own);
    return CLoadStr(isOfRoad ? text::RoadStakeOwnSlope : text::RoadStakeUsualSlope)
        .arg(isOfRoad ? own : fromSettings, 0, 'g', 4);
}

} // namespace

QString sourceLine(const RoadChoices &choices)
{
    switch (choices.source) {
    case ElevationSource::CrossSections:
        return CLoadStr(text::RoadStakeBySections).arg(choices.sectionSurface);
    case ElevationSource::Template:
        return CLoadStr(text::RoadStakeByTemplate).arg(choices.roadTemplate);
    case ElevationSource::Surface:
        return CLoadStr(text::RoadStakeBySurface).arg(choices.surface);
    case ElevationSource::Profile:
        break;
    }
    return choices.profile.isEmpty() ? CLoadStr(text::RoadStakeNoProfile)
                                     : CLoadStr(text::RoadStakeByProfile).arg(choices.profile);
}

QString stakeOffsetText(const RoadStakeChoice &choice, const CSurveyUtility &units)
{
    const QString offset = units.FormatDistance(choice.offset);
    if (choice.adjustment == 0)
        return offset;
    return offset + (choice.adjustment < 0 ? u" − "_qs : u" + "_qs) + units.FormatDistance(std::abs(choice.adjustment));
}

CAlignStakeDlg::CAlignStakeDlg(
    Workbench &bench, const AlignmentQM &road, const RoadChoices &choices, RoadStaking &staking)
    : PropertyPage(
        bench, CLoadStr(text::RoadStakeTitle).arg(road.getName()), QStringLiteral("alignment_staking_-_part_1.htm")),
      m_road(road),
      m_staking(staking),
      m_gap(distanceOfGap(road))
{
    SetSubtitle(sourceLine(choices));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::RoadStakePointButton), QStringLiteral("stake"));
    SetExtraButton(CLoadStr(text::RoadStakeSlopeButton), QStringLiteral("graph-up"));
    addButton(CLoadStr(text::RoadStakeRoadButton), QStringLiteral("signpost-split"), OpenRoad);
    SetDoneButton();
    addStationRow();
    addOffsetRows();
    addIntervalRow();
    addSteps();
    addViewButton();
    setFirstField(grid().findChild<CEditEx *>()); // the station, not the button for the view
}

// The controls

void CAlignStakeDlg::addStationRow()
{
    if (m_staking.source() != ElevationSource::CrossSections) {
        const auto refusal = [this](double station) {
            const bool isThere = isDefined(distanceOfStation(m_staking.line().stations(), station));
            return isThere ? QString() : CLoadStr(text::RoadStationLeftOut);
        };
        grid().add({text::RoadStakeStation, Station, [this] { return m_staking.choice().station; },
            [this](double station) { m_staking.setStation(station); }, {}, refusal});
        return;
    }
    const std::vector<double> distances = m_staking.sectionDistances();
    QStringList taken;
    for (const double distance : distances)
        takeListName(
            {m_bench.units.FormatDistance(m_staking.line().stations().DistanceToStation(distance), true)}, taken);
    const auto chosen = [=, this] {
        return taken.value(std::ranges::lower_bound(distances, m_staking.choice().distance - 1e-6) - distances.begin());
    };
    grid().addChoice(
        text::RoadStakeStation, [taken] { return taken; }, chosen,
        [=, this](const QString &station) { m_staking.setDistance(distances[std::size_t(taken.indexOf(station))]); });
}

void CAlignStakeDlg::addOffsetRows()
{
    const RoadStakeChoice &choice = m_staking.choice();
    grid().add(
        {text::RoadStakeOffset, Coordinate, [&choice] { return choice.offset == 0 ? 0 : choice.side * choice.offset; },
            [this](double offset) { m_staking.setOffset(offset); }});
    grid().add({text::RoadStakeAdjustment, Coordinate, [&choice] { return choice.adjustment; },
        [this](double adjustment) { m_staking.setAdjustment(adjustment); }});
    grid().add({text::RoadStakeElevation, Coordinate, [this] { return m_staking.designElevation(); },
        [this](double elevation) { m_staking.setDesignElevation(elevation); }, {},
        [this](double) {
            return isDefined(m_staking.sectionElevation()) ? QString() : CLoadStr(text::RoadStakeNeedsElevation);
        }});
    grid().add({text::RoadStakeVertical, Coordinate, [&choice] { return choice.verticalOffset; },
        [this](double offset) { m_staking.setVerticalOffset(offset); }});
    grid().add({text::RoadStakeTotal, Coordinate, [&choice] { return choice.totalOffset(); },
        [this, &choice](double total) { m_staking.setAdjustment(total - choice.offset); }});
}

void CAlignStakeDlg::addIntervalRow()
{
    if (m_staking.source() == ElevationSource::CrossSections)
        return;
    double &interval = m_bench.settings->program.stationInterval;
    const auto set = [this, &interval](double typed) {
        if (std::exchange(interval, typed) != typed)
            m_bench.settings.save();
    };
    grid().add({text::RoadStakeInterval, Coordinate, [&interval] { return interval; }, set, {},
        [](double typed) { return typed < 0 ? CLoadStr(text::RoadStakeIntervalNegative) : QString(); }});
}

void CAlignStakeDlg::addSteps()
{
    const auto addStep = [this](int caption, const std::function<void()> &step) {
        return addAction(caption, [this, step] {
            if (!grid().commit())
                return;
            step();
            refresh();
        });
    };
    for (const int direction : {-1, 1})
        m_stationSteps << addStep(direction < 0 ? text::RoadStakeBack : text::RoadStakeAhead,
            [this, direction] { m_staking.stepStation(direction, m_bench.settings->program.stationInterval); });
    for (const int direction : {-1, 1})
        addStep(direction < 0 ? text::RoadStakeToLeft : text::RoadStakeToRight, [this, direction] {
            m_staking.stepOffset(direction);
        })->setEnabled(m_staking.source() != ElevationSource::Surface);
}

void CAlignStakeDlg::addViewButton()
{
    auto *view = new CBtn({}, QStringLiteral("zoom-in"));
    view->setAccessibleName(CLoadStr(text::RoadStakeView));
    view->setFixedSize(Theme::smallestTarget, Theme::smallestTarget);
    connect(view, &CBtn::clicked, this, &CAlignStakeDlg::changeView);
    auto *corner = new QHBoxLayout(&drawing());
    corner->setContentsMargins(4, 4, 4, 4);
    corner->addWidget(view, 0, Qt::AlignTop | Qt::AlignRight);
}

// The drawing

bool CAlignStakeDlg::hasSectionView() const
{
    return m_staking.section() || m_staking.source() == ElevationSource::Surface;
}

void CAlignStakeDlg::changeView()
{
    enum Entry { ZoomIn, ZoomOut, Fit, Map };
    if (!grid().commit())
        return;
    const int entry = chooseEntry({CLoadStr(text::RoadStakeZoomIn), CLoadStr(text::RoadStakeZoomOut),
        CLoadStr(text::RoadStakeFit), CLoadStr(text::RoadStakeMap)});
    if (entry == Map)
        return lookAtMap();
    if (entry < 0)
        return;
    m_isZoomed = entry != Fit && hasSectionView();
    draw();
    if (entry != Fit)
        drawing().ZoomCamera(entry == ZoomIn ? 1.5 : 0.75);
}

void CAlignStakeDlg::draw()
{
    okButton()->setEnabled(m_staking.placeAt(0).has_value());
    extraButton()->setEnabled(m_staking.slopeTarget().has_value());
    for (CBtn *step : m_stationSteps)
        step->setEnabled(
            m_staking.source() == ElevationSource::CrossSections || m_bench.settings->program.stationInterval > 0);

    const scene::Key segment = newDrawing();
    if (!hasSectionView()) {
        m_isZoomed = false;
        const scene::Box whole = sketchCentreLine(m_bench.model, segment, *m_road.coordGeom().first());
        const scene::Box around = sketchStakePlan(m_bench.model, segment, m_staking);
        return fitPlan(around.isEmpty() ? whole : around);
    }
    const scene::Box box = sketchStakeSection(m_bench.model, segment, m_staking);
    const RoadStakeChoice &choice = m_staking.choice();
    const double elevation = m_staking.chosenElevation() - choice.verticalOffset;
    if (!m_isZoomed)
        fitDiagram(box);
    else if (isDefined(elevation))
        drawing().PanCamera(choice.side * choice.offset, elevation);
}

void CAlignStakeDlg::lookAtMap()
{
    showOnMap([this](scene::Key sketch) {
        sketchCentreLine(m_bench.model, sketch, *m_road.coordGeom().first());
        return sketchStakePlan(m_bench.model, sketch, m_staking);
    });
}

// Messages

QString CAlignStakeDlg::problem() const
{
    if (m_staking.placeAt(0))
        return {};
    return CLoadStr(m_staking.isOnRoad() ? text::RoadStakeNoGeometry : text::RoadStakeBeyondEnds);
}

QString CAlignStakeDlg::note() const
{
    if (!problem().isEmpty())
        return problem();
    QStringList sentences{m_bench.units.FormatDistance(m_staking.choice().station, true) + u' '
        + sideText(m_staking, m_bench.units) + u'.'};
    if (!m_staking.isOnRoad())
        sentences << CLoadStr(text::RoadStakeBeyondEnds);
    sentences << elevationText(m_staking, m_bench.units);
    if (isDefined(m_gap))
        sentences << CLoadStr(text::RoadStakeGap)
                         .arg(m_bench.units.FormatDistance(m_staking.line().stations().DistanceToStation(m_gap), true));
    const auto &fromSettings = m_bench.settings->staking;
    const bool hasSlopes = stakesSlopes && m_staking.slopeTarget();
    if (hasSlopes)
        sentences << CLoadStr(text::RoadStakeSlopes)
                         .arg(slopeText(m_staking.cutSlope(), fromSettings.cutSlope),
                             slopeText(m_staking.fillSlope(), fromSettings.fillSlope),
                             besideText(m_staking.choice().side,
                                 m_bench.units.FormatDistance(std::abs(m_staking.hinge().offset))));
    if (hasSlopes && !(isDefined(m_staking.cutSlope()) && isDefined(m_staking.fillSlope())))
        sentences << CLoadStr(m_staking.source() == ElevationSource::Template ? text::RoadStakeSetTemplateSlopes
                                                                              : text::RoadStakeSetSlopes);
    return sentences.join(u' ').simplified();
}

void CAlignStakeDlg::OnCommand(int command)
{
    if (command == OpenRoad)
        return EndDialog(command);
    if (!isUsable())
        return;
    if (!m_staking.slopeTarget())
        return tell(CLoadStr(text::RoadStakeNeedsElevation));
    EndDialog(command);
}

void CAlignStakeDlg::OnOK()
{
    if (isUsable())
        EndDialog(StakePoint);
}
