#pragma once

#include <QHash>
#include <QStringList>

#include <vector>

/// The records of a job as if no point had ever been renamed: each keeps one name from the first record to the last,
/// and shares it with no other. Whoever looks for the records of a point or a set-up by name looks there.
class LastingNames {
public:
    explicit LastingNames(const QStringList &lines);

    const QStringList &lines() const { return m_lines; }
    /// A record for this line, with lasting names and back again.
    QString lasting(qsizetype line, const QString &record) const { return withNames(m_lasting, line, record); }
    QString asWritten(qsizetype line, const QString &record) const { return withNames(m_names, line, record); }
    /// All lines, some of which have changed, as they are to be written.
    QStringList asWritten(const QStringList &changed) const;
    /// The lasting name of the point that has this one now, and back again.
    QString ofNow(const QString &name) const { return nameIn(m_lasting, name); }
    QString now(const QString &lasting) const { return nameIn(m_names, lasting); }

private:
    /// What each name stands for, from which line on. The others stand for themselves.
    using History = QHash<QString, std::vector<std::pair<qsizetype, QString>>>;
    static const QString *find(const History &history, qsizetype line, const QString &name);
    static QString withNames(const History &history, qsizetype line, const QString &record);
    QString nameIn(const History &history, const QString &name) const; // since the last line
    void rename(qsizetype line, const QString &from, const QString &to);

    QStringList m_written, m_lines;
    History m_lasting, m_names; // the latter by lasting name
    int m_renamed = 0;
};
