#pragma once

#include "receiverworld.h"
#include <memory>

/// The protocol of a simulated receiver. It sends only what was switched on, and refuses unknown commands.
class ReceiverFront {
public:
    explicit ReceiverFront(ReceiverWorld &world) : m_world(world) { }
    virtual ~ReceiverFront() = default;

    /// Removes the next complete command from `input` and returns it, or returns nullopt if there is none yet. This
    /// implementation takes lines, without their ends.
    virtual std::optional<QByteArray> cut(QByteArray &input);
    /// Executes the command and returns the answer. Returns nullopt if no answer will come, so that a test need not
    /// wait for one.
    virtual std::optional<QByteArray> answer(const QByteArray &command) = 0;
    /// Returns the answer to a command that is refused, or nullopt in a protocol that cannot refuse.
    virtual std::optional<QByteArray> refusal(const QByteArray &command) = 0;
    /// Returns whether the command changes nothing.
    virtual bool isQuestion(const QByteArray &command) const = 0;
    /// Returns what the handheld gets in this second without asking.
    virtual QByteArray epoch() = 0;
    virtual std::optional<Broadcast> broadcast() const = 0;

    int baud = 0; // of the handheld's port; with 0, any baud rate works
    bool isDamaging = false;

protected:
    /// Returns the frame, with one wrong bit if `isDamaging`. Pass every frame that has a checksum through this
    /// function.
    QByteArray checked(QByteArray frame) const;
    QByteArray checked(const QByteArrayList &frames) const;

    ReceiverWorld &m_world;
};

/// Returns the front for a model of the receiver table.
std::unique_ptr<ReceiverFront> receiverFrontOf(quint32 model, ReceiverWorld &world);
