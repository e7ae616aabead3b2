#include "job/points/pointlookup.h"

#include "job/points/pointstore.h"

const CgPointQM *PointLookup::point_lookup(const QString &name)
{
    const CgPointQM *point = m_points.FindPoint(name);
    if (const auto refusal = point || name.isEmpty() ? std::nullopt : m_points.CheckPointName(name))
        point_takeErrorTexts(name, *refusal);
    return point;
}

void PointLookup::point_takeErrorTexts(const QString &name, const Failure &refusal)
{
    m_errorTexts = {refusal.text, u'"' + name + u'"'};
}

void PointLookup::lookup_showError(JobQuestions &questions, const QString &title) const
{
    if (!m_errorTexts.isEmpty())
        questions.tell(title, m_errorTexts.join(u'\n'));
}
