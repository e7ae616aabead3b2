#pragma once

#include "gnss/data/g2data.h"
#include <QColor>
#include <QPointF>
#include <QStringList>

/// Where things stand in a polar picture of the sky: north up, the horizon a circle around the centre.
struct SkyPlot {
    QPointF centre;
    double radius = 0; // of the horizon

    SkyPlot(double width, double height);
    double radiusOf(double elevation) const { return (90 - elevation) * radius / 90; }
    QPointF place(const G2DataSatellite &satellite) const;
};

QColor colourOfSystem(int system);
/// The systems of a mask in the order in which they are listed.
std::vector<int> systemsOf(int mask);

/// The table of satellites, sorted by system and number: number, system, azimuth, elevation, and one column a signal.
struct SatelliteTable {
    QStringList headers;
    struct Row {
        QStringList cells;
        bool isUsed = false;
    };
    std::vector<Row> rows;
};
SatelliteTable satelliteTable(G2DataSatelliteList satellites);
