#pragma once

#include <QObject>
#include <QTimer>

#include <vector>

class CQuillmarkDoc;
struct PointNews;

/// The records tell which point was last, and after a restart or a power cut the next name goes on from there. Where
/// another one is in force, because it was chosen, or the last record corrects or deletes a point, this notes it.
class NextNameRecord : public QObject {
public:
    /// The project is borrowed, and owns this object.
    explicit NextNameRecord(CQuillmarkDoc &project);

private:
    void begin();
    void follow(const std::vector<PointNews> &news);
    QString told() const;
    void note();

    CQuillmarkDoc &m_project;
    bool m_hasBegun = false; // an opening may ask something before it is over
    QString m_last; // the point
    QString m_noted; // since then
    QTimer m_pause; // until all is done that belongs to a point
};
