#include "survey/localization/ui/factorfield.h"

#include "foundation/text.h"
#include "survey/localization/pointmove.h"
#include "text_localization.h"

#include <cmath>

std::optional<double> FactorField::read(const QString &text, QString *reason) const
{
    // Remove commas only before a point, where they certainly separate thousands. Otherwise 0,9996 would become 9996.
    QString digits = text.trimmed();
    if (digits.lastIndexOf(u',') < digits.indexOf(u'.'))
        digits.remove(u',');
    bool isNumber = false;
    const double value = digits.toDouble(&isNumber);
    if (isNumber && (m_kind == Scale ? isUsableScale(value) : std::isfinite(value)))
        return value;
    if (reason)
        *reason = CLoadStr(m_kind == Scale ? text::FitScaleRefused : text::FitNumberRefused);
    return std::nullopt;
}

QString FactorField::shown(double value) const
{
    constexpr int scaleDecimals = 10, slopeDecimals = 8;
    return isDefined(value) ? QString::number(value, 'f', m_kind == Scale ? scaleDecimals : slopeDecimals) : QString();
}
