#pragma once

#include <QSet>
#include <QString>

class Program;

/// Checks the screens that the monkey reaches, and prints each finding once.
class Inspector {
public:
    /// Checks the current page, or the bars if there is none. Skips a screen that was already checked at this size.
    void lookAt(Program &program, const QString &screen);
    /// Recomputes the project from its raw data file, and reports points that move.
    void checkPoints(Program &program, int seed);
    void report(const QString &finding);

    qsizetype findings() const { return m_reported.size(); }
    qsizetype screens() const { return m_seen.size(); }

private:
    QSet<QString> m_seen;
    QSet<QString> m_reported;
};
