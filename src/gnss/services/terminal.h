#pragma once

#include "gnss/g2.h"
#include <QTimer>

/// What the terminal keeps from one use to the next.
struct TerminalMemory {
    QStringList history; // newest first
    QString scriptFolder;
    QString shown;
};

/// Sends typed commands and scripts to the receiver and passes on its answers. Borrows `memory`.
class Terminal : public QObject {
    Q_OBJECT
public:
    static constexpr int longestCommand = 1997;

    Terminal(G2 &gnss, TerminalMemory &memory);

    /// Sends a command without its line breaks; an empty one is not sent. Fails if it is longer than longestCommand.
    [[nodiscard]] std::optional<Failure> SendCommand(QString command);
    /// Sends the lines of a script one by one, while this object exists. Fails if the file cannot be read or is too
    /// large, or if a line is too long.
    [[nodiscard]] std::optional<Failure> playScript(const QString &path);

signals:
    void received(const QString &line); // characters that cannot be printed are replaced by blanks
    void historyChanged();

private:
    void sendNextLine();

    G2 &m_gnss;
    TerminalMemory &m_memory;
    QStringList m_script;
    QTimer m_pace;
};
