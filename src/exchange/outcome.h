#pragma once

#include "foundation/failure.h"
#include "foundation/somenames.h"

#include <QStringList>

#include <functional>

/// Hears how far long work is, from 0 to 100, where the file is done; false stops it.
using ExchangeProgress = std::function<bool(int percent)>;

/// How an import or an export ended. Unless it is done, nothing has changed.
struct [[nodiscard]] ExchangeOutcome {
    enum State { Done, Cancelled, Failed };
    State state = Done;
    /// The first tells how much came or went, the others what did not; of a failure, its cause.
    QStringList remarks = {};

    static ExchangeOutcome cancelled() { return {Cancelled}; }
    static ExchangeOutcome failed(const QString &cause) { return {Failed, {cause}}; }
    static ExchangeOutcome failed(const Failure &failure) { return failed(failure.text); }
    bool isDone() const { return state == Done; }
    /// An empty remark is none.
    void remark(const QString &text)
    {
        if (!text.isEmpty())
            remarks << text;
    }
    /// In the first line, which tells what came, or what the format has room for. Alone it passes by itself.
    void addToFirstRemark(const QString &text)
    {
        remarks = QStringList((remarks.value(0) + u' ' + text).trimmed()) + remarks.mid(1);
    }
    QString text() const
    {
        const QString others = remarks.mid(1).join(u' ');
        return remarks.value(0) + (others.isEmpty() ? QString() : QStringLiteral("\n\n") + others);
    }
};

/// The text, with the points that it is about. Empty without points.
QString remarkOnPoints(int text, const QStringList &names);
