#include "exchange/distinctnames.h"

#include "exchange/outcome.h"
#include "foundation/text.h"
#include "text_exchange.h"

QString DistinctNames::cleaned(const QString &name) const
{
    QString clean = name.left(m_longest);
    if (!std::all_of(clean.cbegin(), clean.cend(), m_isAllowed))
        std::replace_if(clean.begin(), clean.end(), std::not_fn(m_isAllowed), u'_');
    return clean;
}

void DistinctNames::reserve(const QString &name)
{
    if (cleaned(name) == name)
        m_taken.insert(name);
}

QString DistinctNames::fresh(const QString &wish)
{
    const QString clean = cleaned(wish);
    QString name = clean;
    while (m_taken.contains(name)) {
        const QString ending = u'_' + QString::number(++m_lastNumber[clean] + 1);
        name = clean.left(m_longest - ending.size()) + ending;
    }
    m_taken.insert(name);
    return name;
}

QString DistinctNames::written(const QString &name)
{
    if (cleaned(name) == name)
        return name;
    QString &changed = m_changed[name];
    if (changed.isEmpty()) {
        changed = fresh(name);
        m_changes << CLoadStr(text::ExchangeNameChange).arg(name, changed);
    }
    return changed;
}

QString DistinctNames::remark() const
{
    return m_changes.isEmpty() ? QString() : CLoadStr(text::ExchangeNamesChanged).arg(shortList(m_changes));
}
