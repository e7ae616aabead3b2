#pragma once

#include "gnss/data/g2data.h"
#include <QColor>
#include <QPointF>
#include <QStringList>

/// Converts azimuth and elevation to a polar plot of the sky: north is up, the horizon is a circle around the centre.
struct SkyPlot {
    QPointF centre;
    double radius = 0; // of the horizon circle

    SkyPlot(double width, double height);
    double radiusOf(double elevation) const { return (90 - elevation) * radius / 90; }
    QPointF place(const G2DataSatellite &satellite) const;
};

QColor colourOfSystem(int system);
/// Returns the systems in the mask, in the order in which lists show them.
std::vector<int> systemsOf(int mask);

/// The table of satellites, sorted by system and number. Columns: number, system, azimuth, elevation, and one for each
/// signal.
struct SatelliteTable {
    QStringList headers;
    struct Row {
        QStringList cells;
        bool isUsed = false;
    };
    std::vector<Row> rows;
};
SatelliteTable satelliteTable(G2DataSatelliteList satellites);
