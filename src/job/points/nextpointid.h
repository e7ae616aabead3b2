#pragma once

#include <QObject>
#include <QString>

#include <cstdint>
#include <deque>

class CSvPnts;
struct PointEvent;

/// The name that the next point gets unless the surveyor types another one. Undoing a step restores the name from
/// before that step.
class NextPointId : public QObject {
    Q_OBJECT

public:
    /// Borrows the store, which must outlive this object.
    explicit NextPointId(const CSvPnts &points);

    /// Sets the lowest number that is used as a name, and whether names may contain letters.
    void setRange(int lowest, bool alphaNumeric);

    /// Sets the first free name from this text on. If the text is empty or cannot be a name, the present name stays.
    void SetNextPointIdText(const QString &text);
    /// Goes back to the lowest free number.
    void ClearNextPointId();
    /// Leaves no name until one is set, for a project whose records are about to give it.
    void forget() { m_next.clear(); }
    QString GetNextPointIdString() const { return m_next; }

    /// Continues from the last point, after the raw data file was read.
    void SetNextPointIdAfterReplay(const QString &lastPoint);

signals:
    void changed(const QString &name);

private:
    void follow(const PointEvent &events);

    const CSvPnts &m_points;
    struct Before {
        std::uint16_t step;
        QString name;
    };
    std::deque<Before> m_before; // names before the steps that can be undone, newest first
    QString m_next;
    int m_lowest = 1;
    bool m_alphaNumeric = true;
};
