#include "units/surveyutility.h"

#include "foundation/text.h"
#include "text_numbers.h"
#include "units/parseengine.h"

namespace {

/// The project's points, but without its scale factor and notices.
struct PointsOnGrid : SurveyContext {
    explicit PointsOnGrid(const SurveyContext *project) : points(project) { }
    std::optional<Pnt> FindPoint(const QString &name) const override
    {
        return points ? points->FindPoint(name) : std::nullopt;
    }
    void ShowNotice(const SurveyNotice &) override { }
    const SurveyContext *points;
};

} // namespace

std::optional<double> CSurveyUtility::RecallGridLength(
    const QString &text, QString *error, bool arithmeticAllowed) const
{
    const PointsOnGrid points(m_context);
    return CParseEngine(*this, &points).ParseDistance(text, error, 0, 0, true, arithmeticAllowed);
}

double CSurveyUtility::toGrid(double groundLength) const
{
    return m_context ? groundLength * m_context->GetScaleFactor() : groundLength;
}

std::optional<double> CSurveyUtility::RecallDistance(const QString &text, int input, int output, bool prompt,
    QString *error, bool pointsAllowed, bool arithmeticAllowed) const
{
    QString reason;
    const auto value
        = CParseEngine(*this, m_context).ParseDistance(text, &reason, input, output, pointsAllowed, arithmeticAllowed);
    if (!value && prompt && !text.trimmed().isEmpty())
        notify({CLoadStr(text::DistanceEntryTitle), reason, QStringLiteral("Distance_Recall.htm")});
    if (!value && error)
        *error = reason;
    return value;
}

std::optional<double> CSurveyUtility::RecallDirection(const QString &text, int input, int output, bool prompt,
    QString *error, bool pointsAllowed, bool arithmeticAllowed, bool azimuthOnly) const
{
    const bool quadrantNumbers = m_display.directionType == QuadrantBearing;
    QString reason;
    const auto value = CParseEngine(*this, m_context)
                           .ParseDirection(text, &reason, input, output, quadrantNumbers, pointsAllowed,
                               arithmeticAllowed, azimuthOnly);
    if (!value && prompt && !text.trimmed().isEmpty())
        notify({CLoadStr(text::DirectionEntryTitle), reason, QStringLiteral("Direction_and_Angle_Recall.htm")});
    if (!value && error)
        *error = reason;
    return value;
}
