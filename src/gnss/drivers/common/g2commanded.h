#pragma once

#include "gnss/drivers/common/commandset.h"
#include "gnss/drivers/common/g2steps.h"
#include "gnss/drivers/common/reportedposition.h"
#include "gnss/drivers/g2base.h"

/// Base class of the drivers for receivers that take commands. See the README of gnss/drivers.
class G2Commanded : public G2Base {
public:
    // Operations for which the CommandSet is sufficient
    G2Verdict Shutdown(bool powerOff) override;
    G2Verdict SetAntenna() override { return G2Verdict::Accepted; } // the program subtracts the antenna height
    G2Verdict QueryReceiverInfo() override;
    G2Verdict QueryLinkStatus() override;
    G2Verdict QueryLBandStatus() override;
    G2Verdict RequestSatellites() override;
    G2Verdict StartOutput() override;
    G2Verdict StopOutput() override;
    G2Verdict ResetReceiver() override;
    G2Verdict LeaveWorkMode() override;
    G2Verdict QueryMemory() override;
    G2Verdict GetCurrentLogFile(QString &name) override; // from the list of files
    G2Verdict StopLogging() override;
    G2Verdict ResetRtkEngine() override;
    G2Verdict StartRover(int correctionFormat) override;
    bool SupportsRtkReset() const override { return !m_commandSet.resetRtk.empty(); }
    bool SupportsLinkSettings() const override { return true; }
    bool EventsTakeNames() const override { return m_commandSet.eventsTakeNames; }
    int GetLinkInfoFields() const override { return IsBase() ? 0 : m_commandSet.linkInfo; }

    // Operations that a family completes with the steps below
    G2Verdict SetPositionMode() override;
    G2Verdict SetDynamics(bool kinematic, bool apply) override;
    G2Verdict SetConstellations(int systems) override;
    G2Verdict SetupCorrectionLink(const G2LinkRequest &request) override;
    G2Verdict CloseCorrectionLink() override;
    G2Verdict RequestSourceTable(bool withDetails) override;
    G2Verdict ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition) override;

protected:
    using Operation = std::function<G2Verdict()>;

    G2Commanded(G2Setup setup, CommandSet commandSet);

    // Steps that only the family can implement. The operations above do what is common to all families.
    virtual G2Verdict SetElevationMask(int degrees);
    G2Verdict ApplyElevationMask(); // sends the mask of the active tolerances
    virtual G2Verdict sendDynamics(bool kinematic);
    virtual G2Verdict sendConstellations(int systems);
    virtual G2Verdict setUpLink(const G2LinkRequest &request); // called while the output is stopped
    virtual G2Verdict closeLink(); // the handheld's own link is closed already
    virtual G2Verdict readTableByModem(bool withDetails);
    virtual G2Verdict connectByModem(const QString &mountpoint, int format, bool sendPosition);

    /// Sends a command with its line end and waits for the answer. If an earlier command was not answered,
    /// Resynchronise() comes first. After a cancel, commands are only sent within Restore().
    G2Verdict SendLine(const CommandText &command);
    template <class... Values> G2Verdict Send(const char *format, const Values &...values)
    {
        return SendLine(CommandText(format, values...));
    }
    /// Sends all commands and returns the first failure.
    G2Verdict SendAll(std::initializer_list<CommandText> commands);
    /// Sends commands until one of them fails.
    G2Verdict SendWhileAccepted(std::initializer_list<CommandText> commands);
    /// Like SendLine(), for a binary command without a line end. Answers of such protocols do not tell which command
    /// they belong to, so each attempt resynchronises first if necessary.
    G2Verdict SendFrame(const MarkedBytes &frame, const RetryPolicy &retryPolicy = {});
    /// Sends a text as it is, without a line end or Resynchronise(), for instance to a device behind a G2Bridge.
    G2Verdict SendToDevice(const CommandText &command);
    /// Returns nullopt, and tells the surveyor why, if one of the values cannot be sent.
    std::optional<MarkedBytes> Build(const CommandText &command);

    /// Sends a complete line to the receiver. Override this in families that wrap commands in packets.
    virtual G2Verdict Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy);
    /// Makes sure that no late answer is still to come: sends a query whose answer cannot be confused with others,
    /// because receivers answer in order. Without such a query, waits for a moment.
    virtual G2Verdict Resynchronise();

    /// Runs an operation with the output stopped, and always restarts the output. Calls may be nested.
    G2Verdict WithOutputStopped(const Operation &operation);
    /// Like WithOutputStopped(), for setting up a link: a silent receiver is not reported meanwhile.
    G2Verdict WithReceiverQuiet(const Operation &operation);
    /// For commands that restore the receiver's state: they are sent even after a cancel.
    G2Verdict Restore(const Operation &operation);
    /// Passes the profile's SIM PIN, if there is one, to `send`. A refused PIN is removed from the profile, because
    /// three wrong ones lock the SIM card.
    G2Verdict SendSimPin(const std::function<G2Verdict(const Secret &pin)> &send);
    G2Verdict Refuse(const QString &why);

    /// Stores a position in WorkingData, reduced to the ground mark and with its time in UTC.
    void TakePosition(const ReportedPosition &position);
    void PublishPosition(const ReportedPosition &position);
    /// Counts a message with a wrong checksum. Returns None.
    Reply DropDamaged();

    double PhaseCentreHeight() const { return Setup().GetAntennaHeight(HeightToPhaseCentre); } // metres
    bool IsBase() const { return Setup().InstrumentType == InstrumentKind::GnssReference; }
    /// Starts the receiver as the request asks. A request for a radio starts nothing.
    G2Verdict StartRoverOrBase(const G2LinkRequest &request);

    bool m_isOutputOn = false;

private:
    G2Verdict sendCommands(const CommandSet::Commands &commands, G2Verdict withoutAny);
    G2Verdict sendSynchronised(const MarkedBytes &command, const RetryPolicy &retryPolicy);
    G2Verdict waitForLateAnswers();
    bool resynchroniseIfNeeded();

    const CommandSet m_commandSet;
    int m_unanswered = 0; // commands whose answers may still arrive
    bool m_isResynchronising = false;
    bool m_isOutputStopped = false;
    bool m_isRestoring = false;
};
