#include "job/replay/sightedcontrol.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawwriter.h"

#include <algorithm>

void SightedControl::tellAgain(const Pnt &point)
{
    follow(point);
    m_toldAgain.push_back(point);
}

void SightedControl::sight(const QString &name, bool hasDistance)
{
    for (const Pnt &point : std::exchange(m_toldAgain, {}))
        m_mayBeSighted.insert(point.name, point);
    if (const auto known = m_mayBeSighted.constFind(name); known != m_mayBeSighted.cend())
        m_sighted.add(*known, hasDistance);
}

void SightedControl::store(const Pnt &point)
{
    follow(point);
    m_toldAgain.clear();
    m_mayBeSighted.clear();
    if (m_sighted.points.empty())
        return;
    m_station = point.name;
    m_ofStation.clear();
    for (const Pnt &known : std::exchange(m_sighted, {}).points)
        m_ofStation.push_back({known, known});
}

void SightedControl::setUp(const QString &station, bool isAsBefore)
{
    if (!station.isEmpty() && station == m_station)
        m_ofSetup = std::exchange(m_ofStation, {});
    else if (!isAsBefore || std::ranges::any_of(m_ofSetup, [](const Known &known) {
                 return !StationControl::isAt(known.then, known.now);
             }))
        m_ofSetup.clear();
    std::erase_if(m_ofSetup, [](const Known &known) { return known.isOfAzimuth; });
    m_station.clear();
}

void SightedControl::follow(const Pnt &point)
{
    for (auto *control : {&m_ofStation, &m_ofSetup}) {
        for (Known &known : *control) {
            if (known.then.name == point.name)
                known.now = point;
        }
    }
}

void SightedControl::rename(const QString &oldName, const QString &newName)
{
    if (m_station == oldName)
        m_station = newName;
    for (auto *control : {&m_ofStation, &m_ofSetup}) {
        for (Known &known : *control) {
            if (known.then.name == oldName)
                known.then.name = newName;
        }
    }
}

bool SightedControl::remove(const QString &name)
{
    const bool wasElsewhere = std::ranges::any_of(m_ofSetup, [&name](const Known &known) {
        return known.then.name == name && !StationControl::isAt(known.then, known.now);
    });
    for (auto *control : {&m_ofStation, &m_ofSetup})
        std::erase_if(*control, [&name](const Known &known) { return known.then.name == name; });
    return wasElsewhere;
}

StationControl SightedControl::ofSetup() const
{
    StationControl control;
    for (const Known &known : m_ofSetup) {
        control.points.push_back(known.then);
        if (known.isOfAzimuth)
            control.ofAzimuth << known.then.name;
    }
    return control;
}

void writeControl(RawWriter &records, const StationControl &control, bool isMoved)
{
    constexpr int decimals = 4;
    const auto fixed = [](double value) { return QString::number(toStored(value), 'f', decimals); };
    for (const Pnt &known : control.points)
        records.WriteComment(QStringLiteral("Control,PN%1,N %2,E %3,EL%4")
                                 .arg(inRecord(known.name), fixed(known.y), fixed(known.x), fixed(known.z))
            + (isMoved                                       ? ",--Moved"
                    : control.ofAzimuth.contains(known.name) ? ",--Azimuth"
                                                             : ""));
}

std::optional<ControlNote> ControlNote::read(QByteArrayView record)
{
    if (!record.startsWith("--Control,PN"))
        return std::nullopt;
    const RawFields fields(record.sliced(2));
    ControlNote note;
    const bool isWhole = fields.text(1, "PN", note.known.name) && fields.number(2, "N ", note.known.y)
        && fields.number(3, "E ", note.known.x) && fields.number(4, "EL", note.known.z);
    note.isOfAzimuth = record.endsWith(",--Azimuth");
    note.isMoved = fields.has(5, "--") && !note.isOfAzimuth;
    return isWhole ? std::optional(note) : std::nullopt;
}
