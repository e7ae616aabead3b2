#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/satellitesentences.h"
#include "gnss/drivers/g2bridge.h"
#include "gnss/drivers/greis/greismessages.h"
#include <span>

/// Base class for receivers whose settings form a tree of parameters (GREIS).
class G2Greis : public G2Commanded {
public:
    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict RequestSatellites() override;
    G2Verdict ListLoggedFiles() override;
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;
    G2Verdict DeleteLoggedFiles(const QString &name) override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;
    Reply ParseMessage(const QByteArray &message) override;

protected:
    enum Dialect { Javad = 1, Topcon = 2 };
    /// A parameter with its value, and the dialects that have it.
    struct Setting {
        const char *text;
        int dialects = Javad | Topcon;
    };
    static constexpr int sourceTableSeconds = 30;

    /// `own` are the commands of one dialect. Those that both dialects share are added.
    G2Greis(G2Setup setup, Dialect dialect, CommandSet own);

    /// Sets a parameter below "/par/".
    template <class... Values> G2Verdict Set(const char *format, const Values &...values)
    {
        return Send(QByteArray(QByteArray("%%ack%%set,/par/") + format).constData(), values...);
    }
    G2Verdict Print(const char *path) { return Send("%%req%%print,%s:on", path); }
    /// Queries a parameter once a second until it has this value.
    G2Verdict AwaitState(const char *path, const char *state, int attempts);
    /// Sends a command that has no reply.
    G2Verdict SendWithoutReply(QByteArrayView line);

    /// Refuses a correction port that the handheld is connected to, and clears PortLetter.
    G2Verdict CheckPort();
    G2Verdict SetPortSettings();
    /// Connects the handheld to the device on the correction port while the operation runs.
    G2Verdict BridgePort(const Operation &operation, bool suspendsFlowControl = false, G2Base::Parser parse = {});
    /// Reads or writes the settings of a radio on the correction port, when the request asks for that.
    G2Verdict TuneRadio(int radioType, const G2LinkRequest &request, bool suspendsFlowControl = false);
    G2Verdict SetUpInternet();
    /// Stops the corrections of a base, which are otherwise sent in any mode of the receiver.
    G2Verdict StopCorrections();

    virtual QByteArray ProfilePort() const = 0; // letter of the profile's correction port
    virtual G2Verdict ReadModemSourceTable() = 0;
    virtual G2Verdict ConnectModemMountpoint(const QString &mountpoint, bool sendPosition) = 0;
    virtual void PositionMessageReceived() { }
    bool HasTwoBatteries() const;

    QByteArray PortLetter; // port of the correction device; empty until a link is set up
    QByteArray CorrectionInputPath;
    QByteArray TerminalPath, TerminalPort; // port that the handheld is connected to, and its letter

private:
    G2Verdict Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy) override;
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict sendDynamics(bool kinematic) override { return Set("pos/pd/dyn,%d", int(kinematic)); }
    G2Verdict sendConstellations(int systems) override;
    G2Verdict readTableByModem(bool withDetails) override;
    G2Verdict connectByModem(const QString &mountpoint, int format, bool sendPosition) override;
    void setAll(std::span<const Setting> settings);
    G2Verdict setBasePosition(double latitude, double longitude, double height);
    G2Verdict sendCorrections();

    Reply readDataMessage(const QByteArray &line);
    Reply readSatellites(const QByteArray &line);
    Reply answerOf(const greis::Reply &reply);
    void readValue(const greis::Reply &reply);
    bool isAwaitedState(const greis::Reply &reply);

    const Dialect m_dialect;
    greis::ReplyLines m_replyLines;
    SatelliteSentences m_satellites;
    bool BaseModeOn = false;
    G2DataPosGeod BaseReference;
};
