#pragma once

#include <QSet>
#include <QString>

class Program;

/// Looks at what the monkey comes across, and prints each finding once.
class Inspector {
public:
    /// The page or the bars in sight, unless they were seen at this size.
    void lookAt(Program &program, const QString &screen);
    /// Recomputes the project from its raw data file.
    void checkPoints(Program &program, int seed);
    void report(const QString &finding);

    qsizetype findings() const { return m_reported.size(); }
    qsizetype screens() const { return m_seen.size(); }

private:
    QSet<QString> m_seen;
    QSet<QString> m_reported;
};
