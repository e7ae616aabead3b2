#pragma once

#include "gnss/g2.h"
#include "gnss/measure/gnssreading.h"

/// A line in the measuring window: a value, whether it is good, and its limit.
struct MeasureValue {
    enum Mark { Plain, Good, Bad };
    QString text = {};
    Mark mark = Plain;
    QString limit = {}; // "max 0.020"; may be empty
};

/// Measures one point: occupies it, describes the progress in a View, and creates the reading. If the result was not
/// stored, it remains available, so that the surveyor can try again.
class GnssMeasure : public QObject {
    Q_OBJECT
public:
    GnssMeasure(G2 &gnss, GnssHost &host, bool isForStaking = false, QObject *parent = nullptr);
    ~GnssMeasure() override;

    /// What must be set up before measuring, in this order.
    struct Needs {
        bool realTimeTolerances = false; // open the profile menu, because staking out needs averaging
        bool rawLogging = false; // open the dialog for raw data logging
    };
    Needs NeedsBefore() const;
    /// Starts a measurement, or restarts it after the pole has moved.
    void Begin();
    void StartPressed(); // starts the timing of raw data where the surveyor decides about it
    /// Continues after nameWanted(). The start mark in the receiver's log gets the point's name.
    void NameAtStart(const QString &name, const QString &description);

    struct View {
        bool hasRealTime = false; // epochs are averaged
        bool hasLogging = false; // raw data are logged for a set time
        bool hasStartButton = false;
        bool isComplete = false; // the point can be stored
        bool isRough = false; // solution no better than SBAS: off by a metre or more, whatever its deviations say
        int epochs = 0; // number averaged so far
        int epochsNeeded = 0;
        MeasureValue solution, pdop, satellites;
        MeasureValue tolerance, horizontalPrecision, verticalPrecision;
        MeasureValue logging, loggingTime;
        std::optional<Reading> average = {}; // average so far
        double antennaHeight = undefined; // as measured, in the project's unit
    };
    const View &GetView() const { return m_view; }

    /// Returns the averaged point; nullopt before the occupation is complete, or if its position cannot be converted to
    /// the project.
    std::optional<Reading> Result() const;
    /// Ends the measurement after its result was stored as `point`. If the receiver's log has a start mark, it gets an
    /// end mark with the point's name.
    void Stored(const Pnt &point);
    void Cancel();

signals:
    void changed();
    void completed(); // once for each measurement; the window stores the point now if GPSAutoStats is set
    void nameWanted(); // the receiver's log needs the point's name; measuring pauses until NameAtStart()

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
    qint64 m_begunMs = 0; // EpochClock time of Begin()
    QDateTime m_startTime = gpsTimeOrigin;
    QDateTime m_endTime = gpsTimeOrigin;
    QString m_name; // as marked in the receiver's log
    QString m_description;
    bool m_isRunning = false;
    bool m_isOccupied = false;
    bool m_isWaitingForName = false;
    bool m_isStartedByHand = false;
    bool m_isStartMarked = false;
    bool m_isLoggingMarked = false;
};
