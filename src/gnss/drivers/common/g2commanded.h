#pragma once

#include "gnss/drivers/common/commandset.h"
#include "gnss/drivers/common/g2steps.h"
#include "gnss/drivers/common/reportedposition.h"
#include "gnss/drivers/g2base.h"

/// What all drivers share whose receivers take commands. See the README of gnss/drivers.
class G2Commanded : public G2Base {
public:
    // What the words of the speech suffice for
    G2Verdict Shutdown(bool powerOff) override;
    G2Verdict SetAntenna() override { return G2Verdict::Accepted; } // the program takes the height off
    G2Verdict QueryReceiverInfo() override;
    G2Verdict QueryLinkStatus() override;
    G2Verdict QueryLBandStatus() override;
    G2Verdict RequestSatellites() override;
    G2Verdict StartOutput() override;
    G2Verdict StopOutput() override;
    G2Verdict ResetReceiver() override;
    G2Verdict LeaveWorkMode() override;
    G2Verdict QueryMemory() override;
    G2Verdict GetCurrentLogFile(QString &name) override; // as the list of files tells it
    G2Verdict StopLogging() override;
    G2Verdict ResetRtkEngine() override;
    G2Verdict StartRover(int correctionFormat) override;
    bool SupportsRtkReset() const override { return !m_commandSet.resetRtk.empty(); }
    bool SupportsLinkSettings() const override { return true; }
    bool EventsTakeNames() const override { return m_commandSet.eventsTakeNames; }
    int GetLinkInfoFields() const override { return IsBase() ? 0 : m_commandSet.linkInfo; }

    // What a family completes with the steps below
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

    // The steps that only the family knows. What is noted of them and what comes around them is done here.
    virtual G2Verdict SetElevationMask(int degrees);
    G2Verdict ApplyElevationMask(); // of the tolerances in use
    virtual G2Verdict sendDynamics(bool kinematic);
    virtual G2Verdict sendConstellations(int systems);
    virtual G2Verdict setUpLink(const G2LinkRequest &request); // while the output rests
    virtual G2Verdict closeLink(); // the handheld's own link is closed already
    virtual G2Verdict readTableByModem(bool withDetails);
    virtual G2Verdict connectByModem(const QString &mountpoint, int format, bool sendPosition);

    /// Sends a command to the receiver with its line end and waits for the answer. After a cancel nothing is sent,
    /// and after a command without an answer Resynchronise comes first.
    G2Verdict SendLine(const CommandText &command);
    template <class... Values> G2Verdict Send(const char *format, const Values &...values)
    {
        return SendLine(CommandText(format, values...));
    }
    /// Sends each of them and returns the first failure.
    G2Verdict SendAll(std::initializer_list<CommandText> commands);
    /// Stops at the first failure.
    G2Verdict SendWhileAccepted(std::initializer_list<CommandText> commands);
    /// As SendLine for a binary command, which gets no line end. Each attempt begins in step, since the answers of
    /// such protocols do not tell what they answer.
    G2Verdict SendFrame(const MarkedBytes &frame, const RetryPolicy &retryPolicy = {});
    /// Sends the text as it is, without a line end and without Resynchronise: to a device behind a G2Bridge, for
    /// instance.
    G2Verdict SendToDevice(const CommandText &command);
    /// Returns nothing, and tells the surveyor why, when one of its values cannot be sent.
    std::optional<MarkedBytes> Build(const CommandText &command);

    /// Takes one whole line to the receiver. A family whose commands travel in packets wraps it here.
    virtual G2Verdict Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy);
    /// Asks something whose answer cannot be taken for that of any other command. Receivers answer in order, so a late
    /// answer has passed when this one arrives. Without such a question a moment passes.
    virtual G2Verdict Resynchronise();

    /// Stops the output, runs the operation, and starts the output again on every way out. It may be nested.
    G2Verdict WithOutputStopped(const Operation &operation);
    /// Runs the operation with the output stopped and the receiver's silence not reported: for setting up a link.
    G2Verdict WithReceiverQuiet(const Operation &operation);
    /// For commands that put the receiver back as it was: they go out even after a cancel.
    G2Verdict Restore(const Operation &operation);
    /// Takes the profile's SIM PIN, if it has one, to the operation that sends it. Three wrong ones lock a card, so a
    /// refused PIN is removed from the profile.
    G2Verdict SendSimPin(const std::function<G2Verdict(const Secret &pin)> &send);
    G2Verdict Refuse(const QString &why);

    /// Into WorkingData, as the ground mark's position in UTC.
    void TakePosition(const ReportedPosition &position);
    void PublishPosition(const ReportedPosition &position);
    /// Counts a message whose check value is wrong. It answers nothing.
    Reply DropDamaged();

    double PhaseCentreHeight() const { return Setup().GetAntennaHeight(HeightToPhaseCentre); } // metres
    bool IsBase() const { return Setup().InstrumentType == InstrumentKind::GnssReference; }
    /// StartRover or StartBase, as the request asks; a radio's task starts nothing.
    G2Verdict StartRoverOrBase(const G2LinkRequest &request);

    bool m_isOutputOn = false;

private:
    G2Verdict say(const CommandSet::Commands &commands, G2Verdict withoutAny);
    G2Verdict sendSynchronised(const MarkedBytes &command, const RetryPolicy &retryPolicy);
    G2Verdict waitForLateAnswers();
    bool resynchroniseIfNeeded();

    const CommandSet m_commandSet;
    int m_unanswered = 0; // commands whose answers may still come
    bool m_isResynchronising = false;
    bool m_isOutputStopped = false;
    bool m_isRestoring = false;
};

/// The values of a profile's CorrectionMsg.
enum CorrectionFormat { FormatUnchanged = -1, FormatRtcm2 = 1, FormatRtcm3 = 2, FormatCmr = 4, FormatCmrPlus = 8 };
