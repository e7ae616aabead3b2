#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/geometry/cogorecords.h"
#include "job/notes/basenote.h"
#include "job/raw/gnsspointrecord.h"
#include "job/raw/rawfilestate.h"

#include <optional>
#include <utility>
#include <vector>

class CSurveyUtility;
class RawWriter;

/// Returns where a point was measured. Its record has lengths in the display unit of `units`.
GeodeticPosition geodeticOf(const GnssPosition &measured, const CSurveyUtility &units);
/// Returns the position of the base that the rover used, as far as its receiver tells: that of the mark or of the
/// antenna, or one computed from the vector between base and rover.
GeodeticPosition receivedBasePosition(const GnssPointRecord &measured);

/// A set-up of a GNSS base as recorded. Heights are in metres.
struct RecordedBase {
    GeodeticPosition mark = {};
    double antennaHeight = undefined; ///< from the mark to the phase centre
    double measuredHeight = undefined; ///< as the surveyor measured it
    std::optional<AntennaNote> antenna = {};
    QString point = {}; ///< the project's point on which the base stands; empty if there is none
    bool isAverage = false; ///< the mark's position was derived from the averaged position of the antenna
    bool isOnGrid = false; ///< see BaseNote
    BaseReference corrects = {}; ///< the earlier record of the same set-up; not set for a new one
    qint64 line = 0; ///< line of its BP record, counted from 1

    /// Corrects the antenna's height, as measured and up to the phase centre. If the antenna's position was averaged,
    /// the mark moves; otherwise the antenna does.
    void correctHeight(double measured, double toPhaseCentre);
    void write(RawWriter &records) const;
};

/// The bases of a raw data file, with one entry for each BP record. Positions of rovers are vectors from their base, so
/// when a later record corrects a base, the positions measured from it move, too.
class GnssBases {
public:
    /// Adds a BP record. Returns its number, which tells later from which base a position was measured.
    int add(const RecordedBase &entry, const BaseNote &note);
    void rename(const QString &oldName, const QString &newName);
    /// Call this when a point ends, since its name may pass to another one. Bases that stood on it keep their
    /// positions. `own` is the base whose mark is the new point of this name, if there is one.
    void endPoint(const QString &name, const PositionBase &own = {});
    /// Returns the bases as they were known before the BP record with this number.
    GnssBases before(int number) const;

    bool isEmpty() const { return m_records.empty(); }
    int last() const { return int(m_records.size()) - 1; }
    /// Returns the number of the last BP record for a base at this position, or PositionBase::outsideProject. A base
    /// that was not restarted after a correction still sends its old position, and is found by that.
    int findBase(const GeodeticPosition &antenna);

    /// Returns how far corrections have moved the base of a position since it was measured: a vector in earth-centred
    /// metres.
    PntXYZ shiftOf(const PositionBase &measured) const;
    /// Returns the position, moved along with its base by later corrections. The height is in the display unit of
    /// `units`.
    GnssPosition carried(GnssPosition position, const CSurveyUtility &units) const;
    /// Returns the base as the BP record with this number has it.
    const RecordedBase &operator[](int baseRecord) const { return m_records[std::size_t(baseRecord)]; }
    /// Returns the base of the BP record `baseRecord` with all later corrections, ready for another one.
    RecordedBase now(int baseRecord) const;
    /// Returns the number of the last BP record of each set-up, in the order of the set-ups.
    std::vector<int> setups() const;

private:
    struct Entry : RecordedBase {
        int setup = 0;
        int site = 0; // the same for all set-ups that are known to be on one mark
    };
    const Entry &lastOf(int Entry::*which, int value) const;
    int find(const GeodeticPosition &antenna) const;

    std::vector<Entry> m_records;
    std::vector<std::pair<PntXYZ, int>> m_foundBases; // results of findBase() since the last set-up
};
