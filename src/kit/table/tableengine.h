#pragma once

#include <QString>

#include <map>

class Table;

/// The program's open tables by their aliases. If a table gets the alias of another one, the other one is closed.
class TableEngine {
public:
    void setAlias(const QString &alias, Table &table);
    /// Call before a table with an alias is destroyed.
    void forget(const Table &table);
    /// Returns the open table with this alias; nullptr if there is none.
    Table *table(const QString &alias) const;

private:
    std::map<QString, Table *> m_tables;
};
