#include "coordsys/systemselection.h"

#include "coordsys/shippedsystem.h"
#include "coordsys/systemlines.h"
#include "foundation/files/freename.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "kit/geodesy/geoidmodel.h"
#include "text_coordsys.h"

#include <QFile>
#include <QFileInfo>

SystemSelection::SystemSelection(CGPSPosition &positions, CoordSysHost &host)
    : m_positions(positions),
      m_host(host),
      m_keys(host.GetCoordSysList())
{
    ProjectSystem names = host.GetProjectSystem();
    if (names.systemKey.isEmpty() && names.geoidName.isEmpty())
        names = host.GetDefaultSystem();
    m_geoidName = names.geoidName.isEmpty() ? storedGeoidName(CLoadStr(text::EllipsoidHeights)) : names.geoidName;
    setKey(names.systemKey);
}

bool SystemSelection::hasNoUserChoice() const
{
    return m_key.isEmpty() && m_host.GetProjectSystem().systemKey.isEmpty() && m_keys == QStringList(shippedSystem);
}

void SystemSelection::setKey(QString key)
{
    m_key.clear();
    for (const QString &listed : std::as_const(m_keys))
        if (listed.compare(key, Qt::CaseInsensitive) == 0)
            m_key = listed;
}

std::optional<Failure> SystemSelection::addGeoid(const QString &path)
{
    QFile file(path);
    QString name = QFileInfo(path).fileName();
    const QByteArray bytes = geodesy::openGeoid(path) && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (bytes.isEmpty() || bytes.size() != file.size())
        return Failure{name + CLoadStr(text::GeoidNotReadable)};
    const QString folder = m_positions.dictionary().folder() + u'/';
    QFile present(folder + name);
    const bool isThere = present.open(QIODevice::ReadOnly) && present.readAll() == bytes;
    if (!isThere) { // other projects may use another geoid with this name
        name = QFileInfo(freeName(folder, name)).fileName();
        if (auto failure = writeWholeFile(folder + name, bytes))
            return failure;
    }
    setGeoidName(name);
    return std::nullopt;
}

QString SystemSelection::descriptionLines(const CSurveyUtility &units) const
{
    QStringList lines{CGeoCoordSys(m_positions.dictionary(), m_key).GetDescriptionLines()};
    const geodesy::DatumShiftChoice choice{names().datumShift, m_host.GetProjectPlace()};
    const auto system = m_positions.dictionary().open(m_key, choice);
    if (const QString middle = system ? coordinatesText(*system, units) : QString(); !middle.isEmpty())
        lines << middle;
    if (system && system->definition().isOldDatum) {
        lines << datumShiftLines(system->definition());
        if (choice.name.isEmpty() && !choice.place)
            lines << CLoadStr(text::DatumShiftByPlace);
    }
    if (const QString remark = system ? m_host.GetScaleRemark(names()) : QString(); !remark.isEmpty())
        lines << remark;
    return lines.join(u'\n');
}

void SystemSelection::takeList(const CGeocsCollection &list, bool hasNewSystem)
{
    m_keys = list.keys();
    for (const QString &key : list.GetPendingDeletions())
        if (!m_pendingDeletions.contains(key, Qt::CaseInsensitive))
            m_pendingDeletions.append(key);
    for (const QString &key : std::as_const(m_keys))
        m_pendingDeletions.removeIf(
            [&key](const QString &waiting) { return waiting.compare(key, Qt::CaseInsensitive) == 0; });
    m_needsBackup |= hasNewSystem;
    setKey(m_key);
}

std::optional<double> SystemSelection::wantedMapRotation() const
{
    if (m_key.isEmpty())
        return std::nullopt;
    const double wanted = CGeoCoordSys(m_positions.dictionary(), m_key).IsSouthOriented() ? 180 : 0;
    return wanted == m_host.GetMapRotation() ? std::nullopt : std::optional(wanted);
}

ProjectSystem SystemSelection::names() const
{
    // As long as the project keeps its system, it keeps its datum shift. But of a user-defined system the present
    // definition is taken, because the surveyor may have corrected it.
    const ProjectSystem present = m_host.GetProjectSystem();
    const bool keepsShift
        = present.systemKey.compare(m_key, Qt::CaseInsensitive) == 0 && !m_positions.dictionary().userDefinition(m_key);
    return {m_key, m_geoidName, keepsShift ? present.datumShift : QString()};
}

std::optional<Failure> SystemSelection::confirm()
{
    if (m_key.isEmpty())
        return Failure{CLoadStr(text::ChooseSystemFromList)};
    if (const auto failure = m_host.ChangeProjectSystem(names()))
        return failure;
    m_host.SetCoordSysList(m_keys);
    m_host.SaveSettings();
    carryOutDeletions();
    return std::nullopt;
}

void SystemSelection::carryOutDeletions()
{
    if (!m_needsBackup && m_pendingDeletions.isEmpty())
        return;
    // Write the backup first, because it keeps the systems that are then deleted.
    if (const auto failure = BackupUserCoordSys(m_positions.dictionary(), m_host))
        return m_host.ShowNotice(CLoadStr(text::ProjectSystemTitle), failure->text);
    QStringList kept;
    for (const QString &key : std::as_const(m_pendingDeletions))
        if (CGeoCoordSys(m_positions.dictionary(), key).DeleteFromDictionaries())
            kept.append(key);
    if (!kept.isEmpty())
        m_host.ShowNotice(
            CLoadStr(text::ProjectSystemTitle), CLoadStr(text::SystemNotDeleted).arg(kept.join(QStringLiteral(", "))));
}

void SystemSelection::setDefault()
{
    m_host.SetDefaultSystem({m_key, m_geoidName, {}});
    m_host.SaveSettings();
}
