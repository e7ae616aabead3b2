#pragma once

#include "gnss/data/modelids.h"
#include "gnss/drivers/common/g2controlled.h"
#include "gnss/drivers/stx/stxpackets.h"

/// The driver for STX boards in the housings of several manufacturers.
class G2TBD900 : public G2Controlled {
public:
    explicit G2TBD900(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict SetAntenna() override;
    G2Verdict QueryReceiverInfo() override;
    /// Each call of StopOutput() needs a call of StartOutput() before the reports start again.
    G2Verdict StartOutput() override;
    G2Verdict StopOutput() override;
    Reply ParseMessage(const QByteArray &message) override;

    // tbd900links.cpp
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;

protected:
    /// Replaces ParseMessage() while the driver communicates with the control board.
    Reply ParseBoardMessage(const QByteArray &message);

private:
    /// What the housing contains besides the STX board.
    enum class Path { Controller, Modem, ControlBoard };
    static constexpr int CorrectionPortIndex = 1;

    G2Verdict SendPacket(int type, const QByteArray &data = {}, RetryPolicy retryPolicy = {.attempts = 3});
    G2Verdict Transmit(const MarkedBytes &packet, const RetryPolicy &retryPolicy) override;
    G2Verdict Resynchronise() override { return SendPacket(stx::AskIdentity, {}, {}); }
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict stopMessages(int port);
    G2Verdict withCorrectionsHeld(const Operation &operation);
    G2Verdict askHousing();
    void checkWorkMode();
    bool is(quint32 model) const { return Setup().is(model); }

    // tbd900links.cpp
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict readTableByModem(bool withDetails) override;
    G2Verdict setUpModemLink(const G2LinkRequest &request);
    G2Verdict tuneModemRadio(const G2LinkRequest &request);
    G2Verdict setUpInternet();
    G2Verdict startControllerBase(const G2DataPosGeod &antenna, int stationId);
    G2Verdict closeLinkAfter(G2Verdict verdict);

    // controlboard.cpp
    struct BoardConfig {
        int workMode = 0;
        int dataLink = 0;
        std::array<int, 3> radio{}; // channel, power and the code of its baud rate
        bool operator==(const BoardConfig &) const = default;
    };
    G2Verdict withBoard(const Operation &operation);
    G2Verdict sendToBoard(const char *command, const MarkedBytes &data = {}, int timeoutSeconds = -1);
    G2Verdict setUpBoardLink(const G2LinkRequest &request);
    G2Verdict configureBoard(const G2LinkRequest &request);
    G2Verdict readBoardRadio(const BoardConfig &config);
    G2Verdict QueryBoardConfig() { return sendToBoard("VC"); }
    G2Verdict WriteBoardConfig(const BoardConfig &config);
    G2Verdict SetGsmSwitch(bool on) { return sendToBoard("GS", MarkedBytes(bytesOf({on}))); }
    G2Verdict QueryGprsLogin() { return sendToBoard("GA"); }
    G2Verdict QueryGprsConnection() { return sendToBoard("GC"); }
    G2Verdict WriteGprsLogin();
    G2Verdict WriteGprsConnection();
    G2Verdict setUpGprs();
    G2Verdict ConnectBoardMountpoint(const QString &mountpoint);
    G2Verdict RequestBoardSourceTable();
    Reply readBoardPacket(const QByteArray &packet);
    Reply readBoardText(const QByteArray &line);
    void readBoardStatus(MessageBytes packet);

    const Path m_path;
    int ReceiverPortIndex = 0;
    int OutputStopCount = 0;
    int m_request = 0; // the type of the last packet sent, while its answer is awaited
    stx::ReportReader m_report{stx::ReportReader::AllSystems};
    std::optional<BoardConfig> m_board; // nullopt while unknown
    QByteArray BoardPacket; // the GPRS connection settings as they were read
};
