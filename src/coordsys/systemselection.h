#pragma once

#include "coordsys/geocscollection.h"
#include "coordsys/gpsposition.h"

class CSurveyUtility;

/// The choice of the project's coordinate system and geoid, until it is confirmed.
class SystemSelection {
public:
    /// Begins with the project's own names, known or not, or with the surveyor's default when the project has none.
    SystemSelection(CGPSPosition &positions, CoordSysHost &host);

    const QStringList &keys() const { return m_keys; }
    /// Neither the project nor the surveyor has chosen a system yet: the list has but what the program came with.
    bool hasNoUserChoice() const;
    /// Empty while the project's system is not in the list.
    const QString &key() const { return m_key; }
    void setKey(QString key);
    const QString &geoidName() const { return m_geoidName; }
    void setGeoidName(const QString &shownName) { m_geoidName = storedGeoidName(shownName); }
    /// Chooses the geoid of this file, such as one on a stick, and keeps a copy beside the others.
    [[nodiscard]] std::optional<Failure> addGeoid(const QString &path);
    /// System, datum and ellipsoid, and the datum shift with its accuracy and area.
    QString descriptionLines(const CSurveyUtility &units) const;

    /// The list came back from its editor.
    void takeList(const CGeocsCollection &list, bool hasNewSystem);

    /// The map rotation that shows the chosen system upright, when the map has another.
    std::optional<double> wantedMapRotation() const;

    /// Changes the project to the choice. On a failure nothing has changed; one without a text was the surveyor's own
    /// decision.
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
