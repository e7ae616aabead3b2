#include "job/replay/recordedpoints.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawwriter.h"

void RecordedPoints::readNote(ReplayNote note)
{
    if (note.kind == ReplayNote::Rename)
        note.text = inRecord(note.text);
    using enum ReplayNote::Kind;
    const Value before = m_named.find(note.name);
    const bool isKnown = m_named.read(note);
    m_noted = {};
    if (note.kind == Rename)
        m_noted.name = note.text;
    else if (note.kind == Keep || (note.kind == TakeBack && isKnown))
        m_noted.name = note.name;
    else if (note.kind == Move || note.kind == Elevation)
        m_noted = {note.name, 0, MovedPoint, before};
    else if (note.kind == Replace || note.kind == TakeBack)
        m_noted = {note.name, 0, OtherPoint, before};
    if (m_noted.beginning == OtherPoint)
        m_named.beginPlain(note.name);
}

std::optional<RecordedPoints::Told> RecordedPoints::read(const RawFields &fields, QByteArrayView record)
{
    ++m_line;
    if (const auto note = ReplayNote::read(record))
        readNote(*note);
    QString name;
    if (fields.isComment() || fields.is("JB") || (!fields.text(1, "PN", name) && !fields.text(2, "FP", name)))
        return std::nullopt;
    name = name.trimmed();
    if (fields.is("DP")) {
        m_named.remove(name);
        return std::nullopt; // the next record may tell it again under another name
    }
    Told told = std::exchange(m_noted, {});
    const bool isNoted = told.name == name && !name.isEmpty(), isStake = fields.is("GK") || fields.is("SK"),
               isMeasured = fields.is("GS") || isStake;
    const bool isTyped = fields.is("SP") || fields.is("SS") || fields.is("TR") || fields.is("OB");
    if (isStake ? !isNoted : !isMeasured && !isTyped && !fields.is("AP"))
        return std::nullopt;
    const Value known = m_named.find(name);
    if (!isNoted)
        told = {name, 0, fields.is("AP") ? SamePoint : NewPoint, known};
    if (told.beginning == NewPoint && isTyped)
        m_named.beginPlain(name);
    else if (told.beginning != SamePoint)
        m_named.begin(name, Value(m_line));
    told.point = m_named.find(name);
    if (told.beginning == MovedPoint && told.before != 0)
        m_origins.insert(told.point, origin(told.before));
    return told;
}
