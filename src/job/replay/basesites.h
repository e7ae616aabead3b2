#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/geometry/cogorecords.h"
#include "foundation/geometry/transformrecords.h"
#include "job/notes/basenote.h"
#include "job/raw/gnsspointrecord.h"
#include "job/raw/rawmemory.h"

#include <optional>
#include <utility>
#include <vector>

class CSurveyUtility;
class RawWriter;

/// Where the rover's base stands. Some receivers tell the mark, others the antenna, and many only the vector from
/// there.
GeodeticPosition heardBase(const GnssPointRecord &measured);

/// Where the bases of a raw data file were said to stand, and where they stand by now. What was measured from a base is
/// a vector from it, so it lies elsewhere once its base is known to.
class BaseSites {
public:
    /// What a BP record says, with the antenna before it.
    struct Said {
        GeodeticPosition mark; ///< its height in metres
        double antennaHeight = 0; ///< from the mark to the phase centre, metres
        double measuredHeight = 0; ///< as the surveyor has measured it
        QString point = {}; ///< empty for none
        bool isAverage = false;
        bool isOnGrid = false; ///< see BaseNote
        /// The mark has its place from the average of this antenna, so it is the mark that moves with a wrong height.
        /// As it is by now.
        bool isOwnAverage = false;
        qint64 line = 0; ///< of the BP record
        LocalTransformation fit = {}; ///< the site's at that time
        QString pointNow = {}; ///< the name that the point has by now; another one may have that of then
        /// What was said of the base from which its known point has its place: that of the rover which has measured it,
        /// or of the site's fit. None for a place that is known by itself. Only while positions are reprocessed.
        int placedFrom = BaseTie::ofOthers;
    };
    /// Answers its number, by which a position tells what it was measured from.
    int say(const Said &said, const std::optional<BaseNote> &note);
    /// The mark is this known point, to which the project's transformation is tied. So is the mark of whichever base
    /// was tied to it before.
    void tie(int said, const QString &knownPoint);
    void rename(const QString &oldName, const QString &newName);

    bool isEmpty() const { return m_said.empty(); }
    int last() const { return int(m_said.size()) - 1; }
    /// The last one that was said to stand where a rover heard its base; a base of others has no number. One that was
    /// left running goes on with what it was told before a correction.
    int heard(const GeodeticPosition &antenna);

    /// By how much it lies elsewhere by now, earth-centred metres.
    PntXYZ shiftOf(const BaseTie &measured) const;
    /// To where it lies by that; its height is in the unit that is shown.
    GnssPosition carried(GnssPosition position, const CSurveyUtility &units) const;
    const Said &operator[](int said) const { return m_said[std::size_t(said)]; }
    /// The base of that number as it is by now.
    Said now(int said) const;
    BaseReference reference(int said) const;
    /// What was said there by its number, or of that place where another file counts otherwise; nothing where it was
    /// not said.
    std::optional<BaseReference> known(const BaseReference &said) const;
    /// What was said last of each set-up, in the order in which they were made.
    std::vector<int> setups() const;
    /// All that are known to have stood on one mark have one.
    int siteOf(int said) const { return lastOf(&Word::setup, m_said[said].setup).site; }
    bool isSameMark(int one, int other) const;
    /// Both places are known, or have the errors of one average: one local transformation serves both.
    bool fit(int one, int other) const;

private:
    struct Word : Said {
        int setup = 0;
        int site = 0;
        int averagedBy = -1; ///< the set-up whose antenna has given the mark its place; none where that is known
    };
    std::optional<int> siteAt(const Said &said) const;
    int averagedBy(const Word &word) const;
    int averageBehind(int said) const;
    bool has(const BaseReference &said) const;
    bool hadHeight(int setup, double antennaHeight) const;
    const Word &lastOf(int Word::*which, int value) const;
    PntXYZ antennaOf(int said) const;
    int find(const GeodeticPosition &antenna) const;

    std::vector<Word> m_said;
    std::vector<std::pair<PntXYZ, int>> m_heard; // since the last set-up
    std::vector<std::pair<QString, int>> m_tied; // known points and their marks
};

/// The records of what is said of a base.
void writeBase(RawWriter &records, const BaseNote &note, const BaseSites::Said &base,
    const std::optional<AntennaNote> &antenna = {});
