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

/// What the surveyor's last entries mean for the next point. They end with the project.
struct PointDefaults {
    QString code; // proposed for the next point
    QString note;
    bool keepsNote = false; // the next point gets the same note
};

struct PointNameRules {
    bool allowsLetters = true;
    int lowest = 1; // both for names that are numbers
    int highest = 999999;
};

/// A point on its way into the project, or back into it after a change: what the surveyor may enter and what becomes of
/// it. The dialog that shows it decides nothing.
class PointEntry {
public:
    /// How a point is entered; the values are those that callers have always used.
    enum Flag {
        KeepsNameAndCode = 0x10, // those given, in place of the next name and the last code
        IsBrief = 0x20, // no height, no further buttons
        HasFixedPlace = 0x40,
        IsViewOnly = 0x80,
        HasFixedHeight = 0x100,
        AcceptsAnyCode = 0x200, // without a question for codes that are not in the list
        HidesTraverseButton = 0x400, // an observation is stored in one way only
        HasPlainButtons = 0x800, // an observation has the buttons of a typed point
        LooksForPoint = 0x1000, // a stored point at this place is offered first
        StoresNothing = 0x2000, // the entry goes back to the caller unchecked
        NeedsNoPlace = 0x4000, // the entry goes back to the caller, even without coordinates
        HasFixedName = 0x8000, // and code
        IsNextStation = 0x10000, // an observation is a traverse leg unless the surveyor says otherwise
    };

    /// Borrowed; both outlive the entry.
    PointEntry(CSvPnts &points, const NextPointId &nextName) : m_points(points), m_nextName(nextName) { }

    /// Takes the given point over. One with an identifier is a stored point and keeps its attributes.
    void begin(const Pnt &given, const PointOrigin &origin, int flags = 0, const PointDefaults &defaults = {},
        int figureCommand = 0);
    bool has(int flag) const { return m_flags & flag; }
    bool isStored() const { return point.id != 0; }
    /// Only the place of a point that is called typed, or nothing, can be typed.
    bool isPlaceFixed() const;

    Pnt point;
    PointOrigin origin = PointOrigin::typed();
    PointAttributes attributes;
    std::optional<GnssPosition> position; // lengths in the project's unit
    QString timeStamp() const;

    /// A stored point within a millimetre; the scale turns grid distances into those on the ground.
    std::optional<Pnt> pointAtPlace(const CSurveyUtility &units, double scale) const;

    /// Why the entry cannot be taken as it is; its name is checked by ValidateName.
    [[nodiscard]] std::optional<Failure> check() const;
    struct NameVerdict {
        enum Kind { Valid, Refused, HasLetters, Taken };
        Kind kind = Valid;
        QString text = {};
        QString freeName = {}; // the next one, when the name is taken
    };
    NameVerdict ValidateName(const QString &name, const PointNameRules &rules, bool isNew) const;

    PointToStore toStore() const;
    /// Words the records that tell how a point came to be.
    using Records = std::function<void(RawWriter &records, const Pnt &point)>;

private:
    bool isTyped() const;
    void takeStored(const CgPointQM *stored);

    CSvPnts &m_points;
    const NextPointId &m_nextName;
    int m_flags = 0;
    int m_proposedGeometry = 0; // another one is the surveyor's choice
};
