#include "survey/cogo/ui/boundary/offsettoolbar.h"

#include "datamodel/points/pointorigin.h"
#include "datamodel/xml/enumerations.h"
#include "project/projectcoding.h"
#include "shell/report.h"
#include "shell/ui/tools/selectlinebar.h"
#include "shell/ui/tools/toolresults.h"
#include "survey/cogo/boundary/offsetfigure.h"
#include "survey/cogo/boundary/pathstations.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/boundary/side.h"
#include "text_boundary.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

static double distanceToCorner(const Path &line, const PntXYZ &place)
{
    double nearest = HUGE_VAL;
    for (const Side &side : sidesOf(line))
        for (const std::size_t end : {side.first, side.last})
            nearest = std::min(nearest, dist(line.vertices[end].point, place));
    return nearest;
}

static QStringList namesOf(const Path &line)
{
    QStringList names;
    for (const PathVertex &vertex : line.vertices)
        names << vertex.point.name;
    names.removeAll(QString());
    return names;
}

COffsetToolbar::COffsetToolbar(Workbench &bench) : CogoBar(bench, barMode)
{
    addOutcome();
    m_kind = addChoice(CLoadStr(text::OffsetFind),
        {CLoadStr(text::OffsetKindPoint), CLoadStr(text::OffsetKindStation), CLoadStr(text::OffsetKindFigures)});
    m_start = addField<StationField>(CLoadStr(text::OffsetStartStation));
    m_point = addField<PointField>(CLoadStr(text::OffsetPoint));
    m_station = addField<StationField>(CLoadStr(text::OffsetStation));
    m_offset = addField<DistanceField>(CLoadStr(text::CogoOffset));
    m_side = addChoice(CLoadStr(text::OffsetSide), {CLoadStr(text::CogoLeft), CLoadStr(text::CogoRight)});
    breakRow();
    setDefaultControl(addStoreButton(), Store);
    addCommand(text::OffsetReverse, "arrow-left-right", Reverse);
    addCommand(text::OffsetOtherLine, "hand-index", OtherLine);
    addSmallDoneButton();
    for (TypedField *field : std::initializer_list<TypedField *>{m_start, m_station, m_offset})
        field->setValue(0);
    m_offset->onNegativeEntry([this] {
        if (m_side->currentIndex() != Both)
            m_side->setCurrentIndex(Left);
    });
    connect(m_kind, &QComboBox::currentIndexChanged, this, &COffsetToolbar::OnKindChanged);
    OnKindChanged();
}

void COffsetToolbar::chooseLine(const std::optional<MapPick> &point)
{
    const auto name = point ? projectPointOf(m_bench, *point, CLoadStr(text::CogoOffset)) : QString();
    if (!name)
        return;
    of<CSelectLineToolbar>(m_bench).start([this, name](const std::optional<MapPick> &line) {
        if (line)
            Activate(*line, *name);
    });
}

void COffsetToolbar::Activate(const MapPick &line, const QString &point)
{
    m_line = line.origin == MapPick::Project ? line.path : withoutNames(line.path);
    m_figure = line.figure;
    m_isOfDrawing = line.origin != MapPick::Project;
    const figure_rec *figure = m_bench.coding.figures().FindFigureById(m_figure);
    const auto name = [](const auto &vertex) { return vertex.point.name; };
    m_isWhole = figure && std::ranges::equal(figure->vertices, m_line.vertices, {}, name, name);
    if (!isInFront())
        m_point->setText(point);
    if (!point.isEmpty())
        m_kind->setCurrentIndex(StationOfPoint);
    open();
    refresh();
}

void COffsetToolbar::selectParallelLines() { m_kind->setCurrentIndex(OffsetFigures); }

COffsetToolbar::Kind COffsetToolbar::kind() const { return Kind(m_kind->currentIndex()); }

void COffsetToolbar::OnKindChanged()
{
    if (const auto found = kind() == StationOfPoint ? std::nullopt : std::exchange(m_found, std::nullopt)) {
        m_station->setValue(found->station);
        m_offset->setValue(std::abs(found->offset));
        m_side->setCurrentIndex(found->offset < 0 ? Left : Right);
    }
    if (kind() == OffsetFigures && m_side->count() == Both) {
        m_side->addItem(CLoadStr(text::OffsetBoth));
    } else if (kind() != OffsetFigures && m_side->count() > Both) {
        if (m_side->currentIndex() == Both)
            m_side->setCurrentIndex(Left);
        m_side->removeItem(Both);
    }
    setShown(m_start, kind() != OffsetFigures);
    setShown(m_point, kind() == StationOfPoint);
    setShown(m_station, kind() == PointAtStation);
    setShown(m_offset, kind() != StationOfPoint);
    setShown(m_side, kind() != StationOfPoint);
    refresh();
    if (!isInFront())
        return;
    askMap();
    if (kind() == StationOfPoint)
        focus(m_point);
}

const figure_rec *COffsetToolbar::wholeFigure() const
{
    return m_isWhole ? m_bench.coding.figures().FindFigureById(m_figure) : nullptr;
}

std::optional<Path> COffsetToolbar::presentLine() const
{
    if (m_figure && !m_bench.coding.figures().FindFigureById(m_figure))
        return std::nullopt;
    return m_isWhole ? Path::of(*wholeFigure()) : withCurrentCoordinates(m_line, m_bench.points);
}

ToolBar::Outcome COffsetToolbar::recompute(scene::Key sketch)
{
    const auto line = presentLine();
    if (kind() == StationOfPoint)
        m_found.reset();
    if (!line || line->isEmpty())
        return {CLoadStr(text::BoundaryLineGone)};
    drawPath(sketch, *line, {.weight = 3, .hasArrow = true});
    if (const QString problem = entryProblem(); !problem.isEmpty())
        return {problem};
    if (kind() == OffsetFigures)
        return BuildOffsetFigures(sketch, *line);
    return kind() == PointAtStation ? findPoint(sketch, *line) : findStation(sketch, *line);
}

void COffsetToolbar::drawOffset(scene::Key sketch, const PntXYZ &foot, const PntXYZ &point)
{
    if (dist(foot, point) > 0)
        m_bench.model.InsertSketchLine(sketch, foot, point, {.pattern = scene::LinePattern::Dashed, .hasArrow = true});
    markResult(sketch, m_result);
}

QString COffsetToolbar::showBeyond(scene::Key sketch, const PathStations &stations, double station, const PntXYZ &foot)
{
    const double beyond = stations.beyondLine(station);
    if (beyond == 0)
        return {};
    m_bench.model.InsertSketchLine(sketch, stations.PointAtStation(station - beyond).value_or(foot), foot,
        {.pattern = scene::LinePattern::Dashed});
    return QStringLiteral(", ")
        + CLoadStr(beyond < 0 ? text::OffsetBeforeStart : text::OffsetBeyondEnd)
              .arg(m_bench.units.FormatDistance(std::abs(beyond)));
}

ToolBar::Outcome COffsetToolbar::findPoint(scene::Key sketch, const Path &line)
{
    const auto station = m_station->value(), offset = m_offset->value();
    if (!station || !offset)
        return {CLoadStr(text::OffsetNeedsStation)};
    const PathStations stations(line, startStation(), scaleOfLine());
    const auto foot = stations.PointAtStation(*station);
    const double size = std::abs(*offset);
    const auto point = stations.PointAtStation(*station, m_side->currentIndex() == Left ? -size : size);
    const CSurveyUtility &units = m_bench.units;
    if (!foot || !point) {
        return {
            CLoadStr(text::OffsetBeyondLine)
                .arg(units.FormatDistance(startStation(), true), units.FormatDistance(stations.endStation(), true))};
    }
    m_result = *point;
    drawOffset(sketch, *foot, *point);
    return {coordinatesText(units, m_result) + showBeyond(sketch, stations, *station, *foot), true};
}

ToolBar::Outcome COffsetToolbar::findStation(scene::Key sketch, const Path &line)
{
    const auto point = m_point->point();
    if (!point)
        return {CLoadStr(text::OffsetNeedsPoint)};
    markKnown(sketch, *point);
    const PathStations stations(line, startStation(), scaleOfLine());
    m_found = stations.StationOffsetOfPoint(*point);
    const auto foot = m_found ? stations.PointAtStation(m_found->station) : std::nullopt;
    if (!foot)
        return {CLoadStr(text::OffsetNotBeside)
                    .arg(point->name, m_bench.units.FormatDistance(distanceToCorner(line, *point) / scaleOfLine()))};
    m_result = *foot;
    drawOffset(sketch, *foot, *point);
    const CSurveyUtility &units = m_bench.units;
    const QString station = units.FormatDistance(m_found->station, true);
    return {CLoadStr(text::OffsetFound).arg(station, units.FormatDistance(m_found->offset))
            + showBeyond(sketch, stations, m_found->station, *foot),
        true};
}

ToolBar::Outcome COffsetToolbar::BuildOffsetFigures(scene::Key sketch, const Path &line)
{
    m_copies.clear();
    const double offset = std::abs(m_offset->value().value_or(0)) * scaleOfLine();
    if (offset == 0)
        return {CLoadStr(text::OffsetNeedsOffset)};
    const int wanted = m_side->currentIndex();
    for (const WhichSide side : {Left, Right}) {
        if (wanted != side && wanted != Both)
            continue;
        const OffsetFigure copy = offsetFigure(line, side == Left ? -offset : offset);
        if (copy.problem == OffsetFigure::NoLength)
            return {CLoadStr(text::BoundaryNoLength)};
        if (copy.problem != OffsetFigure::None) {
            const int reason
                = copy.problem == OffsetFigure::ArcTooTight ? text::OffsetTooTight : text::OffsetTurnsRound;
            const QString where = u' ' + CLoadStr(side == Left ? text::OffsetOnLeft : text::OffsetOnRight);
            return {CLoadStr(reason) + (wanted == Both ? where : QString())};
        }
        m_copies.push_back(copy.path);
    }
    for (const Path &copy : m_copies)
        drawPath(
            sketch, copy, {.colour = scene::Colour::Foreground, .pattern = scene::LinePattern::Dashed, .weight = 2});
    return {CLoadStr(text::OffsetSidesHint), true};
}

void COffsetToolbar::store()
{
    if (kind() == OffsetFigures)
        return StoreOffsetFigures();
    storeComputedPoint(m_bench, PntXYZ(m_result), namesOf(presentLine().value_or(Path())) + sourcePoints());
}

void COffsetToolbar::StoreOffsetFigures()
{
    QStringList stored;
    const std::vector<Path> copies = m_copies; // a copy, because storing recomputes `m_copies`
    const StoreLinesOptions how{.sourcePoints = namesOf(presentLine().value_or(Path())) + sourcePointsOfValues()};
    if (const auto failure = storeLines(m_bench.project, m_bench.coding, copies, how, stored))
        CPrompt(CLoadStr(text::CogoOffset)).ShowMessage(failure->text);
    else
        showStoredNotice(stored);
}

void COffsetToolbar::run(int command)
{
    if (command == Reverse)
        OnReverseFigure();
    else if (command == OtherLine)
        chooseLine();
}

void COffsetToolbar::OnReverseFigure()
{
    if (const figure_rec *figure = wholeFigure()) {
        m_bench.coding.figures().ReverseFigure(*figure);
        m_figure = figure->id; // reversing has changed the id
    } else {
        m_line = m_line.reversed();
    }
}
