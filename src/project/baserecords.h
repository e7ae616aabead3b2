#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"
#include "foundation/geometry/transformrecords.h"
#include "job/notes/basenote.h"
#include "job/raw/gnsspointrecord.h"

#include <QStringList>

#include <vector>

class BaseSites;
class CQuillmarkDoc;
class CSurveyUtility;
class PositionConverter;
class RawRecords;
class RawWriter;
struct ReplayResult;

/// What is said of a base: where it stands, and how that is to what was said before.
struct BaseWord {
    GeodeticPosition mark = {}; ///< its height in metres
    double antennaHeight = undefined; ///< from the mark to the phase centre, metres
    double measuredHeight = undefined; ///< as the surveyor has measured it, metres
    std::optional<AntennaNote> antenna = {};
    QString point = {}; ///< of the project, that it stands on; empty for none
    bool isAverage = false;
    bool isOnGrid = false; ///< see BaseNote
    BaseNote::How how = BaseNote::Anew;
    BaseReference of = {}; ///< unless it is anew; bases() has it
    /// The site's fit was measured from it, and has taken up the error of its place since. So the base stays, and only
    /// what an earlier fit has placed goes along.
    bool isInFit = false;
};

/// What a word on a base does to the project.
struct BaseEffect {
    int movedPoints = 0; ///< on the site, with all that was observed from them
    double largestMove = 0; ///< metres; of those that were measured from it
    bool carriesFit = false; ///< the local transformation goes along, so what was measured from the base stays on it
    bool needsNewFit = false; ///< its pairs were measured from several bases, so it has to be computed anew
    bool fitsSite = true; ///< false: the transformation was made for other bases, and what comes will lie off the rest
    QStringList left; ///< points that stay, and are off from then on
    QStringList savedSurfaces; ///< files that keep the ground as it was
    QStringList remarks; ///< on what was adjusted again, and on what has to be done anew before work goes on
    /// The point that the word names, if only by way of others: it tells nothing of where that base stood.
    bool wasMeasuredFromIt = false;

    bool isNothing() const
    {
        return movedPoints == 0 && !carriesFit && !needsNewFit && left.isEmpty() && remarks.isEmpty();
    }
    /// What was measured from this base would go along with it, be it the transformation or its point.
    bool leavesPointAsFarOff() const { return carriesFit || wasMeasuredFromIt; }
    /// For the surveyor, before it happens; empty where nothing was measured from the base.
    QString text(const CSurveyUtility &units) const;
};

/// Known points under bases that were set up before the site was fitted. Only the surveyor knows whether these have the
/// coordinates of the site's control, so that what was measured from there stays, or official ones.
struct MarksBeforeFit {
    bool areOfSite = false;
    QStringList points = {}; ///< that the fit puts elsewhere
};

/// What the open project's records say of bases. All doors come through here: the set-up, the antenna's height, the
/// point under the base, the raw data. What was measured from a base that is corrected goes along, pairs and local
/// transformation included, in one step.
class BaseRecords {
public:
    explicit BaseRecords(CQuillmarkDoc &project) : m_project(project) { }

    /// Metres from a base to where a local transformation has its point. One beyond that is none of the site.
    static constexpr double farthestOnGrid = 1000;

    /// A set-up of a base as the records have it by now.
    struct Base {
        GeodeticPosition mark; ///< with its height in metres
        double antennaHeight = undefined; ///< to the phase centre, metres
        double measuredHeight = undefined; ///< as the surveyor has measured it
        QString point; ///< empty for none
        bool isAverage = false;
        bool isOnGrid = false; ///< see BaseNote
        bool isOwnAverage = false; ///< of this set-up's antenna, so it is the mark that moves with a wrong height
        BaseReference reference;
        LocalTransformation fit; ///< the site's when that was said
        int site = 0; ///< one for all that are known to have stood on one mark
        QString pointNow = {}; ///< the name that its point has by now; another one may have that of then
    };
    /// The last one comes last. Several may have stood on one mark.
    [[nodiscard]] std::optional<Failure> bases(std::vector<Base> &found) const;
    /// Also those of files that the one in use does not tell again, such as another crew's.
    [[nodiscard]] std::optional<Failure> basesOfProject(std::vector<Base> &found) const;

    /// Of these, those that stood on such a point, which may have had another name then.
    [[nodiscard]] std::optional<Failure> basesOn(const QStringList &points, std::vector<Base> &found) const;

    /// Whether one was said to stand on such a point, or on none. Much quicker than basesOfProject().
    bool mayHaveStoodOn(const QStringList &points) const;

    /// The set-up that this record spoke of; nothing where the file has no such record any more.
    [[nodiscard]] std::optional<Failure> find(const BaseReference &said, std::optional<Base> &found) const;

    /// Where the mark of that base lies once the point under it has moved from one place to another; nothing where it
    /// did not stand there. One that was set up before the present fit of the site lies by the one of then.
    std::optional<GeodeticPosition> markAfter(const Base &base, const PntXYZ &before, const PntXYZ &now) const;

    /// What a surveyor means who has measured the height of its antenna wrongly; in metres.
    static BaseWord withHeight(const Base &base, double measuredHeight, double antennaHeight);

    /// What a surveyor means who gives a BP record, or the height of a base's antenna, this other text. The record
    /// stays, since it tells what rovers heard. Nothing for a record of another kind; its line counts from 1.
    [[nodiscard]] std::optional<Failure> readCorrection(
        qint64 line, const QString &text, std::optional<BaseWord> &word) const;

    /// Whether the local transformation was made for the base that a rover hears there, or for one that fits it.
    [[nodiscard]] std::optional<Failure> findFit(const GeodeticPosition &heard, bool &fitsSite) const;
    /// The pairs of the local transformation that do not fit what is measured from the last base, or tell of its mark.
    [[nodiscard]] std::optional<Failure> findForeignPairs(QStringList &names) const;

    [[nodiscard]] std::optional<Failure> preview(const BaseWord &word, BaseEffect &effect) const;
    [[nodiscard]] std::optional<Failure> record(const BaseWord &word);
    /// The project has another geoid than this now. A base that was given the project's coordinates keeps them, with
    /// all that was measured from it: its height above the ellipsoid is another one.
    [[nodiscard]] std::optional<Failure> followGeoid(const QString &before);
    /// GNSS positions by the local transformation of now. A base that a former one has put on its known point stands on
    /// it by this one, too, and keeps what was measured from it there; `words` say so. Those that the pairs were
    /// measured from have made the transformation, and stay.
    [[nodiscard]] std::optional<Failure> reprocess(
        PositionConverter &present, MarksBeforeFit &marks, ReplayResult &reprocessed, RawRecords &words) const;
    /// The records alone, for whoever stores the base's point in the same step. Only for a base to which nothing was
    /// measured yet: one that was set up anew, or whose word stands already and only gets its point.
    static void write(RawWriter &records, const BaseWord &word);

private:
    [[nodiscard]] std::optional<Failure> readPairs(ReplayResult &replayed) const;
    [[nodiscard]] std::optional<Failure> moveToPoint(BaseWord &word, const BaseSites &bases) const;

    CQuillmarkDoc &m_project;
};
