#include "document/points/ownnames.h"

#include "document/lxdocqm.h"

#include <algorithm>
#include <cmath>

namespace {

/// Returns whether `name` is what this program writes for the exact name `own`: TP_7, TP_7_ or TP_7_12 for TP 7. Other
/// programs have identifiers of their own in the same attribute.
bool isWrittenFor(const QString &own, const QString &name)
{
    QString begin = own;
    std::ranges::replace_if(
        begin, [](QChar letter) { return letter.isSpace(); }, u'_');
    const auto isNumbering = [](QChar letter) { return letter == u'_' || letter.isDigit(); };
    return begin != own && name.startsWith(begin) && std::all_of(name.begin() + begin.size(), name.end(), isNumbering)
        && (name.size() == begin.size() || name[begin.size()] == u'_');
}

void renameIn(const Element &sets, QHash<QString, QString> &newNames)
{
    for (CgPoints *set : sets.childList<CgPoints>()) {
        renameIn(*set, newNames);
        std::vector<CgPoint *> meant;
        for (CgPoint *point : set->points())
            if (point->hasValue_OID() && isWrittenFor(point->getOID(), point->getName()))
                meant.push_back(point);
        for (CgPoint *point : meant) {
            newNames.insert(point->getName(), point->getOID());
            set->points().rename(point, point->getOID());
            point->resetValue_OID();
        }
    }
}

void visitLines(const LXDocQM &document, const std::function<void(Object &)> &visitor)
{
    for (Element *collection : std::initializer_list<Element *>{&document.alignments(), &document.surfaces(),
             &document.planFeatures(), &document.parcels(), &document.coordGeoms()})
        visitAll(*collection, visitor);
}

void rename(Chain &chain, const QHash<QString, QString> &newNames)
{
    std::vector<QString> names = chain.pointRefs();
    for (QString &name : names)
        name = newNames.value(name, name);
    chain.setPointRefs(std::move(names));
}

void visitChains(const LXDocQM &design, const std::function<void(Chain &)> &visitor)
{
    visitLines(design, [&](Object &object) {
        if (const auto chain = dynamic_cast<Chain *>(&object); chain && chain->isBoundToDesignPoints())
            visitor(*chain);
    });
}

void renamePoints(const Element &sets, const QHash<QString, QString> &newNames)
{
    for (CgPoints *set : sets.childList<CgPoints>()) {
        renamePoints(*set, newNames);
        for (const auto &[name, newName] : newNames.asKeyValueRange())
            if (CgPoint *point = set->points().find(name))
                set->points().rename(point, newName);
    }
}

void renameWithChains(LXDocQM &design, const QHash<QString, QString> &newNames)
{
    if (newNames.isEmpty())
        return;
    renamePoints(design.cgPoints(), newNames);
    visitChains(design, [&](Chain &chain) { rename(chain, newNames); });
}

} // namespace

bool isElsewhere(const CgPoint *other, const CgPoint &point)
{
    constexpr double samePlace = 0.0001;
    return other
        && std::hypot(other->getEasting() - point.getEasting(), other->getNorthing() - point.getNorthing()) > samePlace;
}

void restorePointNames(LXDocQM &file)
{
    QHash<QString, QString> newNames;
    renameIn(file.cgPoints(), newNames);
    if (newNames.isEmpty())
        return;
    visitLines(file, [&](Object &object) {
        if (const auto chain = dynamic_cast<Chain *>(&object))
            rename(*chain, newNames);
        if (const auto point = dynamic_cast<PointType *>(&object); point && newNames.contains(point->getPntRef()))
            point->setStoredPntRef(newNames.value(point->getPntRef()));
    });
}

QHash<QString, QString> renameConflictingPoints(const LXDocQM &file, LXDocQM &design)
{
    QSet<QString> used;
    visitChains(design, [&](const Chain &chain) { used.unite({chain.pointRefs().begin(), chain.pointRefs().end()}); });
    QHash<QString, QString> newNames;
    for (const QString &name : std::as_const(used)) {
        const CgPoint *point = design.FindDesignPoint(name);
        if (!point || !isElsewhere(file.FindDesignPoint(name), *point))
            continue;
        QString free = name;
        for (int i = 2; file.FindDesignPoint(free) || design.FindDesignPoint(free); ++i)
            free = QStringLiteral("%1_%2").arg(name).arg(i);
        newNames.insert(name, free);
    }
    renameWithChains(design, newNames);
    return newNames;
}
