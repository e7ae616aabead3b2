#include "kit/table/tableengine.h"

#include "kit/table/table.h"

void TableEngine::setAlias(const QString &alias, Table &table)
{
    if (Table *present = this->table(alias); present && present != &table)
        present->close();
    forget(table);
    m_tables[alias] = &table;
}

void TableEngine::forget(const Table &table)
{
    std::erase_if(m_tables, [&](const auto &entry) { return entry.second == &table; });
}

Table *TableEngine::table(const QString &alias) const
{
    const auto found = m_tables.find(alias);
    return found != m_tables.end() && found->second->isOpen() ? found->second : nullptr;
}
