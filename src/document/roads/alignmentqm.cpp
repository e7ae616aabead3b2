#include "document/roads/alignmentqm.h"

#include "datamodel/roads/joints.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/listname.h"
#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "text_roads.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double smoothJoint = 0.000001; // degrees
constexpr double samePlace = 0.0000001;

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

std::vector<CoordGeomType *> AlignmentQM::elements() const
{
    const CoordGeom *centreLine = coordGeom().first();
    return centreLine ? centreLine->GeomList().list() : std::vector<CoordGeomType *>();
}

CoordGeomType *AlignmentQM::ElementAt(int index) const
{
    const std::vector<CoordGeomType *> all = elements();
    return index >= 0 && std::size_t(index) < all.size() ? all[std::size_t(index)] : nullptr;
}

bool AlignmentQM::HasValidStart() const
{
    const Start *start = getStart();
    return hasValue_StaStart() && start && isDefined(start->getEasting()) && isDefined(start->getNorthing());
}

// Editing

void AlignmentQM::RotateElementsFrom(const CoordGeomType *element, const PntXYZ &from, const PntXYZ &to, double angle)
{
    const CoordGeom *geometry = coordGeom().first();
    if (!geometry || !crds_xyDefined(from) || !crds_xyDefined(to))
        return;
    angle = std::abs(angle) >= smoothJoint ? angle : 0;
    if (angle == 0 && dist(from, to) < samePlace)
        return;
    bool isFound = false;
    for (CoordGeomType *each : geometry->GeomList()) {
        isFound |= each == element;
        if (isFound && each->kind() == kindChain)
            return;
        if (isFound)
            moveRigidly(*each, from, to, angle);
    }
}

static bool isMeantToBeSmooth(const CoordGeomType &before, const CoordGeomType &after)
{
    const auto isCurved
        = [](const CoordGeomType &each) { return each.kind() == kindCurve || each.kind() == kindSpiral; };
    return before.kind() != kindChain && after.kind() != kindChain && (isCurved(before) || isCurved(after));
}

std::optional<AlignmentQM::Report> AlignmentQM::RecomputeStationing(const std::vector<const CoordGeomType *> &toSmooth)
{
    const CoordGeom *geometry = coordGeom().first();
    if (!geometry)
        return std::nullopt;
    const StationNumbers numbers = stations();
    QStringList turned;
    double distance = 0;
    const CoordGeomType *previous = nullptr;
    for (CoordGeomType *element : geometry->GeomList()) {
        const double station = numbers.DistanceToStation(distance);
        if (previous && std::ranges::count(toSmooth, element) && isMeantToBeSmooth(*previous, *element)) {
            const Joint start = startOf(*element);
            const double bend = difazm(start.direction, endOf(*previous).direction);
            if (std::abs(bend) >= smoothJoint) {
                RotateElementsFrom(element, start.place, start.place, bend);
                const int name = element->kind() == kindCurve ? int(text::TangentialCurve)
                    : element->kind() == kindSpiral           ? int(text::TangentialSpiral)
                                                              : int(text::TangentialLine);
                turned << CLoadStr(name) + stationText(*this, station);
            }
        }
        element->setElementStart(station);
        if (const double length = element->planLength(); length > 0)
            distance += length;
        previous = element;
    }
    setLength(distance);
    if (turned.isEmpty())
        return std::nullopt;
    return Report{CLoadStr(text::TangentialTitle),
        CLoadStr(text::TangentialReport).arg(getName(), QString::number(turned.size())) + "\n\n" + turned.join('\n')};
}

// Profile and sections

std::vector<std::pair<QString, ProfAlignQM *>> AlignmentQM::namedProfiles() const
{
    std::vector<std::pair<QString, ProfAlignQM *>> all;
    QStringList taken;
    for (const Profile *profile : profile())
        for (ProfAlignQM *each : profile->childList<ProfAlignQM>())
            all.emplace_back(
                takeListName({each->getName(), profile->getName(), CLoadStr(text::UnnamedProfile)}, taken), each);
    return all;
}

ProfAlignQM *AlignmentQM::currentProfile() const
{
    for (const auto &[name, profile] : namedProfiles())
        if (m_profileName.isEmpty() || name == m_profileName)
            return profile;
    return nullptr;
}

CrossSectsQM &AlignmentQM::ensureCrossSects()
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
    const scene::Key sketch = model.OpenSketch(QStringLiteral("stationlabels"));
    if (clearsOnly)
        return;
    const auto label = [&](double distance, Mark mark) {
        if (const auto place = line.PointAtDistance(distance))
            model.MarkPosition(sketch, {place->x, place->y}, mark, {},
                stationText(*this, line.stations().DistanceToStation(distance)));
    };
    label(0, Mark::Observed);
    for (const AlignmentGeometry::Element &element : line.elements())
        if (element.length > 0)
            label(element.end(), Mark::Further);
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
