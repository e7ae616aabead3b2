#include "gnss/viewmodels/mountpointlist.h"

#include "foundation/text.h"
#include "text_gnss_corrections.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

namespace {

using Entry = G2DataNTRIPMountpoint;
using Units = CSurveyUtility;

template <QString Entry::*field> QString plain(const Entry &entry, const Units &) { return entry.*field; }

template <double Entry::*field, int form> QString angle(const Entry &entry, const Units &units)
{
    return entry.*field == 0 ? QString() : units.FormatAngle(entry.*field, false, unit::Degrees, form, 0);
}

QString carrier(const Entry &entry, const Units &)
{
    return QStringList{"DGPS", "RTK L1", "RTK L1&L2"}.value(entry.Carrier);
}

QString needsPosition(const Entry &entry, const Units &)
{
    return QStringList{CLoadStr(text::MountNeedsNoPosition), CLoadStr(text::MountNeedsPosition)}.value(entry.Nmea);
}

QString solution(const Entry &entry, const Units &)
{
    return QStringList{CLoadStr(text::MountSingleBase), CLoadStr(text::MountNetwork)}.value(entry.Solution);
}

QString authentication(const Entry &entry, const Units &)
{
    return QHash<QString, QString>{{"N", "None"}, {"B", "Basic"}, {"D", "Digest"}}.value(
        entry.Authentication, entry.Authentication);
}

QString fee(const Entry &entry, const Units &)
{
    return QHash<QString, QString>{{"Y", "Yes"}, {"N", "No"}}.value(entry.Fee, entry.Fee);
}

constexpr struct {
    int heading;
    QString (*cell)(const Entry &, const Units &);
} columns[] = {
    {text::MountName, plain<&Entry::Mountpoint>},
    {text::MountIdentifier, plain<&Entry::Identifier>},
    {text::MountFormat, plain<&Entry::Format>},
    {text::MountFormatDetails, plain<&Entry::FormatDetails>},
    {text::MountCarrier, carrier},
    {text::MountSystems, plain<&Entry::NavSystem>},
    {text::MountNetwork, plain<&Entry::Network>},
    {text::MountCountry, plain<&Entry::Country>},
    {text::MountLatitude, angle<&Entry::Latitude, unit::Latitude>},
    {text::MountLongitude, angle<&Entry::Longitude, unit::Longitude>},
    {text::MountPosition, needsPosition},
    {text::MountSolution, solution},
    {text::MountGenerator, plain<&Entry::Generator>},
    {text::MountCompression, plain<&Entry::Compression>},
    {text::MountAuthentication, authentication},
    {text::MountFee, fee},
    {text::MountBitRate, plain<&Entry::Bitrate>},
    {text::MountRemarks, plain<&Entry::Misc>},
};

} // namespace

void MountpointList::FillSourceTable(G2DataNTRIPSourcetable table)
{
    m_table = std::move(table);
    search({});
}

void MountpointList::search(const QString &text)
{
    const auto holds = [&text](const QString &field) { return field.contains(text, Qt::CaseInsensitive); };
    beginResetModel();
    m_shown.clear();
    for (int index = 0; index < m_table.GetCount(); ++index) {
        const Entry &entry = *m_table.GetMountpointAt(index);
        if (holds(entry.Mountpoint) || holds(entry.Identifier) || holds(entry.Format))
            m_shown.push_back(index);
    }
    endResetModel();
}

const G2DataNTRIPMountpoint *MountpointList::at(int row) const
{
    return row >= 0 && row < rowCount() ? m_table.GetMountpointAt(m_shown[size_t(row)]) : nullptr;
}

int MountpointList::rowOf(const QString &mountpoint) const
{
    for (int row = 0; row < rowCount(); ++row) {
        if (at(row)->Mountpoint == mountpoint)
            return row;
    }
    return -1;
}

int MountpointList::columnCount(const QModelIndex &parent) const { return parent.isValid() ? 0 : std::size(columns); }

QVariant MountpointList::data(const QModelIndex &index, int role) const
{
    const Entry *entry = at(index.row());
    return entry && role == Qt::DisplayRole ? columns[index.column()].cell(*entry, m_units) : QVariant();
}

QVariant MountpointList::headerData(int section, Qt::Orientation orientation, int role) const
{
    return orientation == Qt::Horizontal && role == Qt::DisplayRole ? CLoadStr(columns[section].heading) : QVariant();
}
