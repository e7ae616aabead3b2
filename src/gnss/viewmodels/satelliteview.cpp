#include "gnss/viewmodels/satelliteview.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include <cmath>

SkyPlot::SkyPlot(double width, double height) : centre(width / 2, height / 2), radius(0.4 * std::min(width, height)) { }

QPointF SkyPlot::place(const G2DataSatellite &satellite) const
{
    const double distance = radiusOf(satellite.Elevation);
    const double azimuth = satellite.Azimuth * M_PI / 180;
    return centre + QPointF(distance * std::sin(azimuth), -distance * std::cos(azimuth));
}

QColor colourOfSystem(int system)
{
    return QHash<int, QColor>{{SYSTEM_GPS, {0, 170, 0}}, {SYSTEM_GLONASS, {255, 128, 0}},
        {SYSTEM_GALILEO, {0, 128, 255}}, {SYSTEM_BDS, {255, 0, 0}}}
        .value(system, Qt::black);
}

std::vector<int> systemsOf(int mask)
{
    std::vector<int> systems;
    for (const int system : {SYSTEM_GPS, SYSTEM_GLONASS, SYSTEM_GALILEO, SYSTEM_BDS, SYSTEM_SBAS})
        if (mask & system)
            systems.push_back(system);
    return systems;
}

SatelliteTable satelliteTable(G2DataSatelliteList satellites)
{
    const int signalTexts[]
        = {text::SignalL1, text::SignalL2, text::SignalL2C, text::SignalL5, text::SignalG1, text::SignalG2};
    satellites.SortBySystemAndPrn();
    SatelliteTable table;
    table.headers = {CLoadStr(text::SatelliteNumber), CLoadStr(text::SatelliteSystem), CLoadStr(text::Azimuth),
        CLoadStr(text::Elevation)};
    for (int signal = 0; signal < 6; ++signal)
        if (satellites.SignalMask & 1 << signal)
            table.headers += satellites.SignalMask == 1 ? QStringLiteral("SNR") : CLoadStr(signalTexts[signal]);
    for (const G2DataSatellite &satellite : satellites.List) {
        SatelliteTable::Row row;
        row.isUsed = satellite.Used;
        row.cells = {QString::number(satellite.Number), G2DataSatellite::GetSystemName(satellite.System),
            QString::number(satellite.Azimuth) + QChar(0xB0), QString::number(satellite.Elevation) + QChar(0xB0)};
        for (size_t signal = 0; signal < 6; ++signal)
            if (satellites.SignalMask & 1 << signal)
                row.cells += satellite.SNR[signal] == 0 ? QString() : QString::number(satellite.SNR[signal], 'f', 1);
        table.rows.push_back(row);
    }
    return table;
}
