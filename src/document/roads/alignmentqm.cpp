#include "document/roads/alignmentqm.h"

#include "document/roads/coordgeomqm.h"
#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "text_roads.h"

#include <cmath>

namespace {

constexpr double smoothJoint = 0.000001; // degree
constexpr int startMarks = 7, endMarks = 8;
constexpr int startPicture = 1448, endPicture = 1443;

} // namespace

AlignmentQM *AlignmentQM::CreateCoordGeom(Alignments &set, const QString &name)
{
    auto created = std::make_unique<AlignmentQM>(&set);
    created->setName(name);
    created->raiseBits(complete);
    AlignmentQM *alignment = created.get();
    set.Alignment().append(std::move(created));
    alignment->CreateAlignmentSegment();
    alignment->coordGeom().append(std::make_unique<CoordGeomQM>())->raiseBits(complete);
    return alignment;
}

CoordGeomType *AlignmentQM::ElementAt(int index) const
{
    const CoordGeom *elements = coordGeom().first();
    const auto all = elements ? elements->GeomList().list() : std::vector<CoordGeomType *>();
    return index >= 0 && std::size_t(index) < all.size() ? all[std::size_t(index)] : nullptr;
}

bool AlignmentQM::HasValidStart() const
{
    const Start *start = getStart();
    return hasValue_StaStart() && start && isDefined(start->getEasting()) && isDefined(start->getNorthing());
}

// Editing

bool AlignmentQM::RotateElementsFrom(CoordGeomType *element, double angle, bool includesElement, bool turns)
{
    const CoordGeom *geometry = coordGeom().first();
    if (!geometry)
        return false;
    const PointType *previousEnd = nullptr;
    bool isFound = false;
    for (CoordGeomType *each : geometry->GeomList()) {
        const bool isElement = each == element;
        if (isFound || (isElement && includesElement))
            each->UpdateStart(previousEnd, each->StartDirection() + angle, turns);
        isFound |= isElement;
        if (const auto chain = dynamic_cast<Chain *>(each))
            chain->SetEndFromLastPoint();
        previousEnd = each->getEnd();
    }
    return isFound;
}

std::optional<AlignmentQM::Report> AlignmentQM::RecomputeStationing(bool forceTangential)
{
    const CoordGeom *geometry = coordGeom().first();
    if (!forceTangential || !geometry)
        return std::nullopt;
    int turned = 0;
    QString lines;
    double distance = 0;
    const CoordGeomType *previous = nullptr;
    for (CoordGeomType *element : geometry->GeomList()) {
        const bool isLine = element->kind() == kindLine;
        if (!isLine && element->kind() != kindCurve && element->kind() != kindSpiral)
            continue;
        const double station = DistanceToStation(distance);
        if (!previous) {
            if (const Start *start = getStart(); start && HasValidStart())
                element->UpdateStart(start, 0, false);
        } else if (!isLine || previous->kind() != kindLine) {
            const double bend = difazm(element->StartDirection(), previous->EndDirection());
            if (std::abs(bend) >= smoothJoint && RotateElementsFrom(element, bend, true, true)) {
                ++turned;
                const int name = isLine            ? int(text::TangentialLine)
                    : element->kind() == kindCurve ? int(text::TangentialCurve)
                                                   : int(text::TangentialSpiral);
                lines += CLoadStr(name) + stationText(*this, station) + '\n';
            }
        }
        element->setElementStart(station);
        if (const double length = element->planLength(); length > 0)
            distance += length;
        previous = element;
    }
    if (!turned)
        return std::nullopt;
    return Report{CLoadStr(text::TangentialTitle),
        CLoadStr(text::TangentialReport).arg(getName(), QString::number(turned)) + "\n\n" + lines};
}

// Profile and sections

ProfAlignQM *AlignmentQM::currentProfile() const
{
    ProfAlignQM *first = nullptr;
    for (const Profile *profile : profile())
        for (ProfAlignQM *each : profile->childList<ProfAlignQM>()) {
            if (!m_profileName.isEmpty() && each->getName() == m_profileName)
                return each;
            if (!first)
                first = each;
        }
    return first;
}

CrossSectsQM &AlignmentQM::haveCrossSects()
{
    if (CrossSectsQM *sections = crossSects())
        return *sections;
    return *setChild(std::make_unique<CrossSectsQM>());
}

CrossSectQM *AlignmentQM::FindCrossSection(double station) const
{
    const CrossSectsQM *sections = crossSects();
    return sections ? sections->FindAtStation(station) : nullptr;
}

QStringList AlignmentQM::ListSectionSurfaces() const
{
    QStringList labels;
    if (const CrossSectsQM *sections = crossSects())
        for (const CrossSectQM *section : sections->CrossSectList())
            for (const CrossSectSurfQM *surface : section->Surfaces())
                if (!labels.contains(surface->label()))
                    labels.append(surface->label());
    return labels;
}

std::vector<CrossSectSurfQM *> AlignmentQM::SectionsWith(const QString &label) const
{
    std::vector<CrossSectSurfQM *> surfaces;
    if (const CrossSectsQM *sections = crossSects())
        for (const CrossSectQM *section : sections->CrossSectList())
            if (CrossSectSurfQM *surface = label.isNull() ? section->Surfaces().first() : section->FindSurface(label))
                surfaces.push_back(surface);
    return surfaces;
}

// Map

void AlignmentQM::CreateAlignmentSegment()
{
    CreateNDCSegment(getName());
    setVisible();
}

void AlignmentQM::Rebuild(NDCModel &model)
{
    if (!segmentKey())
        CreateAlignmentSegment();
    if (const auto geometry = dynamic_cast<CoordGeomQM *>(coordGeom().first()))
        geometry->ComputeElements(model);
    raiseBits(drawn);
}

void AlignmentQM::DrawStationLabels(NDCModel &model, bool clearsOnly) const
{
    const AlignmentGeometry line = geometry();
    if (line.isEmpty())
        return;
    model.ClearMarkers(startMarks);
    model.ClearMarkers(endMarks);
    if (clearsOnly)
        return;
    const auto mark = [&](double distance, int picture, int category) {
        auto place = line.PointAtDistance(distance);
        if (!place)
            return;
        place->z = undefined;
        model.InsertPointMarker(
            Pnt(*place), picture, category, false, stationText(*this, line.stations().DistanceToStation(distance)));
    };
    mark(0, startPicture, startMarks);
    for (const AlignmentGeometry::Element &element : line.elements())
        if (element.length > 0)
            mark(element.end(), endPicture, endMarks);
}

void AlignmentQM::getHUDInfo(QString &info) const
{
    const AlignmentGeometry line = geometry();
    const auto station
        = [&](double distance) { return stationText(*this, line.stations().DistanceToStation(distance)); };
    const double length = line.length() > 0 ? line.length() : hasValue_Length() ? getLength() : 0;
    info = CLoadStr(text::AlignmentInfo) + getName() + "  " + getDesc() + '\n' + CLoadStr(text::AlignmentInfoStart)
        + station(0) + CLoadStr(text::AlignmentInfoEnd) + station(length) + '\n' + CLoadStr(text::AlignmentInfoLength)
        + lengthText(*this, length);
}
