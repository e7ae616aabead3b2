#include "document/points/cgpointsqm.h"

#include "foundation/text.h"
#include "kit/scene/scenetheme.h"
#include "text_datamodel.h"

#include <QDateTime>

#include <algorithm>
#include <cmath>

namespace {

const QString fadedKey = QStringLiteral("QMC_FadeStake");

bool isPlain(const QString &code)
{
    return code.isEmpty() || code == QLatin1String(" ") || code == CLoadStr(text::NoDescriptionCode);
}

} // namespace

CgPointsQM::~CgPointsQM()
{
    // Removing the segment removes all markers in one go.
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

// On the map: markers by code

const PointRules &CgPointsQM::rules() const
{
    static const PointRules none;
    return m_rules ? *m_rules : none;
}

void CgPointsQM::CreatePointsSegment(const QString &name)
{
    CreateNDCSegment(name);
    m_codeSegments.clear();
    setVisible();
    if (scene::Scene *drawing = segmentKey() ? scene() : nullptr)
        drawing->attributes(segmentKey()).setSelectable(scene::Texts, false);
}

// Returns the segment for the markers of points with this code. They share one, so that their style changes in one
// place.
scene::Key CgPointsQM::codeSegment(const CgPointQM &point)
{
    const bool isFaded = rules().fadeStakedOut && point.getRole() == EnumSurveyRoleType::stakedOut;
    const QString code = point.getCode();
    const bool hasOwnLook = !isFaded && !isPlain(code) && rules().hasFeature(code);
    scene::Key &key = m_codeSegments[isFaded ? fadedKey : hasOwnLook ? code : QString()];
    if (key)
        return key;
    scene::Scene &drawing = *scene();
    key = drawing.segment(segmentKey());
    if (isFaded) {
        drawing.attributes(key).colour(scene::Geometry, scene::unobtrusiveColour(!rules().isWhiteMap));
        drawing.attributes(key).markerSymbol = scene::markerSymbol(u"\\./");
    } else if (const scene::Key style = rules().styleOf(hasOwnLook ? code : QString())) {
        drawing.setStyle(key, style);
    }
    return key;
}

void CgPointsQM::drawMarker(CgPointQM &point)
{
    if (!segmentKey() || !scene())
        return;
    if (point.getRole() == EnumSurveyRoleType::storedDuringStakeOut && !rules().showStakedStoredPoints) {
        scene()->remove(point.segmentKey());
        point.setSegmentKey(0);
        return;
    }
    point.InsertMarker(codeSegment(point));
}

void CgPointsQM::ApplyFeatureStyles()
{
    if (scene::Scene *drawing = scene()) {
        for (const scene::Key key : std::as_const(m_codeSegments))
            drawing->remove(key);
    }
    m_codeSegments.clear();
    for (CgPoint *point : points())
        drawMarker(static_cast<CgPointQM &>(*point));
}

ReadCheck CgPointsQM::OnStartElement(const char **attributes)
{
    const ReadCheck check = CgPoints::OnStartElement(attributes);
    if (hasBits(graphic) && !hasBits(drawn))
        CreatePointsSegment(getName());
    return check;
}

ReadCheck CgPointsQM::OnEndElement(QByteArrayView text)
{
    const ReadCheck check = CgPoints::OnEndElement(text);
    raiseBits(drawn);
    return check;
}
