#pragma once

#include <QStringList>

/// Where a value came from that was taken between points of the project. A page that keeps it for the next time takes
/// the value anew by then.
struct ValueSource {
    QStringList points = {};
    QString text = {}; ///< such as 12..15+90; empty where that would give another value

    bool isPair() const; ///< or a triple, without any number
    void pointRenamed(const QString &oldName, const QString &newName);
};
