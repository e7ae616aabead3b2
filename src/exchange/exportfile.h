#pragma once

#include "exchange/outcome.h"

#include <QSaveFile>

#include <string>
#include <string_view>

/// A large text file, written in pieces beside its place. Until finish() succeeds the old file stays as it was.
class ExportFile {
public:
    /// `steps`: how often step() will be called.
    ExportFile(const QString &path, qint64 steps, ExchangeProgress progress);

    /// A number with so many decimals, whatever the locale.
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

    /// One point or figure is written. False when going on is useless: the disk refused, or the surveyor cancelled.
    bool step();
    /// When it is done, its first remark says so.
    ExchangeOutcome finish();

private:
    void writePending();

    QSaveFile m_file;
    std::string m_pending;
    ExchangeProgress m_progress;
    qint64 m_steps;
    qint64 m_done = 0;
    ExchangeOutcome::State m_state = ExchangeOutcome::Done;
};
