#pragma once

#include "gnss/simulatedreceiver.h"
#include "orders.h"
#include "scriptedcaster.h"
#include "site.h"
#include "totalstation/simulatedstation.h"

namespace week {

struct TruePoint {
    Spot spot;
    QString code;
};
using FieldNotes = std::map<QString, TruePoint>;

/// Everything that outlives the program: the instruments, the caster, and the notes of stored points.
class Field {
public:
    explicit Field(const Site &site);

    enum End { WentHome, Killed, Failed };
    /// Starts the program in a process of its own, and answers the requests of its crew until the process ends.
    End runShift(const QString &name);

    const Site &site() const { return m_site; }
    const FieldNotes &fieldNotes() const { return m_notes; }

private:
    void serve(Request request, const QStringList &words);

    const Site &m_site;
    SimulatedReceiver m_receiver;
    ScriptedCaster m_caster;
    SimulatedStation m_station;
    FieldNotes m_notes;
};

} // namespace week
