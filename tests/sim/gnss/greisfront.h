#pragma once

#include "receiverfront.h"

/// A simulated GREIS receiver, with a tree of parameters. The handheld is on port a. Behind all other ports is a radio
/// with a GSM modem.
class GreisFront : public ReceiverFront {
public:
    using ReceiverFront::ReceiverFront;

    std::optional<QByteArray> cut(QByteArray &input) override;
    std::optional<QByteArray> answer(const QByteArray &command) override;
    std::optional<QByteArray> refusal(const QByteArray &command) override;
    bool isQuestion(const QByteArray &command) const override { return command.contains("print,"); }
    QByteArray epoch() override;
    std::optional<Broadcast> broadcast() const override;

private:
    bool execute(const QByteArray &verb, const QByteArray &object, const QByteArray &value);
    bool set(const QByteArray &path, const QByteArray &value);
    QByteArrayList print(const QByteArray &path) const;
    QByteArray device(const QByteArray &command);
    QByteArray message(const QByteArray &id, const QString &fields) const;
    bool isBridged() const { return m_tree["/par/cur/term/echo"].startsWith("/dev/ser/"); }
    bool isOnline() const { return m_tree["/par/modem/c/mode"] == "gprs" && m_isUnlocked; }
    bool isServed(const QByteArray &client) const;
    bool isFixed() const;

    QMap<QByteArray, QByteArray> m_tree{{"/par/pos/datum/cur", "P90"}, {"/par/ref/avg/mode", "on"},
        {"/par/modem/c/mode", "off"}, {"/par/modem/c/uhf/link/freq", "438125000"}, {"/par/modem/c/uhf/link/pwr", "27"},
        {"/par/modem/c/uhf/link/prot", "trmrx"}, {"/par/modem/c/uhf/link/protst/trm/scr", "1"},
        {"/par/modem/c/uhf/link/protst/trm/space", "12500"}};
    QByteArrayList m_messages; // sent to the handheld
    WorldFormat m_sends = WorldFormat::None;
    bool m_isUnlocked = true;
    int m_rfSwitch = 0;
};
