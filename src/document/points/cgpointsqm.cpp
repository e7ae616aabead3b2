#include "document/points/cgpointsqm.h"

#include "foundation/text.h"

#include <QDateTime>

#include <algorithm>
#include <cmath>

CgPointsQM::~CgPointsQM()
{
    // Markers go with their segment, not one by one.
    if (scene::Scene *drawing = segmentKey() ? scene() : nullptr)
        drawing->remove(segmentKey());
}

QString CgPointsQM::NowTimeStamp()
{
    return QDateTime::currentDateTime().toString(QStringLiteral("yyyy-MM-ddThh:mm:ss"));
}

void CgPointsQM::CacheUnload()
{
    if (scene::Scene *drawing = segmentKey() ? scene() : nullptr)
        drawing->remove(segmentKey());
    setSegmentKey(0);
    m_codeSegments.clear();
    points().clear();
    clearBits(complete | drawn);
}

// The table

CgPointQM *CgPointsQM::pointOfRecord(long record) const
{
    return record > 0 && record <= static_cast<long>(m_byRecord.size()) ? m_byRecord[record - 1] : nullptr;
}

void CgPointsQM::remember(CgPointQM *point, long record)
{
    if (static_cast<long>(m_byRecord.size()) < record)
        m_byRecord.resize(record);
    m_byRecord[record - 1] = point;
}

// Looking up

CgPointQM *CgPointsQM::FindPointByMarker(scene::Key marker) const
{
    for (CgPoint *point : points()) {
        if (marker && point->segmentKey() == marker)
            return static_cast<CgPointQM *>(point);
    }
    return nullptr;
}

CgPointQM *CgPointsQM::FindNearestPoint(double tolerance, double northing, double easting, double scale) const
{
    CgPoint probe;
    probe.setNorthing(northing);
    probe.setEasting(easting);
    return FindNearestPointTo(tolerance, probe, scale);
}

CgPointQM *CgPointsQM::FindNearestPointTo(double tolerance, const CgPoint &probe, double scale) const
{
    CgPoint *best = nullptr;
    double nearest = 0;
    for (CgPoint *point : points()) {
        const double distance = probe.Distance(*point, 0, scale);
        if ((!best || distance < nearest) && isDefined(distance) && point->rawName() != probe.rawName()) {
            best = point;
            nearest = distance;
        }
    }
    return best && nearest <= tolerance ? static_cast<CgPointQM *>(best) : nullptr;
}

CgPointQM *CgPointsQM::FindPointByCoords(const PntXYZ &place) const
{
    constexpr double tolerance = 0.0001 + 1e-9;
    const auto agrees = [](double a, double b) { return std::abs(a - b) <= tolerance; };
    for (CgPoint *point : points()) {
        if (agrees(point->getNorthing(), place.y) && agrees(point->getEasting(), place.x)
            && (!isDefined(place.z) || agrees(point->getElevation(), place.z)))
            return static_cast<CgPointQM *>(point);
    }
    return nullptr;
}
