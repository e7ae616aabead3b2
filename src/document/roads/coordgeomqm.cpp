#include "document/roads/coordgeomqm.h"

#include "document/lxdocqm.h"
#include "document/points/cgpointsqm.h"
#include "drawing/ndcmodel.h"
#include "drawing/runs.h"
#include "foundation/geometry/longway.h"
#include "foundation/text.h"
#include "text_roads.h"
#include "units/surveyutility.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int splinePieces = 10; // between two points of a smooth curve

} // namespace

const CSurveyUtility *unitsOf(const Object &object)
{
    const Object *root = &object;
    while (root->parent())
        root = root->parent();
    const auto document = dynamic_cast<const LXDocQM *>(root);
    const auto points = document ? dynamic_cast<const CgPointsQM *>(document->cgPoints().activeSet()) : nullptr;
    return points ? points->rules().units : nullptr;
}

QString stationText(const Object &object, double station)
{
    const CSurveyUtility *units = unitsOf(object);
    return units ? units->FormatDistance(station, true) : d2sta(station);
}

QString lengthText(const Object &object, double length)
{
    const CSurveyUtility *units = unitsOf(object);
    return units ? units->FormatDistance(length) : QString::number(length, 'f', 3);
}

static void addLine(QString &info, const QString &line) { info += (info.isEmpty() ? "" : "\n") + line; }

void LineQM::getHUDInfo(QString &info) const
{
    Line::getHUDInfo(info);
    addLine(info, CLoadStr(text::LineInfo).arg(lengthText(*this, planLength())));
}

ReadCheck CurveQM::OnStartElement(const char **attributes)
{
    calcMask = fromRadiusAndDelta;
    return Curve::OnStartElement(attributes);
}

void CurveQM::getHUDInfo(QString &info) const
{
    Curve::getHUDInfo(info);
    addLine(info, CLoadStr(text::CurveInfo));
}

void SpiralQM::getHUDInfo(QString &info) const
{
    Spiral::getHUDInfo(info);
    addLine(info, CLoadStr(text::SpiralInfo));
}

bool InsertGeometry(NDCModel &model, quint32 segment, const CoordGeomType &element)
{
    const auto flat = [](PntXYZ place) {
        place.z = undefined;
        return place;
    };
    const std::vector<PlanPiece> pieces = element.pieces();
    for (const PlanPiece &piece : pieces) {
        const PntXYZ start = flat(piece.start()), end = flat(piece.end());
        if (piece.shape() == PlanPiece::Straight) {
            model.InsertLine(segment, start, end);
        } else if (piece.shape() == PlanPiece::Arc) {
            model.InsertCurveArc(segment, start, flat(piece.pointAt(piece.length() / 2)), end);
        } else {
            std::vector<PntXYZ> line = piece.chordedLine();
            std::ranges::transform(line, line.begin(), flat);
            line.front() = start;
            line.back() = end;
            model.InsertPolyline(segment, line);
        }
    }
    return !pieces.empty();
}

bool DrawGeometry(NDCModel &model, CoordGeomType &element)
{
    if (!element.segmentKey())
        element.CreateNDCSegment({});
    if (!element.segmentKey())
        return false;
    model.scene().clear(element.segmentKey(), scene::Scene::Items);
    element.raiseBits(Object::drawn);
    return InsertGeometry(model, element.segmentKey(), element);
}

std::vector<segment_pnt> getSegment(const CoordGeomType &element)
{
    const auto vertexOf = [](const PointType &point, int kind) {
        segment_pnt vertex;
        point.getPnt(vertex.point);
        vertex.kind = kind;
        return vertex;
    };
    const std::vector<PlanPiece> pieces = element.pieces();
    if (pieces.empty())
        return {};
    if (element.kind() == kindLine)
        return {vertexOf(*element.getStart(), Straight), vertexOf(*element.getEnd(), Straight)};
    const auto curve = dynamic_cast<const Curve *>(&element);
    if (!curve)
        return {};
    PntXYZ centre;
    curve->getCenter()->getPnt(centre);
    const PlanPiece &arc = pieces.front();
    const int direction = difazm(arc.azimuthAt(0), arc.azimuthAt(arc.length() / 4)) > 0 ? 1 : -1;
    const bool isLong = isLongWay(arc.start(), centre, arc.end(), direction);
    return {vertexOf(*element.getStart(), Straight), vertexOf(*curve->getCenter(), isLong ? LongArc : ShortArc),
        vertexOf(*element.getEnd(), Straight)};
}

void CoordGeomQM::ComputeElements(NDCModel &model)
{
    if (!segmentKey())
        CreateNDCSegment({});
    for (CoordGeomType *element : GeomList())
        DrawGeometry(model, *element);
    raiseBits(drawn);
}

// From figures

double CoordGeomQM::NewElementStation() const
{
    const auto alignment = dynamic_cast<const Alignment *>(parent());
    return alignment ? alignment->DistanceToStation(getLength()) : 0;
}

void CoordGeomQM::AddLine(const PntXYZ &start, const PntXYZ &end)
{
    auto line = std::make_unique<LineQM>();
    line->Init();
    const std::pair<PointType *, const PntXYZ *> ends[] = {{line->getStart(), &start}, {line->getEnd(), &end}};
    for (const auto &[point, place] : ends) {
        point->setEasting(place->x);
        point->setNorthing(place->y);
        point->setElevation(place->z);
    }
    line->UpdateLengthAndDir();
    line->setStaStart(NewElementStation());
    GeomList().append(std::move(line));
}

void CoordGeomQM::AddCentreArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay)
{
    const auto turn = arcTurn(start, centre, end, isLongWay);
    if (!turn)
        return AddLine(start, end);
    auto curve = std::make_unique<CurveQM>();
    curve->Init(start, centre, end, turn->direction > 0);
    curve->calcMask = CurveQM::fromRadiusAndDelta;
    curve->Validate();
    curve->setStaStart(NewElementStation());
    GeomList().append(std::move(curve));
}

void CoordGeomQM::AddThreePointArc(const PntXYZ &start, const PntXYZ &onCurve, const PntXYZ &end)
{
    ThreePointArc arc;
    const bool isArc = !arc.tsc3ptc_calc3PntCurve(start, onCurve, end);
    const auto info = arc.c3ptc_getCurveInfo();
    const auto add = [&](const PntXYZ &from, const PntXYZ &to) {
        // If the three points lie on a line, draw lines instead, so that the alignment has no gap.
        if (!isArc || !info)
            return AddLine(from, to);
        auto curve = std::make_unique<CurveQM>();
        curve->Init(from, arc.centre(), to, info->direction > 0);
        curve->calcMask = CurveQM::fromRadiusAndDelta;
        curve->Validate();
        curve->setStaStart(NewElementStation());
        GeomList().append(std::move(curve));
    };
    // If the point on the curve has an elevation, the grade may change there, so the arc is divided.
    if (!isDefined(onCurve.z))
        return add(start, end);
    add(start, onCurve);
    add(onCurve, end);
}

void CoordGeomQM::AddSpline(std::span<const segment_pnt> run, const PntXYZ *before, const PntXYZ *after)
{
    std::vector<PntXYZ> places;
    for (const segment_pnt &vertex : run)
        places.push_back(vertex.point);
    const std::vector<PntXYZ> curve = smoothVertices(places, before, after, splinePieces);
    for (std::size_t i = 1; i < curve.size(); ++i)
        AddLine(curve[i - 1], curve[i]);
}

/// Returns whether the figure is closed and its first and last sides are smooth, so that it has no corner where they
/// meet.
static bool isSmoothLoop(std::span<const segment_pnt> vertices)
{
    return vertices.size() > 3 && vertices[1].kind == SplineCurve && vertices.back().kind == SplineCurve
        && vertices.front().point.x == vertices.back().point.x && vertices.front().point.y == vertices.back().point.y;
}

void CoordGeomQM::BuildFromFigure(std::span<const segment_pnt> vertices)
{
    const bool isLoop = isSmoothLoop(vertices);
    for (std::size_t from = 0; from + 1 < vertices.size();) {
        std::size_t to = from + 1;
        const int kind = vertices[to].kind;
        const PntXYZ &start = vertices[from].point, &next = vertices[to].point;
        if (kind == SplineCurve) {
            while (to + 1 < vertices.size() && vertices[to + 1].kind == SplineCurve)
                ++to;
            AddSpline(vertices.subspan(from, to - from + 1),
                isLoop && from == 0 ? &vertices[vertices.size() - 2].point : nullptr,
                isLoop && to + 1 == vertices.size() ? &vertices[1].point : nullptr);
        } else if (kind == Straight || to + 1 == vertices.size()) {
            AddLine(start, next);
        } else {
            const PntXYZ &end = vertices[++to].point;
            kind == ArcThrough ? AddThreePointArc(start, next, end) : AddCentreArc(start, next, end, kind == LongArc);
        }
        from = to;
    }
}

// To survey points

std::optional<Failure> CoordGeomQM::StoreAsPoints(const PointKeeper &keeper) const
{
    std::optional<Pnt> last;
    for (const CoordGeomType *element : GeomList()) {
        for (segment_pnt &vertex : getSegment(*element)) {
            const bool isThere = last && std::abs(last->x - vertex.point.x) <= 0.00001
                && std::abs(last->y - vertex.point.y) <= 0.00001;
            if (isThere)
                continue;
            if (auto failure = keeper.store(vertex.point))
                return failure;
            if (keeper.addToFigure)
                keeper.addToFigure(vertex.point, vertex.kind);
            last = vertex.point;
        }
    }
    return std::nullopt;
}
