#pragma once

#include "coordsys/gpsposition.h"

/// Whether the project's coordinate system suits the place where the surveyor works. On the window's thread.
class PlaceCheck {
public:
    PlaceCheck(CGPSPosition &positions, CoordSysHost &host) : m_positions(positions), m_host(host) { }

    /// To be called before a position is relied on. Asks when it lies outside the system's area, and settles the datum
    /// shift; neither comes twice. False: the surveyor declined, and the position must not be stored.
    bool confirm(geodesy::LatLon place);
    /// Whether confirm() has something to ask or tell.
    bool isDue(geodesy::LatLon place) const;

private:
    bool isOutside(geodesy::LatLon place) const;

    CGPSPosition &m_positions;
    CoordSysHost &m_host;
    std::weak_ptr<const ProjectConverter> m_acceptedOutside; // the answer ends with the system that it was given for
};

/// In an old datum whose shift the project has not stored yet: chooses the one for the place, asking where those of
/// several countries fit, puts it in force, stores it, and tells when it is too coarse for surveying. False when the
/// surveyor does not choose.
bool settleDatumShift(CGPSPosition &positions, CoordSysHost &host, geodesy::LatLon place);

/// The shift's name without the register's words for its direction.
QString shownName(const geodesy::DatumShift &shift);
QString accuracyText(const geodesy::DatumShift &shift);
/// Name, stated accuracy and area of the system's datum shift; empty where none is needed.
QString datumShiftLines(const geodesy::SystemDefinition &definition);
