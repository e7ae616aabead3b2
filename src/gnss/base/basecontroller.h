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

/// Answers for all windows what a base sends, and whether that still fits what the surveyor has entered.
class BaseStatus {
public:
    /// The last is where the project has the base's mark now; nothing while it has none.
    BaseStatus(const CGPSConfig &config, const G2DriverState &state, const std::optional<GeodeticPosition> &mark = {});

    /// The receiver was started as a base, and nothing has ended that.
    bool isRunning() const { return m_given.has_value(); }
    /// Its corrections go out.
    bool isSending() const { return isRunning() && !isUncertain() && m_isLinkUp; }
    /// They may go out: nobody has started it since it was connected, or it has not said what it does now.
    bool isUncertain() const { return isRunning() ? m_given->IsUncertain : !m_measures; }
    /// It runs, and its antenna or its mark is no longer the one that the surveyor has entered.
    bool isOutdated() const;

private:
    const CGPSConfig &m_config;
    std::optional<G2GivenPosition> m_given;
    std::optional<GeodeticPosition> m_mark;
    bool m_measures = false;
    bool m_isLinkUp = false;
};

/// Where a base stands.
struct BasePlace {
    GeodeticPosition mark = {}; ///< its height in metres
    std::optional<Pnt> point = {}; ///< of the project, that it was taken from
    bool isAverage = false;
    bool isOnGrid = false; ///< it was given in the project's coordinates
    QString tiedTo = {}; ///< the known point over which an averaged base stands; the site is to fit it
};

/// Whoever shows windows.
class BaseQuestions {
public:
    virtual ~BaseQuestions() = default;
    /// The base as a point, with its own records in the same step. Nothing when none is stored.
    using RecordsOfBase = std::function<void(RawWriter &records, const Pnt &stored)>;
    virtual std::optional<Pnt> storePoint(const BasePlace &, const KnownPosition &, const RecordsOfBase &)
    {
        return std::nullopt;
    }
    virtual void tell(const QString &) { }
};

/// The base of this handheld: it gets its place, which the records tell, and then sends that until it gets another one.
class BaseController : public QObject {
    Q_OBJECT
public:
    struct Context {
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
    explicit BaseController(const Context &context);

    /// It is connected, and must get its place before it can start.
    bool lacksPlace() const;
    /// It was started, and has not been ended, whether or not its link works now.
    bool isRunning() const { return check().isRunning(); }
    BaseStatus check() const;

    /// By the windows for known and averaged places. The surveyor starts it afterwards. False: nothing has changed.
    bool setUp(BasePlace place);

    /// Where the records have this mark of a base now.
    GeodeticPosition corrected(const GeodeticPosition &mark) const;
    /// Puts what a rover has measured where it lies: its base may send a place that was corrected since.
    void follow(Reading &reading) const;
    /// An epoch as it is shown: where a point would be stored.
    G2Data shown(G2Data epoch) const;

signals:
    void changed();

private:
    void update();
    bool isTooFar(const GeodeticPosition &mark);
    [[nodiscard]] std::optional<Failure> record(BasePlace &place);

    Context m_context;
    std::optional<GeodeticPosition> m_mark; // of the connected base
};
