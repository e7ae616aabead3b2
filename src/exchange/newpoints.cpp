#include "exchange/newpoints.h"

#include "coding/figures.h"
#include "foundation/pointnames.h"
#include "job/raw/computednote.h"
#include "project/projectcoding.h"
#include "text_exchange.h"

NewPoints::NewPoints(CQuillmarkDoc &project, int role, int surfaceUse)
    : m_project(project),
      m_role(role),
      m_surfaceUse(surfaceUse),
      m_name(project.nextPointId().GetNextPointIdString())
{
}

NewPoints::~NewPoints() = default;

Pnt NewPoints::add(Pnt point, const QStringList &computedFrom)
{
    const bool hasNext = !m_name.isEmpty() && (m_points.empty() || CPntNames().IncrementName(m_name));
    if (!hasNext || !m_project.points().MakeUniqueName(m_name))
        m_name.clear();
    point.name = m_name;
    point.flags = 0;
    if (!computedFrom.isEmpty())
        m_computedFrom.emplace_back(point.name, computedFrom);
    m_points.push_back({.record = point, .role = m_role, .dtmAttribute = m_surfaceUse, .addToRecent = !m_isFromFile});
    return point;
}

void NewPoints::add(std::unique_ptr<figure_rec> figure) { m_figures.push_back(std::move(figure)); }

std::optional<Failure> NewPoints::store(CFigures *figures)
{
    if (m_points.empty() && m_figures.empty())
        return std::nullopt;
    if (!m_points.empty() && m_name.isEmpty())
        return Failure{CLoadStr(text::ExchangeNoFreeNames)};
    RawRecords records = m_project.rawFile().records();
    for (const auto &[point, bases] : m_computedFrom)
        writeComputedNote(records, point, bases);
    auto failure = figures ? figures->StoreWithPoints(m_points, std::move(m_figures), &records)
                           : m_project.points().AddOrReplacePoints(m_points, records);
    if (!failure)
        m_project.nextPointId().SetNextPointIdText(m_name);
    return failure;
}

QString lineCodeFor(ProjectCoding &coding, const QString &name)
{
    const CEdFcfDoc &codes = coding.codes();
    return (codes.hasFeature(name) ? codes.featureOf(name) : coding.topo().GetCurrentFeatureCode()).code;
}
