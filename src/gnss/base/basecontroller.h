#pragma once

#include "gnss/base/baseposition.h"
#include "gnss/drivers/g2base.h"
#include "project/baserecords.h"

#include <QObject>

#include <functional>
#include <optional>

class CGPSConfig;
class CQuillmarkDoc;
class G2;
struct G2Task;
struct KnownPosition;
struct Reading;

/// What a base sends, and whether that still matches the surveyor's settings.
class BaseStatus {
public:
    /// `mark` is the position that the project's records now give the base; nullopt if they have none.
    BaseStatus(const CGPSConfig &config, const G2DriverState &state, const std::optional<GeodeticPosition> &mark = {});

    /// Returns whether the receiver was started as a base and has not been stopped since.
    bool isRunning() const { return m_given.has_value(); }
    /// Returns whether the base is sending corrections, as far as the program knows.
    bool isSending() const { return isRunning() && !isUncertain() && m_isLinkUp; }
    /// Returns whether the base may be sending: it was not started since it was connected, or its state is unknown
    /// because it was silent or did not confirm that it stopped.
    bool isUncertain() const { return isRunning() ? m_given->IsUncertain : !m_measures; }
    /// Returns whether the base runs with another antenna, antenna height or position than the surveyor has entered by
    /// now.
    bool isOutdated() const;

private:
    const CGPSConfig &m_config;
    std::optional<G2GivenPosition> m_given;
    std::optional<GeodeticPosition> m_mark;
    bool m_measures = false;
    bool m_isLinkUp = false;
};

/// The position of a base, and how it was obtained.
struct BasePlace {
    GeodeticPosition mark = {}; ///< WGS84; height in metres
    std::optional<Pnt> point = {}; ///< point of the project from which the position was taken
    bool isAverage = false;
    bool isOnGrid = false; ///< the position was given in the project's coordinates
    /// Known point under an averaged base, to which the local transformation is fitted: a site with its own
    /// coordinates.
    QString tiedTo = {};
};

/// Questions and messages to the surveyor. The program's windows implement them.
class BaseQuestions {
public:
    virtual ~BaseQuestions() = default;
    /// Writes the records of a base that was stored as the point `stored`, in the same undo step.
    using RecordsOfBase = std::function<void(RawWriter &records, const Pnt &stored)>;
    /// Lets the surveyor store the base as a point, together with its records. Returns nullopt if no point was stored.
    virtual std::optional<Pnt> storePoint(const BasePlace &, const KnownPosition &, const RecordsOfBase &)
    {
        return std::nullopt;
    }
    virtual void tell(const QString &) { }
};

/// The base connected to this handheld. Its position is recorded in the project; the receiver sends that position until
/// it gets another one.
class BaseController : public QObject {
    Q_OBJECT
public:
    struct Context {
        G2 &gnss;
        GnssHost &host;
        CQuillmarkDoc &project;
        BaseQuestions &questions;
        /// Runs a receiver task and waits for it. Returns false if it failed or was cancelled.
        std::function<bool(const G2Task &task)> run;
        /// Fits the project's local transformation so that `position` falls on a known point.
        std::function<std::optional<Failure>(const QString &point, const GeodeticPosition &position)> tie = {};
    };
    /// Everything in `context` is borrowed and must outlive this object.
    explicit BaseController(const Context &context);

    /// Returns whether a base is connected that has not been given a position in this project since.
    bool lacksPlace() const;
    /// Returns whether the base was started and has not been stopped, whether or not its link works now.
    bool isRunning() const { return check().isRunning(); }
    BaseStatus check() const;

    /// Returns the place of a base that stands on this point: the point's own position. `average` only shows whether
    /// the base stands there. If the point's position is unknown or far away, the average is tied to the point.
    BasePlace placeOn(const Pnt &point, const GeodeticPosition &average) const;
    /// Records the position of the base and puts it into the profile. The surveyor starts the base afterwards. Returns
    /// false if the position was rejected or could not be recorded; the surveyor has then been told why. The base is
    /// stopped if it was running.
    bool setUp(BasePlace place);

    /// Returns where the project's records now place this mark of a base; `mark` itself if they have no such base.
    GeodeticPosition corrected(const GeodeticPosition &mark) const;
    /// Moves a rover's reading if the position of its base was corrected after the base was started: the base still
    /// sends the old position.
    void follow(Reading &reading) const;
    /// Returns the epoch with the position that a point stored now would get.
    G2Data shown(G2Data epoch) const;

private:
    void update();
    bool isRecorded() const;
    bool isTooFar(const GeodeticPosition &mark);
    [[nodiscard]] std::optional<Failure> record(BasePlace &place);

    Context m_context;
    std::optional<GeodeticPosition> m_mark; // of the base set up since connecting
};
