#pragma once

#include "foundation/undefined.h"

#include <QObject>

class CEditEx;
class TotalStationTools;

/// The windows and keys for motorised instruments, and the distance meter as a source for fields.
void installRobotTools(TotalStationTools &tools);

/// Brings the next reading of a connected distance meter into the field that asked for it.
class RangefinderLink : public QObject {
public:
    explicit RangefinderLink(TotalStationTools &tools) : m_tools(tools) { }

    bool NoRangefinderLink() const;
    QString GetRangefinderMenuText() const;
    /// The last distance in the project's unit.
    QString GetRangefinderDistanceText() const;
    /// Null: no field waits.
    void SetRangefinderTarget(CEditEx *field);

private:
    TotalStationTools &m_tools;
    QMetaObject::Connection m_waiting;
    double m_metres = undefined;
};
