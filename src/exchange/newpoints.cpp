#include "exchange/newpoints.h"

#include "coding/figures.h"
#include "foundation/pointnames.h"
#include "job/points/pointstore.h"
#include "project/projectcoding.h"
#include "text_exchange.h"

NewPoints::NewPoints(CQuillmarkDoc &project) : m_project(project), m_name(project.nextPointId().GetNextPointIdString())
{
}

NewPoints::~NewPoints() = default;

bool NewPoints::keep(const Pnt &point, const PointOrigin &origin)
{
    const CSvPnts &stored = m_project.points();
    if (stored.CheckPointName(point.name) || stored.PointExists(point.name) || m_kept.contains(point.name))
        return false;
    m_kept.insert(point.name);
    m_points.push_back({.record = point, .origin = origin});
    return true;
}

Pnt NewPoints::add(Pnt point, const PointOrigin &origin)
{
    const bool isFirst = m_points.size() == std::size_t(m_kept.size());
    bool hasNext = !m_name.isEmpty() && (isFirst || CPntNames().IncrementName(m_name));
    while (hasNext && (m_project.points().PointExists(m_name) || m_kept.contains(m_name)))
        hasNext = CPntNames().IncrementName(m_name);
    if (!hasNext)
        m_name.clear();
    point.name = m_name;
    point.flags = 0;
    m_points.push_back({.record = point, .origin = origin});
    return point;
}

void NewPoints::add(std::unique_ptr<figure_rec> figure) { m_figures.push_back(std::move(figure)); }

QStringList NewPoints::names() const
{
    QStringList names;
    for (const PointToStore &point : m_points)
        names << point.record.name;
    return names;
}

std::vector<Pnt> NewPoints::points() const
{
    std::vector<Pnt> points;
    for (const PointToStore &point : m_points)
        points.push_back(point.record);
    return points;
}

std::optional<Failure> NewPoints::store(CFigures *figures)
{
    if (m_points.empty() && m_figures.empty())
        return std::nullopt;
    if (!m_points.empty() && m_name.isEmpty())
        return Failure{CLoadStr(text::ExchangeNoFreeNames)};
    auto failure = figures ? figures->StoreWithPoints(m_points, std::move(m_figures))
                           : m_project.points().AddOrReplacePoints(m_points);
    if (!failure)
        m_project.nextPointId().SetNextPointIdText(m_name);
    return failure;
}

QString lineCodeFor(ProjectCoding &coding, const QString &name)
{
    const CEdFcfDoc &codes = coding.codes();
    return (codes.hasFeature(name) ? codes.featureOf(name) : coding.topo().GetCurrentFeatureCode()).code;
}
