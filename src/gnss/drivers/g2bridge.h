#pragma once

#include "gnss/drivers/g2base.h"

/// While it lives, the driver talks to a device behind the receiver's port: a modem, a radio, a power board.
/// Corrections are dropped and nothing is polled meanwhile, as both would reach that device. Everything is put back on
/// every way out, also after a cancel.
///     const G2Bridge modem(*this, {.enter = [this] { return SendCommand("bridge on\r"); },
///                                  .leave = [this] { SendCommand("+++"); }, .parse = parseModemReply});
///     if (!isAccepted(modem.verdict()))
///         return modem.verdict();
class G2Bridge {
public:
    struct DeviceAccess {
        std::function<G2Verdict()> enter = {}; // the answers to both are read as the receiver's
        std::function<void()> leave = {}; // left out when the receiver refused to enter
        G2Base::Parser parse = {}; // takes the place of ParseMessage
        std::optional<int> framing = {};
        std::optional<QByteArray> terminators = {};
    };

    G2Bridge(G2Base &driver, DeviceAccess way);
    ~G2Bridge();
    G2Bridge(const G2Bridge &) = delete;
    G2Bridge &operator=(const G2Bridge &) = delete;

    /// Of entering.
    G2Verdict verdict() const { return m_verdict; }

private:
    G2Base &m_driver;
    std::function<void()> m_leave;
    G2Verdict m_verdict = G2Verdict::Accepted;

    // As it was before
    G2Base::Parser m_parser;
    int m_framing;
    int m_framingPauseMs;
    QByteArray m_terminators;
    bool m_reportsSilence;
};
