#include "document/points/ownnames.h"

#include "document/lxdocqm.h"

#include <algorithm>

namespace {

/// TP_7, TP_7_ or TP_7_12 for TP 7. Other programs have identifiers of their own there.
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

void follow(Object &object, const QHash<QString, QString> &newNames)
{
    if (const auto chain = dynamic_cast<Chain *>(&object)) {
        std::vector<QString> names = chain->pointRefs();
        for (QString &name : names)
            name = newNames.value(name, name);
        chain->setPointRefs(std::move(names));
    }
    if (const auto point = dynamic_cast<PointType *>(&object); point && newNames.contains(point->getPntRef()))
        point->setStoredPntRef(newNames.value(point->getPntRef()));
    if (const auto element = dynamic_cast<Element *>(&object))
        for (const auto &child : element->children())
            follow(*child, newNames);
}

} // namespace

void takeOwnNames(LXDocQM &file)
{
    QHash<QString, QString> newNames;
    renameIn(file.cgPoints(), newNames);
    if (newNames.isEmpty())
        return;
    for (Element *collection : std::initializer_list<Element *>{
             &file.alignments(), &file.surfaces(), &file.planFeatures(), &file.parcels(), &file.coordGeoms()})
        follow(*collection, newNames);
}
