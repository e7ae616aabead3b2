// Point sets on the map: markers by code.
#include "document/points/cgpointsqm.h"

#include "foundation/text.h"
#include "kit/scene/scenetheme.h"
#include "text_datamodel.h"

namespace {

const QString fadedKey = QStringLiteral("QMC_FadeStake");

bool isPlain(const QString &code)
{
    return code.isEmpty() || code == QLatin1String(" ") || code == CLoadStr(text::NoDescriptionCode);
}

} // namespace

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
        drawing->attributes(segmentKey()).letSelect(scene::Texts, false);
}

// All points of one code lie in one segment, so that the look of a code changes in one place.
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
        drawing.attributes(key).colour(scene::Geometry, scene::fadedColour(!rules().isWhiteMap));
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
