#pragma once

#include <QJsonObject>
#include <QTimer>

class Instruments;
struct Workbench;

/// What the measuring modes hold lies in a file of the project until it is stored or given up, so that a power cut does
/// not take it. When the project is opened again, the surveyor may go on with it.
class UnfinishedWork : public QObject {
public:
    /// Both outlive this object.
    UnfinishedWork(Workbench &bench, Instruments &instruments);

private:
    QString path() const;
    void keep();
    void load();
    void offer();
    void forget();

    Workbench &m_bench;
    Instruments &m_instruments;
    QJsonObject m_kept; // as the file has it
    QTimer m_keepTimer;
    bool m_isOffered = true; // what was found at the opening
    bool m_isClosing = false;
};
