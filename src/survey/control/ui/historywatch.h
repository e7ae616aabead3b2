#pragma once

#include "job/points/takennames.h"

#include <QObject>
#include <QSet>

struct Workbench;

/// The history of calculations holds results of the points as they were. It says which have changed
/// since, by whatever door.
class HistoryWatch : public QObject {
    Q_OBJECT

public:
    explicit HistoryWatch(Workbench &bench);

    /// Before something else is added; it comes by itself once a step is over.
    void write();

private:
    void note(const std::vector<PointNews> &news);
    bool isDue() const { return !(m_changed.isEmpty() && m_deleted.isEmpty()); }
    void writeSoon();

    Workbench &m_bench;
    QStringList m_changed, m_deleted;
    bool m_isToWrite = false;
    TakenNames m_taken;
    QSet<QString> m_names; // theirs: a whole project may be moved at once
};
