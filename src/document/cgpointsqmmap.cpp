// Point sets on the map: markers by code, and the texts beside them.
#include "cgpointsqm.h"

#include "surveyutility.h"
#include "text.h"
#include "text_datamodel.h"
#include "text_points.h"

#include <cmath>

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
        drawing.attributes(key).colour(scene::Geometry, rules().isWhiteMap ? 253 : 249);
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

bool CgPointsQM::isLabelled(const CgPointQM &point, const PointLabelRequest &request) const
{
    const int role = point.getRole();
    return !(rules().fadeStakedOut && role == EnumSurveyRoleType::stakedOut)
        && !(!rules().showStakedStoredPoints && role == EnumSurveyRoleType::storedDuringStakeOut)
        && (!request.only || request.only(point));
}

bool CgPointsQM::isTooDense(PointLabelRequest &request) const
{
    if (!request.thinOut || request.only)
        return false;
    const double room = request.width * request.height;
    for (CgPoint *point : points()) {
        if (!static_cast<CgPointQM *>(point)->LabelsShown()
            || !request.toPixel({point->getEasting(), point->getNorthing(), point->getElevation()}))
            continue;
        if (room / static_cast<double>(++request.counted) <= 1000 * request.scale)
            return true;
    }
    return false;
}

void CgPointsQM::addLabels(
    const CgPointQM &point, double x, double y, const PointLabelRequest &request, std::vector<PointLabel> &labels) const
{
    const double raised = std::trunc(1.5 * request.fontSize * request.scale);
    const double right = 5 * request.scale;
    if (request.names)
        labels.push_back({PointLabel::Name, x + right, y - raised, point.getName()});
    if (const QString code = point.getCode(); request.codes && !isPlain(code) && code != CLoadStr(text::NoDescription))
        labels.push_back({PointLabel::Code, x + right, y + request.scale, code});
    if (request.elevations && point.hasValue_Elevation() && rules().units)
        labels.push_back({PointLabel::Elevation, x - 2 * request.scale, y - raised,
            rules().units->FormatDistance(point.getElevation())});
}

std::vector<PointLabel> CgPointsQM::DrawPointLabels(PointLabelRequest &request) const
{
    std::vector<PointLabel> labels;
    if (!(request.names || request.codes || request.elevations) || isTooDense(request))
        return labels;
    for (CgPoint *each : points()) {
        const auto &point = static_cast<const CgPointQM &>(*each);
        if (!isLabelled(point, request) || !point.LabelsShown())
            continue;
        if (const auto pixel = request.toPixel({point.getEasting(), point.getNorthing(), point.getElevation()}))
            addLabels(point, std::trunc(pixel->first), std::trunc(pixel->second), request, labels);
    }
    return labels;
}
