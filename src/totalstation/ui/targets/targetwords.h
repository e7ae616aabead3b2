#pragma once

#include "totalstation/models/modelids.h"
#include "totalstation/targets/target.h"

#include <QString>

#include <cmath>

/// Returns the argument that belongs to this make.
template <class T> T byMake(t2::GeoComFamily family, T leica, T geoMax, T other)
{
    return family == t2::GeoComFamily::Leica ? leica : family == t2::GeoComFamily::GeoMax ? geoMax : other;
}

/// Formats a prism constant in millimetres with one decimal, without a sign before zero.
inline QString constantText(double millimetres)
{
    return QString::number(std::round(millimetres * 10) / 10 + 0.0, 'f', 1);
}

/// Returns the icon for the target's prism type.
inline QString iconOf(const CTarget *target)
{
    switch (target ? target->GetPrismType() : CTarget::Circular) {
    case CTarget::Prism360:
    case CTarget::Mpr122:
        return QStringLiteral("prism-360");
    case CTarget::Mini360:
        return QStringLiteral("prism-360-mini");
    case CTarget::Mini:
    case CTarget::MiniZero:
        return QStringLiteral("prism-mini");
    case CTarget::NoPrism:
        return QStringLiteral("reflectorless");
    case CTarget::ReflectiveTape:
    case CTarget::HdsTape:
        return QStringLiteral("reflective-tape");
    case CTarget::UserDefined:
        return QStringLiteral("prism-own");
    }
    return QStringLiteral("prism");
}
