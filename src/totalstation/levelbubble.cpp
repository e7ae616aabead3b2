#include "totalstation/levelbubble.h"

#include "foundation/text.h"
#include "text_totalstation.h"
#include "totalstation/t2.h"

namespace {

constexpr double defaultSecondsPerDivision = 30;

int pixels(double value) { return int(std::floor(value + 0.5)); }

} // namespace

std::optional<CLevelBubbleLogic::Bubbles> CLevelBubbleLogic::ComputeBubble(int secondsPerDivision) const
{
    if (!IsValid())
        return std::nullopt;
    const double sign = m_isInverted ? -1 : 1;
    const double x = -sign * m_reading.lengthTilt;
    const double y = sign * m_reading.crossTilt;
    const double circleScale = m_display.circleRadius / std::max(m_display.circleRange, std::hypot(x, y));
    const double vialRange = secondsPerDivision / defaultSecondsPerDivision * m_display.vialFactor;
    const auto inVial = [&](double tilt) {
        return pixels(m_display.vialDivision * std::clamp(tilt, -vialRange, vialRange) * 3600 / secondsPerDivision);
    };
    return Bubbles{{pixels(x * circleScale), pixels(y * circleScale)}, {inVial(x), inVial(y)}};
}

bool CLevelBubbleLogic::CheckTolerance(double minutes)
{
    m_isOutX = !(std::abs(m_reading.lengthTilt) <= minutes / 60);
    m_isOutY = !(std::abs(m_reading.crossTilt) <= minutes / 60);
    return !m_isOutX && !m_isOutY;
}

QString CLevelBubbleLogic::FormatTilt(double degrees) const
{
    const bool isRounded = m_display.roundsToHalfSeconds;
    const int decimals = isRounded ? 1 : 3;
    // Rounding comes before splitting, so that 59.8 seconds carry into the minutes.
    const double size = isRounded ? std::floor(std::abs(degrees) * 7200 + 0.5) / 7200 : std::abs(degrees);
    const auto parts = CSurveyUtility::SplitAngle(size, decimals);
    return QString::asprintf("%s%.0f°%02.0f'%0*.*f\"", degrees < 0 ? "-" : "", parts.degrees, parts.minutes,
        decimals + 3, decimals, parts.seconds);
}

std::pair<QString, QString> CLevelBubbleLogic::GetTiltTexts() const
{
    if (HasLevelData())
        return {FormatTilt(m_reading.lengthTilt), FormatTilt(m_reading.crossTilt)};
    const QString reason = CLoadStr(IsValid() ? text::T2NotLevel : text::T2InvalidLevelData);
    return {reason, reason};
}

std::optional<Failure> CLevelBubbleLogic::Update(const T2 &station)
{
    if (!station.model().HasLevel())
        return std::nullopt;
    ReadLevel(station.GetLevelReading());
    if (HasLevelData() && CheckTolerance(station.GetProfile().GetLevelToleranceIndex()))
        return std::nullopt;
    return Failure{CLoadStr(IsValid() ? text::T2NotLevel : text::T2InvalidLevelData)};
}
