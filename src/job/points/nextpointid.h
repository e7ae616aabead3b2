#pragma once

#include <QObject>
#include <QString>

#include <cstdint>
#include <deque>

class CSvPnts;
struct PointEvent;

/// The name that the next point gets unless the surveyor types another. When a point is taken back, it is the one that
/// it was before that point.
class NextPointId : public QObject {
    Q_OBJECT

public:
    /// The store is borrowed and outlives this object.
    explicit NextPointId(const CSvPnts &points);

    /// Whole numbers begin here where names are numbers.
    void setRange(int lowest, bool alphaNumeric);

    /// The first free name from this text on. An empty or impossible one keeps the present name.
    void SetNextPointIdText(const QString &text);
    /// Back to the lowest free number.
    void ClearNextPointId();
    /// Has none until one is set: for a project whose records are about to tell it.
    void forget() { m_next.clear(); }
    QString GetNextPointIdString() const { return m_next; }

    /// After the raw data file was read: goes on where the last point left off.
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
    std::deque<Before> m_before; // the steps that can be taken back, newest first
    QString m_next;
    int m_lowest = 1;
    bool m_alphaNumeric = true;
};
