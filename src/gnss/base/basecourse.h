#pragma once

#include "gnss/base/basecheck.h"
#include "gnss/base/baseplace.h"
#include "project/projectsession.h"

#include <QObject>

#include <functional>
#include <optional>

class G2;
class IniStore;
struct G2Task;
struct KnownPosition;

/// What a base needs the surveyor for. Without him nothing is stored.
class BaseQuestions {
public:
    virtual ~BaseQuestions() = default;
    /// The receiver surely stands somewhere else.
    virtual void tellTooFar(double /*metres*/) { }
    /// The base as a point, with its own records in the same step. Empty when none is stored.
    using RecordsOfBase = std::function<void(RawWriter &records, const Pnt &stored)>;
    virtual QString storePoint(const BasePlace &, const KnownPosition &, const RecordsOfBase &) { return {}; }
    /// It was a base, answers again, and is none any more.
    virtual void tellSilent() { }
    /// Points have moved along with it, or could not.
    virtual void tellCorrected(const std::optional<Failure> &) { }
    virtual void tellFailure(const Failure &) { }
};

/// The course of a base, from its place to what it sends. It listens to the receiver, and shows nothing.
class BaseCourse : public QObject {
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

    /// By the windows for known and averaged places. The surveyor starts it afterwards. False: nothing has changed.
    bool setUp(BasePlace place);
    /// The surveyor has said how high the antenna stands. Rovers that have measured from it follow.
    void follow();
    /// Where what a rover has measured there lies: its base may send an old place, which the records know by now.
    GeodeticPosition whereNow(const GnssPointRecord &measured, const GeodeticPosition &there) const;

    void read(IniStore &settings);
    void write(IniStore &settings) const;

signals:
    void changed();

private:
    bool isOurs() const;
    void takeRecords();
    void takeConnection(bool isConnected);
    void takeState(const G2DriverState &state);
    void takeAnswer(int request, G2Verdict verdict);
    void update();

    double antennaHeight() const;
    BaseWord wordOf(const BasePlace &place) const;
    [[nodiscard]] std::optional<Failure> findEarlier(BaseWord &word) const;
    QString storePoint(const BasePlace &place, BaseWord word);
    void keep(const BasePlace &place);

    Desk m_desk;
    BaseRecords m_records;
    Phase m_phase = Nowhere;
    std::optional<BasePlace> m_place;
    std::optional<G2GivenPosition> m_sent; // what the receiver was told last, until it has confirmed that it is no base
    QString m_profile; // of its receiver
    bool m_isConnected = false; // that receiver, and not another one
    int m_request = 0; // asks whether it still is a base
};
