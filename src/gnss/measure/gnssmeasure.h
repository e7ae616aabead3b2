#pragma once

#include "gnss/g2.h"
#include "gnss/measure/gnssreading.h"

/// One line of a read-out, how it is marked, and what it must keep to.
struct MeasureValue {
    enum Mark { Plain, Good, Bad };
    QString text = {};
    Mark mark = Plain;
    QString limit = {}; // "max 0.020"; may be empty
};

/// Measures one point: occupies it, shows how that goes, and makes the reading. A result that was not stored
/// stays, so that the surveyor can try again.
class GnssMeasure : public QObject {
    Q_OBJECT
public:
    GnssMeasure(G2 &gnss, GnssHost &host, bool isForStaking = false, QObject *parent = nullptr);
    ~GnssMeasure() override;

    /// What the surveyor must see to first, in this order.
    struct Needs {
        bool realTimeTolerances = false; // the profile menu: staking out needs them
        bool rawLogging = false; // the logging dialog
    };
    Needs NeedsBefore() const;
    /// Also anew, when the pole has moved on.
    void Begin();
    void StartPressed(); // raw data logging that waits for the surveyor
    /// Answers nameWanted(): the receiver's log gets the point's name at its beginning.
    void NameAtStart(const QString &name, const QString &description);

    struct View {
        bool hasRealTime = false; // averaging
        bool hasLogging = false; // timed raw data
        bool hasStartButton = false;
        bool isComplete = false; // the point can be stored
        bool isRough = false; // without corrections that bring it below a metre, whatever its deviations say
        int epochs = 0; // averaged so far
        int epochsNeeded = 0;
        MeasureValue solution, pdop, satellites;
        MeasureValue tolerance, horizontalPrecision, verticalPrecision;
        MeasureValue logging, loggingTime;
        std::optional<Reading> average = {}; // so far
        double antennaHeight = undefined; // as measured, in the project's unit
    };
    const View &GetView() const { return m_view; }

    /// The averaged point. Nothing before it is complete, or when it has no place in the project.
    std::optional<Reading> Result() const;
    /// Ends the measurement after its result was used; the receiver's log gets the point's name.
    void Stored(const Pnt &point);
    void Cancel();

signals:
    void changed();
    void completed(); // once; with GPSAutoStats the window stores at once
    void nameWanted(); // the receiver's log takes the name now; measuring waits

private:
    void take(const G2Data &data);
    void completeWhenDone();
    void showLimits();
    void show(const G2Data &data);
    void showPrecision(const G2DataPosGeod &mean);
    void markStart();
    void markEvent(G2Event event);
    void end();
    QString length(double metres) const;

    G2 &m_gnss;
    GnssHost &m_host;
    bool m_isForStaking;
    structToleranceG2 m_tolerance;
    GnssOccupation m_occupation;
    View m_view;
    qint64 m_begunMs = 0; // by EpochClock
    QDateTime m_startTime = gpsTimeOrigin;
    QDateTime m_endTime = gpsTimeOrigin;
    QString m_name; // as the receiver's log has it
    QString m_description;
    bool m_isRunning = false;
    bool m_isOccupied = false;
    bool m_isWaitingForName = false;
    bool m_isStartedByHand = false;
    bool m_isStartMarked = false;
    bool m_isLoggingMarked = false;
};
