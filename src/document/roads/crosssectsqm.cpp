#include "document/roads/crosssectsqm.h"

#include "document/roads/alignmentqm.h"
#include "document/roads/coordgeomqm.h"
#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "text_roads.h"

#include <cmath>

namespace {
constexpr double sameStation = 1e-8; // behind station equations, stations differ by rounding
}

// One surface

QString CrossSectSurfQM::label() const { return getDesc().isEmpty() ? getName() : getName() + " (" + getDesc() + ')'; }

static const CrossSectQM *sectionOf(const CrossSectSurfQM &surface)
{
    return dynamic_cast<const CrossSectQM *>(surface.parent());
}

static std::optional<PntXYZ> placeOf(const CrossSectSurfQM &surface, const AlignmentGeometry &line, double distance,
    int index, double extraOffset, bool outward)
{
    const auto pair = surface.getOffsetElevAt(index);
    if (!pair || !(distance >= -sameStation) || distance > line.length() + 0.001)
        return std::nullopt;
    const double extra = outward && pair->offset < 0 ? -extraOffset : extraOffset;
    auto place = line.PointAtDistance(distance, pair->offset + extra);
    if (place)
        place->z = pair->elevation;
    return place;
}

std::optional<PntXYZ> CrossSectSurfQM::SectionPoint(int index, double extraOffset, bool outward) const
{
    const CrossSectQM *section = sectionOf(*this);
    const AlignmentQM *alignment = section ? section->alignment() : nullptr;
    if (!alignment)
        return std::nullopt;
    return placeOf(*this, alignment->geometry(), alignment->stations().internalToDistance(section->getSta()), index,
        extraOffset, outward);
}

void CrossSectSurfQM::DrawSection(NDCModel &model, quint32 segment) const
{
    const CrossSectQM *section = sectionOf(*this);
    const AlignmentQM *alignment = section ? section->alignment() : nullptr;
    if (!alignment)
        return;
    const AlignmentGeometry line = alignment->geometry();
    const double distance = line.stations().internalToDistance(section->getSta());
    int index = 0;
    for (const PntList2D *list : getPntList2D()) {
        model.RestartInk();
        for (int i = 0; i < list->getCount(); ++i)
            if (const auto place = placeOf(*this, line, distance, index++, 0, true))
                model.InsertInk(segment, *place);
    }
    model.RestartInk();
}

void CrossSectSurfQM::DrawSectionView(NDCModel &model, quint32 segment, double exaggeration) const
{
    for (const PntList2D *list : getPntList2D()) {
        std::vector<PntXYZ> line;
        for (int i = 0; i < list->getCount(); ++i) {
            line.push_back({list->offset(i), list->elevation(i) * exaggeration, 0});
            model.InsertMarker(segment, line.back());
        }
        model.InsertPolyline(segment, line);
    }
}

void CrossSectSurfQM::getHUDInfo(QString &info) const
{
    info = CLoadStr(text::SectionSurfaceInfo) + getName() + "  " + getDesc();
    if (hasValue_State())
        info += " (" + QString::fromLatin1(EnumStateType::words().word(getState())) + ')';
    info += '\n';
    QString section;
    CrossSectSurf::getHUDInfo(section);
    info += section;
}

// One section

CrossSectSurfQM *CrossSectQM::FindSurface(const QString &label) const
{
    for (CrossSectSurfQM *surface : Surfaces())
        if (surface->label() == label)
            return surface;
    return nullptr;
}

const AlignmentQM *CrossSectQM::alignment() const
{
    return parent() ? dynamic_cast<const AlignmentQM *>(parent()->parent()) : nullptr;
}

double CrossSectQM::station() const
{
    const AlignmentQM *line = alignment();
    if (!line)
        return getSta();
    const StationNumbers stations = line->stations();
    return stations.DistanceToStation(stations.internalToDistance(getSta()));
}

void CrossSectQM::getHUDInfo(QString &info) const
{
    CrossSect::getHUDInfo(info);
    info += (info.isEmpty() ? "" : "\n") + CLoadStr(text::CrossSectionInfo) + stationText(*this, station());
}

// All sections

double CrossSectsQM::internalStation(double station) const
{
    const auto alignment = dynamic_cast<const AlignmentQM *>(parent());
    if (!alignment)
        return station;
    const StationNumbers stations = alignment->stations();
    return stations.distanceToInternal(stations.StationToDistance(station));
}

CrossSectQM *CrossSectsQM::FindAtStation(double station) const
{
    const double wanted = internalStation(station);
    for (CrossSectQM *section : CrossSectList())
        if (std::abs(section->getSta() - wanted) < sameStation)
            return section;
    return nullptr;
}

CrossSectQM *CrossSectsQM::NextStation(double station) const
{
    const double from = internalStation(station) + sameStation;
    CrossSectQM *next = nullptr;
    for (CrossSectQM *section : CrossSectList())
        if (section->getSta() > from && (!next || section->getSta() < next->getSta()))
            next = section;
    return next;
}

CrossSectQM *CrossSectsQM::PreviousStation(double station) const
{
    const double from = internalStation(station) - sameStation;
    CrossSectQM *previous = nullptr;
    for (CrossSectQM *section : CrossSectList())
        if (section->getSta() < from && (!previous || section->getSta() > previous->getSta()))
            previous = section;
    return previous;
}

void CrossSectsQM::CreateNDCSegment(const QString &name)
{
    CrossSects::CreateNDCSegment(name);
    if (scene::Scene *drawing = segmentKey() ? scene() : nullptr) {
        drawing->attributes(segmentKey()).colour(scene::Lines | scene::Edges, 251);
        drawing->attributes(segmentKey()).colour(scene::Markers, scene::Colour::Foreground);
    }
}
