#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/g2verdict.h"
#include <map>

/// What the engine has reported in its text replies.
class AltusReplies {
public:
    struct PortModes {
        QByteArray input;
        QByteArray output;
        bool sendsCorrections() const { return output.contains("CMR") || output.contains("RTCM"); }
    };

    /// Processes one line. The verdict on the waiting command comes with the last line of its reply.
    Reply read(const QByteArray &command, const QByteArray &line, G2DataLBandConfig &band, G2DataFileList &files);
    /// Discards the verdict of a reply whose prompt never arrived.
    void beginReply() { m_verdict = Reply::None; }

    /// Ends a bridge, so that the engine takes commands on this port again.
    static constexpr char commandModeSequence[] = "SSSSSSSSSS";

    std::map<QByteArray, PortModes> ports; // by name, COM1 to COM3
    QByteArray trackingList;
    QByteArray roverModes;
    QByteArray savedNamingKind;
    QByteArray savedNamingText;
    std::optional<G2DataPosGeod> basePosition;
    QByteArray receiverAntennaName;
    std::vector<double> antennaOffsets; // millimetres up to the L1 and the L2 phase centre
    bool hasServiceAccess = false;

private:
    void readVerdict(const QByteArray &command, const QByteArray &line);
    void readSetting(const QByteArray &command, const QByteArray &line, G2DataLBandConfig &band);
    void readAntenna(const QByteArray &line);

    Reply m_verdict = Reply::None; // from the "$R" line, until the prompt arrives
};

/// Parses a reply of the power board. Returns false if the line is no such reply.
bool readPowerBoard(const QByteArray &line, G2DataHardware &hardware);
