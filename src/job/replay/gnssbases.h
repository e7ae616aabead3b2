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

/// Where the rover's base stands. Some receivers tell the mark, others the antenna, and many only the vector from
/// there.
GeodeticPosition receivedBasePosition(const GnssPointRecord &measured);

/// What is said of a base. Heights are metres.
struct RecordedBase {
    GeodeticPosition mark = {};
    double antennaHeight = undefined; ///< from the mark to the phase centre
    double measuredHeight = undefined; ///< as the surveyor has measured it
    std::optional<AntennaNote> antenna = {};
    QString point = {}; ///< of the project, that it stands on; empty for none
    bool isAverage = false; ///< the mark has its place from the antenna above it
    bool isOnGrid = false; ///< see BaseNote
    BaseReference corrects = {}; ///< what was said of the same base before; nothing of a new one
    qint64 line = 0; ///< of its BP record

    /// Under an average it is the mark that moves with a wrong height, else the antenna.
    void correctHeight(double measured, double toPhaseCentre);
    void write(RawWriter &records) const;
};

/// Where the bases of a raw data file were said to stand. Each word holds for the positions after it, which are vectors
/// from there, and a correction takes its place: then they lie elsewhere, too.
class GnssBases {
public:
    /// Answers its number, by which a position tells what it was measured from.
    int say(const RecordedBase &word, const BaseNote &note);
    void rename(const QString &oldName, const QString &newName);
    /// As they were known before that was said.
    GnssBases before(int number) const;

    bool isEmpty() const { return m_records.empty(); }
    int last() const { return int(m_records.size()) - 1; }
    /// The last one that was said to stand where a rover heard its base; a base of others has no number. One that was
    /// left running goes on with what it was told before a correction.
    int findBase(const GeodeticPosition &antenna);

    /// By how much it lies elsewhere by now, earth-centred metres.
    PntXYZ shiftOf(const PositionBase &measured) const;
    /// To where it lies by that; its height is in the unit that is shown.
    GnssPosition carried(GnssPosition position, const CSurveyUtility &units) const;
    /// What was said with that number.
    const RecordedBase &operator[](int said) const { return m_records[std::size_t(said)]; }
    /// The base of that number as it is by now, ready to be corrected.
    RecordedBase now(int said) const;
    /// What was said last of each set-up, in the order in which they were made.
    std::vector<int> setups() const;

private:
    struct Word : RecordedBase {
        int setup = 0;
        int site = 0; // all that are told to have stood on one mark have one
    };
    const Word &lastOf(int Word::*which, int value) const;
    int find(const GeodeticPosition &antenna) const;

    std::vector<Word> m_records;
    std::vector<std::pair<PntXYZ, int>> m_foundBases; // since the last set-up
};
