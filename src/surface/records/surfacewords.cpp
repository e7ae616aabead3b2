#include "surface/records/surfacewords.h"

#include "foundation/text.h"
#include "text_surface.h"

#include <QRegularExpression>

#include <cmath>

namespace {

constexpr double smallestPlain = 0.001;
constexpr double largestPlain = 1e6;

const QRegularExpression &illegalInName()
{
    static const QRegularExpression pattern(QStringLiteral("[^0-9A-Z_$ -]"));
    return pattern;
}

} // namespace

QString nv_format_real(double value)
{
    const bool isPlain = value == 0 || (std::abs(value) >= smallestPlain && std::abs(value) < largestPlain);
    return isPlain ? nv_format_fixed(value) : QString::number(value, 'g');
}

QString nv_format_fixed(double value)
{
    static const QRegularExpression trailingZeros(QStringLiteral("\\.?0*$"));
    return value == 0 ? QStringLiteral("0") : QString::number(value, 'f').remove(trailingZeros);
}

bool nv_starts_number(QStringView text)
{
    if (text.startsWith(u'+') || text.startsWith(u'-'))
        text = text.mid(1);
    if (text.startsWith(u'.'))
        text = text.mid(1);
    return !text.isEmpty() && text.front() >= u'0' && text.front() <= u'9';
}

NiceInterval nv_nice_interval(double step)
{
    constexpr NiceInterval choices[] = {{2, 5}, {2.5, 4}, {5, 4}, {10, 5}};
    if (!std::isfinite(step) || step < smallestPlain)
        return {};
    for (int power = int(std::floor(std::log10(step))) - 1;; ++power) {
        for (const NiceInterval &choice : choices) {
            const double scale = std::pow(10.0, std::abs(power));
            const double candidate = power < 0 ? choice.step / scale : choice.step * scale;
            if (step <= candidate)
                return {candidate, choice.subdivisions};
        }
    }
}

std::optional<QString> nv_check_surface_name(const QString &name)
{
    if (name.isEmpty())
        return CLoadStr(text::SurfaceNameEmpty);
    if (name.size() > maxSurfaceNameLength)
        return CLoadStr(text::SurfaceNameTooLong);
    if (const qsizetype at = name.indexOf(illegalInName()); at >= 0)
        return CLoadStr(text::SurfaceNameIllegal).arg(name[at]);
    return std::nullopt;
}

QString acceptableSurfaceName(const QString &name)
{
    const QString placeholder = QStringLiteral("_");
    return name.isEmpty() ? placeholder
                          : name.toUpper().replace(illegalInName(), placeholder).left(maxSurfaceNameLength);
}
