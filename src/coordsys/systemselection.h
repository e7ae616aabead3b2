#pragma once

#include "coordsys/geocscollection.h"
#include "coordsys/gpsposition.h"

/// The choice of the project's coordinate system and geoid, until it is confirmed.
class SystemSelection {
public:
    /// Begins with the project's own names, known or not, or with the surveyor's default when the project has none.
    SystemSelection(CGPSPosition &positions, CoordSysHost &host);

    const QStringList &keys() const { return m_keys; }
    /// Empty while the project's system is not in the list.
    const QString &key() const { return m_key; }
    void setKey(QString key);
    const QString &geoidName() const { return m_geoidName; }
    void setGeoidName(const QString &shownName) { m_geoidName = storedGeoidName(shownName); }
    /// System, datum and ellipsoid, and the datum shift with its accuracy and area.
    QString descriptionLines() const;

    /// The list came back from its editor.
    void takeList(const CGeocsCollection &list, bool hasNewSystem);

    /// The map rotation that shows the chosen system upright, when the map has another.
    std::optional<double> wantedMapRotation() const;

    /// Asks when the choice differs from the system that the project's points were measured in.
    bool mayChange() const;
    /// Puts the choice in force, stores it with the project and records it. On a failure nothing has changed.
    [[nodiscard]] std::optional<Failure> confirm();
    /// Makes the choice the one for projects without a choice.
    void setDefault();

private:
    ProjectSystem names() const;
    void carryOutDeletions();

    CGPSPosition &m_positions;
    CoordSysHost &m_host;
    QStringList m_keys;
    QString m_key;
    QString m_geoidName;
    QStringList m_pendingDeletions;
    bool m_needsBackup = false;
};
