#pragma once

#include "job/replay/namedpoints.h"

#include <optional>

class RawFields;

/// Reads records one after the other and tells which point each gives, without computing any.
class RecordedPoints {
public:
    using Value = NamedPoints::Value;
    enum Beginning {
        SamePoint, ///< told again, or adjusted
        NewPoint,
        MovedPoint, ///< by hand; all else about it stays
        OtherPoint, ///< in the place of the one that had the name
    };
    struct Told {
        QString name;
        Value point = 0; ///< by the record that began it; 0 for one that was typed or shot and has replaced none
        Beginning beginning = SamePoint;
        Value before = 0; ///< that had the name
    };

    /// The next record. Nothing for one that gives no point; a stake is one only where a note says so.
    std::optional<Told> read(const RawFields &fields, QByteArrayView record);
    const NamedPoints &named() const { return m_named; }
    /// Whoever remembers the point that has the name gets one for it.
    Value use(const QString &name) { return m_named.use(name); }
    /// The point before it was moved by hand.
    Value origin(Value point) const { return m_origins.value(point, point); }

private:
    void readNote(ReplayNote note);

    qint64 m_line = 0;
    NamedPoints m_named;
    QHash<Value, Value> m_origins;
    Told m_noted; // of the next record
};
