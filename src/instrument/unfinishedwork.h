#pragma once

#include <QJsonObject>
#include <QTimer>

class CQuillmarkDoc;
class Instruments;

/// Keeps the unstored measurements of the measuring modes in a file of the project, so that a power failure does not
/// lose them. When the project is opened again, the surveyor continues with them.
class UnfinishedWork : public QObject {
public:
    /// Borrows both arguments, which must outlive this object.
    UnfinishedWork(CQuillmarkDoc &project, Instruments &instruments);

    /// Gives the measurements found in the project back to the tools. Call this once the questions about instrument and
    /// set-up are answered.
    void restore();
    /// Deletes the file, because the project or the program is closing. By then the surveyor has finished the
    /// measurements or agreed to lose them.
    void forget();

private:
    QString path() const;
    void keep();
    void load();

    CQuillmarkDoc &m_project;
    Instruments &m_instruments;
    QJsonObject m_saved; // the content of the file
    QJsonObject m_refused; // the content that could not be written last, and that the surveyor was told about
    QTimer m_keepTimer;
    QTimer m_retryTimer;
    bool m_isRestored = true; // the measurements found when the project was opened are back in their tools
    bool m_isClosing = false;
};
