#pragma once

#include "foundation/failure.h"

#include <QDir>
#include <QMap>

/// Remembers which files the exports of a project have written into a folder. What the last one wrote and this one does
/// not would pass for today's work. Files that somebody else put there, or into their place, are none of ours.
class WrittenFiles {
public:
    /// `list` is a file of the project, in the form of md5sum.
    WrittenFiles(const QString &list, const QDir &folder);
    /// Before there was a list, exports wrote files of this name.
    void takeForOurs(const QString &name);

    void add(const QString &name, const QByteArray &bytes);
    /// To be called before the new files take their places.
    [[nodiscard]] std::optional<Failure> save() const;
    /// Those that were not added now.
    void removeOthers() const;

private:
    QString m_list;
    bool m_hasList;
    QDir m_folder;
    QMap<QString, QByteArray> m_earlier, m_added; // sums by name
};
