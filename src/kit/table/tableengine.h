#pragma once

#include <QString>

#include <map>

class Table;

/// The program's open tables by the names they go by. A table that takes a name closes the one that had it.
class TableEngine {
public:
    void setAlias(const QString &alias, Table &table);
    /// To be called before a table that had a name is destroyed.
    void forget(const Table &table);
    /// nullptr when no open table has the name.
    Table *table(const QString &alias) const;

private:
    std::map<QString, Table *> m_tables;
};
