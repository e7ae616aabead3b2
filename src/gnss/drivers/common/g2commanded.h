#pragma once

#include "gnss/drivers/common/commandtext.h"
#include "gnss/drivers/common/g2steps.h"
#include "gnss/drivers/common/reportedposition.h"
#include "gnss/drivers/g2base.h"

/// What all drivers share whose receivers take commands. See the README of gnss/drivers.
class G2Commanded : public G2Base {
protected:
    using Operation = std::function<G2Verdict()>;

    /// The separators are what divides a command's values in this family.
    G2Commanded(G2Setup setup, QByteArray separators, QByteArray lineEnd = "\r\n");

    /// Sends a command to the receiver with its line end and waits for the answer. After a cancel nothing is sent,
    /// and after a command without an answer GetInStep comes first.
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
    G2Verdict SendFrame(const MarkedBytes &frame, const Patience &patience = {});
    /// Sends the text as it is, without a line end and without GetInStep: to a device behind a G2Bridge, for instance.
    G2Verdict SendToDevice(const CommandText &command);
    /// Returns nothing, and tells the surveyor why, when one of its values cannot be sent.
    std::optional<MarkedBytes> Build(const CommandText &command);

    /// Takes one whole line to the receiver. A family whose commands travel in packets wraps it here.
    virtual G2Verdict Transmit(const MarkedBytes &line, const Patience &patience);
    /// Asks something whose answer cannot be taken for that of any other command. Receivers answer in order, so a late
    /// answer has passed when this one arrives. Without such a question a moment passes.
    virtual G2Verdict GetInStep();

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

private:
    G2Verdict sendInStep(const MarkedBytes &command, const Patience &patience);
    bool isBackInStep();

    QByteArray m_separators;
    QByteArray m_lineEnd;
    int m_unanswered = 0; // commands whose answers may still come
    bool m_isGettingInStep = false;
    bool m_isOutputStopped = false;
    bool m_isRestoring = false;
};

/// The values of a profile's CorrectionMsg.
enum CorrectionFormat { FormatUnchanged = -1, FormatRtcm2 = 1, FormatRtcm3 = 2, FormatCmr = 4, FormatCmrPlus = 8 };
