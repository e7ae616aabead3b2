#pragma once

#include "gnss/g2.h"
#include <array>

/// One line of a table of label and value.
struct InfoRow {
    QString label;
    QString value;
    bool isMissing = false; // shown as a warning
    bool endsGroup = false;
};

/// The receiver's position in every form. The system and geoid are those that the project names; a position without a
/// snapshot is none.
std::vector<InfoRow> positionInfo(const G2Data &data, const CGPSConfig &config, const GnssHost &host);
/// What the receiver tells of itself, as its model labels it.
std::vector<InfoRow> receiverInfo(const G2DataHardware &hardware, const ReceiverModelRecord &model);

/// The observation toolbar's pages for GNSS: geodetic, grid, quality, movement. Three values each.
enum ObservationPage { GeodeticPage, CoordinatesPage, QualityPage, MovementPage };
using ObservationPages = std::array<std::array<QString, 3>, 4>;
ObservationPages observationLabels(const CSurveyUtility &units);
ObservationPages observationValues(const G2Data &data, const GnssHost &host);
