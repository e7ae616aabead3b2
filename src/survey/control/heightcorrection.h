#pragma once

#include "corrections/editedrecords.h"
#include "job/raw/measuredheight.h"
#include "survey/control/rawedit.h"

#include <functional>
#include <map>
#include <set>

class PointSource;

/// Records that were made with a wrong height, and the right one. What stands between them keeps its own, and so does
/// the next shot.
struct HeightCorrection {
    MeasuredHeight::Of of = MeasuredHeight::Target;
    double height = 0;
    std::vector<qsizetype> lines = {}; ///< of shots, positions and set-ups, counted from 0 and in their order
    bool takesAlike = false, takesMarks = false; ///< see Correction
    qsizetype seen = -1; ///< the record that it was looked up for; several set-ups may share one backsight

    bool includes(qsizetype line) const;
    void add(const std::vector<qsizetype> &more);
};

/// A set-up that was made before this raw data file began, and is only told again here.
struct FormerSetup {
    QString file = {}; ///< that has it; empty where nobody noted that
    bool isOver = false; ///< nothing was measured from it here, and nothing will be
};

/// With which heights each record was made, and who gave them. The lines are borrowed.
class RecordedHeights {
public:
    using Of = MeasuredHeight::Of;
    explicit RecordedHeights(const QStringList &lines);

    /// What has the height that is in force there, with this height: the shot or the position itself, or of its set-up
    /// the backsight or all that was measured. Without lines when there is none.
    HeightCorrection at(qsizetype line, Of of) const;
    /// A shot or a position and those after it that have the same height because no other one was set.
    std::vector<qsizetype> sharing(qsizetype line, Of of) const;
    std::vector<qsizetype> sharing(const HeightCorrection &height) const; ///< of any of these
    /// Besides these, what was measured later with a target height that came back after another one, as that of a bolt.
    /// Whoever put the pole back may have set it rightly.
    std::vector<qsizetype> sharingAgain(const HeightCorrection &height) const;
    /// What was measured earlier with the same target height, except for control.
    std::vector<qsizetype> pointsBefore(const HeightCorrection &height) const;
    /// One pole, told once, may have stood on the control of a free station, or on the benchmark that gave the station
    /// its elevation, and on what was measured from there. The sights and shots that it was on, besides these; none
    /// where no station rests on it.
    std::vector<qsizetype> othersOfFreeStation(const HeightCorrection &height) const;
    /// Also on the control of the site's local transformation. Positions that it was on, besides these.
    std::vector<qsizetype> othersOfSiteFit(const HeightCorrection &height) const;
    /// The backsights of set-ups that these were measured from, where nobody told another height in between.
    std::vector<qsizetype> backsightsWith(const HeightCorrection &height) const;
    /// By this sight or position the station, or the site's fit, was found.
    bool isOnControl(qsizetype line) const;
    /// By its present name: of a shot, a position or a pair of the local transformation. A stake of which only the
    /// results were kept is told by what it marks.
    QString pointOf(qsizetype line) const;
    /// Who chooses the points of a pole from a list may mean also what was measured right before or after one of them
    /// and is in no list, such as stakes without a point.
    std::vector<qsizetype> unlistedBeside(const HeightCorrection &height, const PointSource &points) const;
    /// From which it was measured. The set-up on a free station comes after the sights by which that was found; -1 when
    /// none does.
    qsizetype setupOf(const HeightCorrection &height) const;
    /// Of each prism by which the free station of this set-up was found. That on the backsight is not among them.
    std::vector<HeightCorrection> ofStation(qsizetype setup) const;
    /// What the record, which somebody looks at, was measured with. Remarks are about what was measured after them, and
    /// at the end of the file about the last measurement. Nothing for heights that nothing was measured with.
    std::optional<HeightCorrection> ofRecord(qsizetype line) const;
    /// Their record, to go in at the edit's line, or to be edited where it was chosen itself.
    RawEdit editAt(qsizetype line) const;
    /// Nothing for heights of this file.
    std::optional<FormerSetup> formerSetupOf(const HeightCorrection &height) const;
    /// Nothing was measured after these with the height that they had.
    bool includesLatest(const HeightCorrection &correction) const;

    Correction correctionOf(const HeightCorrection &correction) const;

private:
    /// Lines of the records that gave them; -1 for a record that was not made with such a height.
    struct Made {
        qint32 instrument = -1, target = -1, antenna = -1;
        qint32 backsight = -1; // the first set-up with this station, backsight and prism
        qint32 sight = -1; // the first record of a sight that several tell
    };
    void joinSights(qsizetype sight, qsizetype setup, qsizetype again);
    std::set<qsizetype> tellingSight(qsizetype line) const;
    bool uses(qsizetype line, Of of) const;
    std::vector<qsizetype> with(qint32 Made::*which, qint32 giver) const;
    HeightCorrection inForceAt(qsizetype line, Of of) const;
    qsizetype setupOf(qsizetype sight) const;
    HeightCorrection ofBacksight(qsizetype setup) const;
    std::vector<qsizetype> sightsOfStation(qsizetype setup) const;
    bool isSight(qsizetype line) const;
    QString recordedPointOf(qsizetype line) const;
    double heightAt(qsizetype line, Of of) const;
    std::vector<qsizetype> othersWithHeight(const HeightCorrection &correction) const;

    const QStringList &m_lines;
    const RenamedPoints m_renamed;
    std::vector<Made> m_made;
    std::map<qint32, std::set<qsizetype>> m_sights; // by their first records
    std::map<qsizetype, qsizetype> m_toldAgain; // positions and set-ups, each with the one that was measured
    std::set<qsizetype> m_ofPairs; // positions of points that pairs of the local transformation were taken from
};

/// Of these records, those that give a point or a stake, unless it was deleted or measured anew since.
qsizetype countMeasured(const QStringList &lines, const std::vector<qsizetype> &measured);

/// Writes the new file whole, with comments that tell of each change. The old one stays as a backup.
[[nodiscard]] std::optional<Failure> applyHeightCorrection(
    CTDSRaw &raw, const HeightCorrection &correction, PositionConverter *positions, bool endsSetup = false);

/// The rover's antenna was higher by so much wherever its records tell that of before. `trueHeight` is the right one
/// for what was measured up to it.
Correction correctionOfTrueHeights(
    const QStringList &lines, double by, const std::function<double(double measured)> &trueHeight);

/// The antenna's true height follows the measured one where only that was changed.
QString withTrueHeight(const QString &before, const QString &heights);
