#pragma once

#include "gnss/g2.h"
#include <array>

/// A row of a table: label and value.
struct InfoRow {
    QString label;
    QString value;
    bool isMissing = false; // shown as a warning
    bool endsGroup = false;
};

/// Returns the receiver's position as geodetic and project coordinates, with its quality and time, and the project's
/// coordinate system and geoid. If there is no position, the rows say so.
std::vector<InfoRow> positionInfo(const G2Data &data, const CGPSConfig &config, const GnssHost &host);
/// Returns what the receiver reports about itself, with the labels of its model.
std::vector<InfoRow> receiverInfo(const G2DataHardware &hardware, const ReceiverModelRecord &model);

/// Pages of the observation toolbar for GNSS: geodetic, grid, quality, movement. Each shows three values.
enum ObservationPage { GeodeticPage, CoordinatesPage, QualityPage, MovementPage };
using ObservationPages = std::array<std::array<QString, 3>, 4>;
ObservationPages observationLabels(const CSurveyUtility &units);
ObservationPages observationValues(const G2Data &data, const GnssHost &host);
