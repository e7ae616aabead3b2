#pragma once

#include "receiverworld.h"
#include <memory>

/// One protocol in front of the world. It sends only what was switched on and refuses what it does not know.
class ReceiverFront {
public:
    explicit ReceiverFront(ReceiverWorld &world) : m_world(world) { }
    virtual ~ReceiverFront() = default;

    /// Takes the next whole command off what has arrived. This one takes lines, without their ends.
    virtual std::optional<QByteArray> cut(QByteArray &input);
    /// Does it and returns the answer; nothing tells a test that waiting for one is in vain.
    virtual std::optional<QByteArray> answer(const QByteArray &command) = 0;
    /// Returns nothing in a protocol that cannot refuse.
    virtual std::optional<QByteArray> refusal(const QByteArray &command) = 0;
    /// True for a command that changes nothing.
    virtual bool isQuestion(const QByteArray &command) const = 0;
    /// What goes to the handheld unasked in this second.
    virtual QByteArray epoch() = 0;
    virtual std::optional<Broadcast> broadcast() const = 0;

    int baud = 0; // of the handheld's port; 0 understands any
    bool isDamaging = false;

protected:
    /// Every frame that has a check value passes here, and may get one wrong bit.
    QByteArray checked(QByteArray frame) const;
    QByteArray checked(const QByteArrayList &frames) const;

    ReceiverWorld &m_world;
};

/// The front of a model of the receiver table.
std::unique_ptr<ReceiverFront> receiverFrontOf(quint32 model, ReceiverWorld &world);
