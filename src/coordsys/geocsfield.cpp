#include "coordsys/geocsfield.h"

#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "text_coordsys.h"
#include "units/unitcodes.h"

#include <cmath>

namespace {

std::optional<double> numberOf(const QString &text)
{
    bool isNumber = false;
    const double value = text.trimmed().remove(u'"').toDouble(&isNumber);
    return isNumber && isDefined(value) ? std::optional(value) : std::nullopt;
}

} // namespace

CGeocsField::CGeocsField(const CSurveyUtility &utility, const ParameterRow &row) : m_utility(utility), m_row(row) { }

QString CGeocsField::GetText() const
{
    const double value = m_row.value;
    if (!HasValue())
        return m_row.kind == ValueKind::Flattening ? CLoadStr(text::FlatteningFollows) : QString();
    switch (m_row.kind) {
    case ValueKind::Azimuth:
        return m_utility.FormatAngle(value, false, unit::Degrees, unit::Dms);
    case ValueKind::Longitude:
        return m_utility.FormatAngle(value, false, unit::Degrees, unit::Longitude);
    case ValueKind::Latitude:
        return m_utility.FormatAngle(value, false, unit::Degrees, unit::Latitude);
    case ValueKind::Length:
        return QString::number(value, 'f', m_utility.GetPlainDecimals());
    case ValueKind::Number:
        return QString::number(value, 'f', 6);
    case ValueKind::Integer:
        return QString::number(std::trunc(value), 'f', 0);
    case ValueKind::Flattening:
        return value == 0 ? CLoadStr(text::Sphere) : QString::number(1 / value, 'f', 6);
    case ValueKind::ArcSeconds:
        return QString::number(value, 'f', 6) + u'"';
    }
    return {};
}

std::optional<double> CGeocsField::parsed(const QString &text) const
{
    const auto angle = [&](int input) {
        return m_utility.RecallDirection(text, input, unit::Degrees, false, nullptr, false, true, true);
    };
    switch (m_row.kind) {
    case ValueKind::Azimuth:
        return angle(unit::Dms);
    case ValueKind::Longitude:
        return angle(unit::Longitude);
    case ValueKind::Latitude:
        return angle(unit::Latitude);
    case ValueKind::Length:
        return m_utility.RecallDistance(text, unit::Metre, unit::Metre, false, nullptr, false);
    case ValueKind::Number:
    case ValueKind::ArcSeconds:
        return numberOf(text);
    case ValueKind::Integer: {
        bool isNumber = false;
        const int value = text.trimmed().toInt(&isNumber);
        return isNumber ? std::optional<double>(value) : std::nullopt;
    }
    case ValueKind::Flattening: {
        const auto inverse = numberOf(text);
        return inverse && *inverse != 0 ? std::optional(1 / *inverse) : std::nullopt;
    }
    }
    return std::nullopt;
}

bool CGeocsField::SetText(const QString &text)
{
    if (text == GetText())
        return true;
    const auto value = text.isEmpty() ? undefined : parsed(withDecimalPoints(text));
    if (!value)
        return false;
    m_row.value = *value;
    return true;
}

void CGeocsField::UpdateFromAxes(double semiMajorAxis, double semiMinorAxis)
{
    constexpr double nothing = 0.000001;
    const bool hasBoth = std::abs(semiMajorAxis) >= nothing && std::abs(semiMinorAxis) >= nothing;
    m_row.value = hasBoth ? (semiMajorAxis - semiMinorAxis) / semiMajorAxis : undefined;
}
