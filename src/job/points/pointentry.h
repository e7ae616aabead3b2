#pragma once

#include "datamodel/points/pointorigin.h"
#include "foundation/failure.h"
#include "job/points/pointtostore.h"

#include <functional>

class CSurveyUtility;
class CSvPnts;
class CgPointQM;
class NextPointId;
class RawWriter;

/// Proposals for the next point, from the surveyor's last entries. They end with the project.
struct PointDefaults {
    QString code; // proposed for the next point
    QString note;
    bool keepsNote = false; // the next point gets the same note
};

struct PointNameRules {
    bool allowsLetters = true;
    int lowest = 1; // the range of new names where names must be numbers
    int highest = 999999;
};

/// The entry of a new point, or of a change to a stored one: what the surveyor may enter, and how the point is then
/// stored. The dialog only displays it.
class PointEntry {
public:
    /// Options for the entry of a point. Callers rely on the values.
    enum Flag {
        KeepsNameAndCode = 0x10, // use those given, not the next name and the last code
        IsBrief = 0x20, // without height and further buttons
        HasFixedPlace = 0x40,
        IsViewOnly = 0x80,
        HasFixedHeight = 0x100,
        AcceptsAnyCode = 0x200, // without a question for codes that are not in the code list
        HidesTraverseButton = 0x400, // an observation can be stored in one way only
        HasPlainButtons = 0x800, // an observation gets the buttons of a typed point
        LooksForPoint = 0x1000, // offer a stored point at this place first
        StoresNothing = 0x2000, // return the entry to the caller unchecked
        NeedsNoPlace = 0x4000, // return the entry to the caller, even without coordinates
        HasFixedName = 0x8000, // and a fixed code
        IsNextStation = 0x10000, // an observation becomes a traverse leg, unless the surveyor decides otherwise
    };

    /// Borrows both; they must outlive the entry.
    PointEntry(CSvPnts &points, const NextPointId &nextName) : m_points(points), m_nextName(nextName) { }

    /// Begins the entry with the given point. If that has an identifier, it is a stored point and keeps its attributes.
    void begin(const Pnt &given, const PointOrigin &origin, int flags = 0, const PointDefaults &defaults = {},
        int figureCommand = 0);
    bool has(int flag) const { return m_flags & flag; }
    bool isStored() const { return point.id != 0; }
    /// Returns whether the coordinates are read-only. They can be typed only if the point's role is a typed point or
    /// none.
    bool isPlaceFixed() const;

    Pnt point;
    PointOrigin origin = PointOrigin::typed();
    PointAttributes attributes;
    std::optional<GnssPosition> position; // lengths in the project's unit
    QString timeStamp() const;

    /// Returns the nearest stored point within a millimetre of this place, or nullopt. Dividing by `scale` turns grid
    /// distances into those on the ground.
    std::optional<Pnt> pointAtPlace(const CSurveyUtility &units, double scale) const;

    /// Returns why the entry cannot be stored as it is, or nullopt. ValidateName() checks the name.
    [[nodiscard]] std::optional<Failure> check() const;
    struct NameVerdict {
        enum Kind { Valid, Refused, HasLetters, Taken };
        Kind kind = Valid;
        QString text = {};
        QString freeName = {}; // the next free name if this one is taken; empty if there is none
    };
    NameVerdict ValidateName(const QString &name, const PointNameRules &rules, bool isNew) const;

    PointToStore toStore() const;
    /// Writes the records that tell how a point came to be.
    using Records = std::function<void(RawWriter &records, const Pnt &point)>;

private:
    bool isTyped() const;
    void takeStored(const CgPointQM *stored);

    CSvPnts &m_points;
    const NextPointId &m_nextName;
    int m_flags = 0;
    int m_proposedGeometry = 0; // any other value is the surveyor's choice
};
