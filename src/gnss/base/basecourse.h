#pragma once

#include "gnss/base/basecheck.h"
#include "gnss/base/baseplace.h"
#include "job/points/takennames.h"
#include "project/projectsession.h"

#include <QHash>
#include <QObject>

#include <functional>
#include <optional>

class G2;
class IniStore;
struct G2Task;
struct KnownPosition;

/// What a base needs the surveyor for. `along` is what would go with it, or stay. Without him nothing is changed.
class BaseQuestions {
public:
    virtual ~BaseQuestions() = default;
    virtual bool usesDespite(const BaseDoubt &) { return false; }
    /// It was out of reach, and may have been carried on.
    virtual bool standsThere(const BasePlace &, std::optional<double> /*metresFromReceiver*/) { return false; }
    /// An earlier base of the project stood that far away, maybe on this point while that lay there.
    virtual bool isSameMark(
        const BaseRecords::Base &, const BasePlace & /*here*/, double /*metres*/, const BaseEffect & /*along*/)
    {
        return false;
    }
    /// The last one that was recorded; or the antenna was set up anew.
    virtual bool wasHeightWrong(double /*before*/, const BaseEffect & /*along*/) { return false; }
    /// Its point was corrected, or the system or transformation of the project puts it elsewhere.
    virtual bool takesNewPlace(
        const BasePlace &, double /*metres*/, bool /*isPointCorrected*/, const BaseEffect & /*along*/)
    {
        return false;
    }
    virtual bool keepsWithoutPoint(const Pnt &) { return false; }
    /// The base as a point, with its own records in the same step. Nothing when none is stored.
    using RecordsOfBase = std::function<void(RawWriter &records, const Pnt &stored)>;
    virtual std::optional<Pnt> storePoint(const BasePlace &, const KnownPosition &, const RecordsOfBase &)
    {
        return std::nullopt;
    }

    enum News {
        StartedAgain, ///< on its corrected place, by so many metres elsewhere, or with the corrected antenna
        Ended, ///< on its corrected place it could not be started again
        SendsOldPlace, ///< out of reach, and so far off by now
        SendsOldHeight,
        IsSilent, ///< its receiver answers again, and is no base any more, or nobody can tell
        FitsNoFit, ///< the project's transformation was made for other bases
        IsOfOtherProject
    };
    virtual void tell(News, double /*metres*/) { }
    /// The open project hears only now what was corrected while another one was open.
    virtual void tellOfCorrection(const BaseEffect & /*along*/) { }
    virtual void tellFailure(const Failure &) { }
};

/// The course of a base, from its place to what it sends. It listens to the receiver and to the project, and shows
/// nothing.
class BaseCourse : public QObject, private ProjectPart {
    Q_OBJECT
public:
    struct Desk {
        G2 &gnss;
        GnssHost &host;
        CQuillmarkDoc &project;
        BaseQuestions &questions;
        /// Waits for a task of the receiver; false when it was not done.
        std::function<bool(const G2Task &task)> run;
        /// Makes a known point and a position on the earth the project's local transformation.
        std::function<std::optional<Failure>(const QString &point, const GeodeticPosition &position)> tie = {};
    };
    /// All borrowed.
    explicit BaseCourse(const Desk &desk);
    ~BaseCourse() override;

    enum Phase {
        Nowhere,
        Placed, ///< set up, and silent
        Sending,
        MaySend, ///< its receiver cannot be asked
        OutOfReach, ///< was left sending, or is silent
    };
    Phase phase() const { return m_phase; }
    /// Of the connected base; nothing before it is set up.
    const BasePlace *place() const;
    /// It is connected, and must get its place before it can start.
    bool lacksPlace() const;
    /// It was started, and has not been ended, whether or not its link works now.
    bool isRunning() const;
    BaseCheck check() const;

    /// The height of its antenna was measured for an earlier set-up, and its tripod may have been set up anew.
    bool hasFormerHeight() const { return m_hasFormerHeight && !isRunning(); }
    void noteHeightSeen() { m_hasFormerHeight = false; }

    /// By the windows for known and averaged places. The surveyor starts it afterwards. False: nothing has changed.
    bool setUp(BasePlace place);
    /// Before its link starts: since its place was given, it may have been carried on, its antenna changed, and its
    /// point corrected.
    bool mayStart();
    /// After a change of the antenna, or of the project. A base that no longer fits is started again where it stands by
    /// now, or ended. One out of reach is told about.
    void follow();
    /// A rover is about to store what it has measured. If it has heard our base in a project that does not know it, the
    /// records of the base come first. True: the project may convert positions otherwise by now.
    bool noteHeard(const GnssPointRecord &measured);
    /// Where what it has measured there lies: its base may send an old place, which the records know by now.
    GeodeticPosition whereNow(const GnssPointRecord &measured, const GeodeticPosition &there) const;

    void read(IniStore &settings);
    void write(IniStore &settings) const;

signals:
    void changed();

private:
    [[nodiscard]] std::optional<Failure> open(CQuillmarkDoc &) override { return std::nullopt; }
    void close() override { }
    void followBasis() override;
    void followSoon();
    void followNow();
    void noteMoved(const std::vector<PointNews> &news);
    void noteJoinedBases();
    void followMarks();
    bool moveMark(const BaseRecords::Base &base, const Pnt &point, const GeodeticPosition &mark, bool isFollowed);

    bool isOurs() const;
    void takeConnection(bool isConnected);
    void takeState(const G2DriverState &state);
    void askReceiver(bool wasSilent);
    void takeAnswer(int request, G2Verdict verdict);
    void update();

    bool settleDoubts(const BasePlace &place);
    bool isStillThere();
    void followRecords();
    void settleDebt();
    void owe(BasePlace &place, BaseNote::How how) const;
    bool followPoint();
    void followHeight();
    bool hasLink() const;
    bool startAgain(bool mayHaveMoved);
    void end(double moved);
    std::optional<BaseRecords::Base> findRecorded();
    double offSent(GeodeticPosition mark, double antennaHeight) const;
    void tellOfLeft();

    struct Present {
        GeodeticPosition mark;
        std::optional<Pnt> point;
        bool isPointCorrected = false;
    };
    std::optional<Present> placeInProject() const;
    bool stoodAt(double metres) const;
    bool isOnGrid(const BasePlace &place) const;
    bool isAtElevation(const BasePlace &place) const;
    BaseWord wordOf(const BasePlace &place, BaseNote::How how) const;
    bool preview(const BaseWord &word, BaseEffect &effect) const;
    bool record(const BaseWord &word, BasePlace &place);
    bool takeReference(BasePlace &place) const;
    struct SetUp {
        BaseNote::How how = BaseNote::Anew;
        BaseEffect along = {};
        /// The last base stood on this mark, and not on the one that was said, or as high as this one.
        std::optional<BaseWord> before = {};
    };
    bool findEarlier(BasePlace &place, SetUp &setUp);
    std::optional<BaseWord> onThisPoint(const BaseRecords::Base &earlier, const BasePlace &place) const;
    bool mayHaveHadThisHeight(const BaseRecords::Base &earlier, const BasePlace &place) const;
    bool findWrongHeight(const BaseRecords::Base &earlier, BasePlace &place, SetUp &setUp);
    bool recordSetUp(BasePlace &place, SetUp &setUp);
    bool storePoint(BasePlace &place, BaseNote::How how);
    bool tie(const BasePlace &place);
    bool introduce();
    void tellFileInUse();
    bool liftToGeoid(BaseWord word, BasePlace &place);
    void introduceOther(const GeodeticPosition &heard);
    bool isHere() const { return m_place->project == m_desk.host.ProjectFolder(); }
    bool isKnownHere() const { return m_place->projects.contains(m_desk.host.ProjectFolder()); }
    double antennaHeight() const;
    void keep(const BasePlace &place);

    Desk m_desk;
    BaseRecords m_records;
    Phase m_phase = Nowhere;
    std::optional<BasePlace> m_place;
    std::optional<G2GivenPosition> m_sent; // what the receiver was told last, until it has confirmed that it is no base
    QString m_profile; // of its receiver
    bool m_isConnected = false; // that receiver, and not another one
    bool m_mayHaveMoved = false; // since its place was given
    bool m_hasFormerHeight = false;
    int m_request = 0; // asks whether it still is a base
    bool m_wasSilent = false; // before that
    std::vector<BaseDoubt> m_answered;
    std::optional<BaseRecords::Base> m_recorded; // a base out of reach, as the raw data file has it
    std::optional<double> m_toldOff; // what the surveyor was told of it
    std::pair<QString, GeodeticPosition> m_otherPlace; // a project, and the base of others that a rover has heard in it
    std::pair<QString, QString> m_otherBase; // a project, and the station of others that a rover has heard in it
    bool m_isAsking = false; // what changes meanwhile is looked at afterwards
    bool m_hasNews = false;
    bool m_isDue = false;
    bool m_hasNewRecords = false;
    bool m_isTold = false; // to the raw data file in use, which may be another one than when it was set up
    bool m_hasJoinedBases = false; // of another crew, and nobody has looked at the points under them
    struct Moved {
        PntXYZ before;
        bool hasTakenName = false; // another point lay there
        bool isSure = true; // that it corrects that one
    };
    QHash<QString, Moved> m_moved; // points, from where they lay
    TakenNames m_taken;
};
