#pragma once

#include "gnss/g2.h"
#include <QTimer>

/// What the surveyor's terminal keeps from one use to the next.
struct TerminalMemory {
    QStringList history; // the newest first
    QString scriptFolder;
    QString shown;
};

/// Sends typed commands and scripts to the receiver. The memory is borrowed.
class Terminal : public QObject {
    Q_OBJECT
public:
    static constexpr int longestCommand = 1997;

    Terminal(G2 &gnss, TerminalMemory &memory);

    /// Line breaks are taken out; an empty command is not sent.
    [[nodiscard]] std::optional<Failure> SendCommand(QString command);
    /// Its lines go out one by one, for as long as this object lives.
    [[nodiscard]] std::optional<Failure> playScript(const QString &path);

signals:
    void received(const QString &line); // with blanks for what cannot be printed
    void historyChanged();

private:
    void sendNextLine();

    G2 &m_gnss;
    TerminalMemory &m_memory;
    QStringList m_script;
    QTimer m_pace;
};
