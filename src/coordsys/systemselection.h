#pragma once

#include "coordsys/geocscollection.h"
#include "coordsys/gpsposition.h"

class CSurveyUtility;

/// The surveyor's choice of the project's coordinate system and geoid, until it is confirmed.
class SystemSelection {
public:
    /// Begins with the names that the project stores, known or not, or with the surveyor's default if it stores none.
    SystemSelection(CGPSPosition &positions, CoordSysHost &host);

    const QStringList &keys() const { return m_keys; }
    /// Returns whether neither the project nor the surveyor has chosen a system yet, so that the list has only the
    /// program's own entry.
    bool hasNoUserChoice() const;
    /// Returns the chosen system; empty while it is not in the list.
    const QString &key() const { return m_key; }
    void setKey(QString key);
    const QString &geoidName() const { return m_geoidName; }
    void setGeoidName(const QString &shownName) { m_geoidName = storedGeoidName(shownName); }
    /// Copies a geoid file, for example from a USB stick, into the folder of the geoids and selects it.
    [[nodiscard]] std::optional<Failure> addGeoid(const QString &path);
    /// Describes the chosen system: its datum, ellipsoid, typical coordinates and scale, and the datum shift with
    /// accuracy and area.
    QString descriptionLines(const CSurveyUtility &units) const;

    /// Takes over the list from its editor. With `hasNewSystem`, confirm() writes a backup of the user-defined systems.
    void takeList(const CGeocsCollection &list, bool hasNewSystem);

    /// Returns the map rotation in degrees that shows the chosen system upright; nullopt if the map has it already, or
    /// if no system is chosen.
    std::optional<double> wantedMapRotation() const;

    /// Changes the project to the chosen system and geoid. If this fails, nothing has changed; a failure without a text
    /// means that the surveyor decided against the change.
    [[nodiscard]] std::optional<Failure> confirm();
    /// Makes this choice the default for projects that have none.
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
