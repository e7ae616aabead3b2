#pragma once

#include "gnss/drivers/g2base.h"

/// Connects the driver to a device behind the receiver's port, such as a modem, a radio or a power board, while this
/// object exists. Meanwhile corrections are dropped and polling stops, because both would reach the device. The
/// destructor restores everything, also after a cancel.
///     const G2Bridge modem(*this, {.enter = [this] { return SendCommand("bridge on\r"); },
///                                  .leave = [this] { SendCommand("+++"); }, .parse = parseModemReply});
///     if (!isAccepted(modem.verdict()))
///         return modem.verdict();
class G2Bridge {
public:
    struct DeviceAccess {
        std::function<G2Verdict()> enter = {}; // answers to `enter` and `leave` are parsed as the receiver's
        std::function<void()> leave = {}; // not called if the receiver refused to enter
        G2Base::Parser parse = {}; // used instead of ParseMessage()
        std::optional<int> framing = {};
        std::optional<QByteArray> terminators = {};
    };

    G2Bridge(G2Base &driver, DeviceAccess access);
    ~G2Bridge();
    G2Bridge(const G2Bridge &) = delete;
    G2Bridge &operator=(const G2Bridge &) = delete;

    /// Returns the outcome of `enter`.
    G2Verdict verdict() const { return m_verdict; }

private:
    G2Base &m_driver;
    std::function<void()> m_leave;
    G2Verdict m_verdict = G2Verdict::Accepted;

    // State to be restored
    G2Base::Parser m_parser;
    int m_framing;
    int m_framingPauseMs;
    QByteArray m_terminators;
    bool m_reportsSilence;
};
