#pragma once

#include "foundation/undefined.h"

#include <QObject>

class CEditEx;
class TotalStationTools;

/// Installs the pages and keys for motorised instruments, and the distance meter as a source of readings for fields.
void installRobotTools(TotalStationTools &tools);

/// Passes the readings of a connected distance meter to the field that asked for them.
class RangefinderLink : public QObject {
public:
    explicit RangefinderLink(TotalStationTools &tools) : m_tools(tools) { }

    bool NoRangefinderLink() const;
    QString GetRangefinderMenuText() const;
    /// Returns the last distance as text in the project's unit.
    QString GetRangefinderDistanceText() const;
    /// Sets the field that receives the readings; nullptr if no field waits.
    void SetRangefinderTarget(CEditEx *field);

private:
    TotalStationTools &m_tools;
    QMetaObject::Connection m_waiting;
    double m_metres = undefined;
};
