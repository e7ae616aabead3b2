#pragma once

#include "totalstation/models/modelids.h"

#include <QString>

/// The one of the three that is for this make.
template <class T> T byMake(t2::GeoComFamily family, T leica, T geoMax, T other)
{
    return family == t2::GeoComFamily::Leica ? leica : family == t2::GeoComFamily::GeoMax ? geoMax : other;
}

/// Millimetres with one decimal, and no sign before a zero.
inline QString constantText(double millimetres) { return QString::number(qRound64(millimetres * 10) / 10.0, 'f', 1); }
