#pragma once

#include <QStringList>

/// Returns the name under which a list shows something: the first candidate that is not empty, with a number if `taken`
/// has it already. Adds the name to `taken`.
inline QString takeListName(QStringList candidates, QStringList &taken)
{
    candidates.removeAll(QString());
    QString name = candidates.value(0);
    for (int number = 2; taken.contains(name); ++number)
        name = QStringLiteral("%1 (%2)").arg(candidates.value(0), QString::number(number));
    taken.append(name);
    return name;
}

/// Returns the names in a list of pairs of name and object.
template <class Named> QStringList namesOf(const Named &list)
{
    QStringList names;
    for (const auto &[name, object] : list)
        names << name;
    return names;
}
