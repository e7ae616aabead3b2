#pragma once

#include "coordsys/gpsposition.h"

namespace geodesy {
class CoordinateSystem;
struct SystemDefinition;
} // namespace geodesy
class CSurveyUtility;

/// Whether the project's coordinate system suits the place where the surveyor works. On the window's thread.
class PlaceCheck {
public:
    PlaceCheck(CGPSPosition &positions, CoordSysHost &host) : m_positions(positions), m_host(host) { }

    /// To be called before a position is relied on. Asks when it lies outside the system's area, and settles the datum
    /// shift; neither comes twice. False: the surveyor declined, and the position must not be stored.
    bool confirm(geodesy::LatLon place);
    /// Whether confirm() has something to ask or tell.
    bool isDue(geodesy::LatLon place) const;
    /// The system is on an old datum, and nobody has settled yet which shift leads to it here.
    bool awaitsDatumShift() const;
    /// Another project may lie elsewhere.
    void forget() { m_acceptedOutside.clear(); }

private:
    bool isOutside(geodesy::LatLon place) const;
    /// False when the surveyor does not choose one, or it could not be recorded.
    bool settleDatumShift(geodesy::LatLon place);

    CGPSPosition &m_positions;
    CoordSysHost &m_host;
    QString m_acceptedOutside; // the answer ends with the system that it was given for
};

/// The shift's name without the register's words for its direction.
QString shownName(const geodesy::DatumShift &shift);
QString accuracyText(const geodesy::DatumShift &shift);
/// Which numbers the project's coordinates have in the middle of the system's area: some of one country differ in
/// nothing else, nor much in their names. Empty where nobody knows the area.
QString middleLine(const geodesy::CoordinateSystem &system, const CSurveyUtility &units);
/// Name, stated accuracy and area of the system's datum shift; empty where none is needed.
QString datumShiftLines(const geodesy::SystemDefinition &definition);
