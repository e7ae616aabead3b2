#include "survey/control/editreach.h"

#include "job/raw/rawfields.h"
#include "job/raw/replaynote.h"
#include "survey/control/editrepeats.h"

#include <QSet>

#include <utility>

namespace {

QString field(const RawFields &fields, int index, const char (&key)[3])
{
    QString text;
    fields.text(index, key, text);
    return text.trimmed();
}

/// Follows a change from record to record.
class Reach {
public:
    void read(const QByteArray &line, bool isEdited);
    const QStringList &held() const { return m_held; }

private:
    void readCoordinates(const RawFields &fields, const QString &name, bool isEdited);
    void hold(const QString &name);
    void rename(const QString &oldName, const QString &newName);
    bool isSetupChanged() const
    {
        return m_areHeightsChanged || m_isOrientationChanged || m_changed.contains(m_station)
            || m_changed.contains(m_backsight);
    }

    QSet<QString> m_changed;
    QStringList m_held;
    QString m_station, m_backsight, m_editedPoint;
    bool m_areHeightsChanged = false, m_isOrientationChanged = false;
    bool m_isResectionChanged = false; // its station is the next stored point
    bool m_isRepeated = false; // the next point is only told again
};

void Reach::hold(const QString &name)
{
    if (!m_held.contains(name))
        m_held << name;
}

void Reach::rename(const QString &oldName, const QString &newName)
{
    if (m_changed.remove(oldName))
        m_changed << newName;
    if (m_held.removeAll(oldName))
        m_held << newName;
    if (m_editedPoint == oldName)
        m_editedPoint = newName;
}

void Reach::read(const QByteArray &line, bool isEdited)
{
    const RawFields fields(line);
    if (const auto note = ReplayNote::isNote(line) ? ReplayNote::read(line) : std::nullopt) {
        m_isRepeated = note->kind == ReplayNote::Keep || note->kind == ReplayNote::Rename;
        if (note->kind == ReplayNote::Restore)
            m_held.removeAll(note->name);
        else if (note->kind == ReplayNote::Rename)
            rename(note->name, note->text);
    } else if (fields.is("LS")) {
        m_areHeightsChanged = isEdited;
    } else if (fields.is("BK") || fields.is("BR")) {
        m_isOrientationChanged = isEdited;
        m_station = field(fields, 1, "OP");
        m_backsight = field(fields, 2, "BP");
    } else if (fields.is("SS") || fields.is("TR")) {
        if (isEdited || isSetupChanged())
            m_changed << field(fields, 2, "FP");
        else
            m_changed.remove(field(fields, 2, "FP"));
    } else if (fields.is("SK") && (isEdited || isSetupChanged())) {
        hold(field(fields, 2, "FP"));
    } else if (fields.is("RS")) {
        m_isResectionChanged |= isEdited || m_areHeightsChanged || m_changed.contains(field(fields, 1, "PN"));
    } else if (fields.is("OC")) {
        readCoordinates(fields, field(fields, 1, "OP"), isEdited);
    } else if ((fields.is("SP") || fields.is("GS") || fields.is("AP")) && !std::exchange(m_isRepeated, false)) {
        readCoordinates(fields, field(fields, 1, "PN"), isEdited);
    }
}

void Reach::readCoordinates(const RawFields &fields, const QString &name, bool isEdited)
{
    if (isEdited) {
        m_changed << name;
        m_editedPoint = fields.is("AP") ? QString() : name;
    } else if (fields.is("AP") ? m_changed.contains(name) : fields.is("OC") && name == m_editedPoint) {
        hold(name);
    } else if (!fields.is("OC")) {
        m_changed.remove(name);
        if (std::exchange(m_isResectionChanged, false))
            hold(name);
    }
}

} // namespace

/// Where a set-up has got another station, the record tells that one's place, but does not move it.
static bool isOtherStation(const QString &record, const QString &before)
{
    return record.startsWith(u"OC,") && record.section(u',', 1, 1) != before.section(u',', 1, 1);
}

QStringList pointsOutOfReach(const QStringList &lines, const RawEdit &edit)
{
    if (!edit.changesPoints())
        return {};
    Reach reach;
    const QStringList changed = withRepeats(lines, edit);
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (line == edit.line && edit.kind == RawEdit::InsertHeights)
            reach.read(edit.record().toUtf8(), true);
        const bool isEdited = line == edit.line && edit.kind == RawEdit::Replace;
        const bool isRepeat = changed[line] != lines[line] && !isOtherStation(changed[line], lines[line]);
        reach.read(changed[line].toUtf8(), isEdited || isRepeat);
    }
    return reach.held();
}
