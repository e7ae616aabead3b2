#pragma once

#include "foundation/failure.h"
#include "foundation/progress.h"
#include "foundation/somenames.h"

#include <QStringList>

/// The result of an import or export. Work that does not end in Done must leave the project and existing files as they
/// were.
struct [[nodiscard]] ExchangeOutcome {
    enum State { Done, Cancelled, Failed };
    State state = Done;
    /// After success, the first remark says what was imported or exported, and the others what was left out or changed.
    /// After a failure, the remark is its cause.
    QStringList remarks = {};

    static ExchangeOutcome cancelled() { return {Cancelled}; }
    static ExchangeOutcome failed(const QString &cause) { return {Failed, {cause}}; }
    static ExchangeOutcome failed(const Failure &failure) { return failed(failure.text); }
    bool isDone() const { return state == Done; }
    /// Adds a remark, unless `text` is empty.
    void remark(const QString &text)
    {
        if (!text.isEmpty())
            remarks << text;
    }
    /// Appends a sentence to the first remark. If that remains the only one, the surveyor sees a notice that closes by
    /// itself.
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

/// Returns the text with this number, with the names of the points in it; empty if there are no points. A long list is
/// shortened.
QString remarkOnPoints(int text, const QStringList &names);
