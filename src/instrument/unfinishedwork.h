#pragma once

#include <QJsonObject>
#include <QTimer>

class CQuillmarkDoc;
class Instruments;

/// What the measuring modes hold lies in a file of the project until it is stored or given up, so that a power cut does
/// not take it. When the project is opened again, he goes on with it.
class UnfinishedWork : public QObject {
public:
    /// Both outlive this object.
    UnfinishedWork(CQuillmarkDoc &project, Instruments &instruments);

    /// Once the questions about instrument and set-up are answered.
    void restore();
    /// The project or the program ends: the surveyor has agreed to lose it, or has finished it.
    void forget();

private:
    QString path() const;
    void keep();
    void load();

    CQuillmarkDoc &m_project;
    Instruments &m_instruments;
    QJsonObject m_kept; // as the file has it
    QJsonObject m_refused; // what could not be written last, and was told
    QTimer m_keepTimer;
    QTimer m_retryTimer;
    bool m_isRestored = true; // what was found at the opening
    bool m_isClosing = false;
};
