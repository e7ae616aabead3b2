#pragma once

#include "exchange/outcome.h"

#include <QSaveFile>

#include <string>
#include <string_view>

/// A large text file that is written in pieces to a temporary file. An existing file is replaced only by finish().
class ExportFile {
public:
    /// `steps` is the expected number of calls of step(), for the progress.
    ExportFile(const QString &path, qint64 steps, PercentCallback progress);

    /// A number with this many decimals and a decimal point, whatever the locale.
    struct Fixed {
        double value;
        int decimals;
    };
    ExportFile &operator<<(std::string_view text)
    {
        m_pending.append(text);
        return *this;
    }
    ExportFile &operator<<(const char *text) { return *this << std::string_view(text); }
    ExportFile &operator<<(const QByteArray &text)
    {
        return *this << std::string_view(text.constData(), std::size_t(text.size()));
    }
    ExportFile &operator<<(Fixed number);

    /// Call after each point or figure: writes full buffers to the disk and reports the progress. Returns false if
    /// writing has failed or the surveyor has cancelled.
    bool step();
    /// Completes the file. After success, the first remark names the file.
    ExchangeOutcome finish();

private:
    void writePending();

    QSaveFile m_file;
    std::string m_pending;
    PercentCallback m_progress;
    qint64 m_steps;
    qint64 m_done = 0;
    ExchangeOutcome::State m_state = ExchangeOutcome::Done;
};
