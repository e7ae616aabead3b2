#include "exchange/backgrounds/designmarks.h"

#include "datamodel/xml/fstream.h"
#include "document/lxdocqm.h"
#include "document/points/referredpoints.h"

#include <QCryptographicHash>
#include <QtEndian>

namespace {

quint64 markOf(const QCryptographicHash &hash) { return qFromLittleEndian<quint64>(hash.resultView().data()); }

quint64 markOfPoint(const CgPoint &point)
{
    const double place[]
        = {toStored(point.getEasting()), toStored(point.getNorthing()), toStored(point.getElevation())};
    QCryptographicHash hash(QCryptographicHash::Sha1);
    hash.addData(point.rawName());
    hash.addData(QByteArrayView(reinterpret_cast<const char *>(place), sizeof place));
    return markOf(hash);
}

/// Returns the collections whose children are sets of named objects.
std::vector<Element *> collectionsOfSets(const LXDocQM &design)
{
    return {&design.gradeModels(), &design.alignments(), &design.parcels(), &design.planFeatures(), &design.roadways(),
        &design.surfaces()};
}

/// Returns the elements whose children have marks.
std::vector<Element *> holders(const LXDocQM &design)
{
    std::vector<Element *> all{&design.kept()};
    for (const Element *collection : collectionsOfSets(design))
        for (Element *set : collection->childList<Element>())
            all.push_back(set);
    return all;
}

void addPointSets(const Element &parent, std::vector<CgPoints *> &sets)
{
    for (CgPoints *set : parent.childList<CgPoints>()) {
        addPointSets(*set, sets);
        sets.push_back(set);
    }
}

/// Returns all point sets. Inner sets come before the set that contains them.
std::vector<CgPoints *> pointSets(const LXDocQM &design)
{
    std::vector<CgPoints *> sets;
    addPointSets(design.cgPoints(), sets);
    return sets;
}

struct References {
    QSet<QString> points, alignments;

    void gather(Object &from)
    {
        visitAll(from, [this](Object &object) {
            if (const auto point = dynamic_cast<PointType *>(&object); point && point->hasValue_PntRef())
                points.insert(point->getPntRef());
            else if (const auto chain = dynamic_cast<Chain *>(&object))
                points.unite({chain->pointRefs().begin(), chain->pointRefs().end()});
            else if (const auto surface = dynamic_cast<GradeSurface *>(&object))
                alignments.unite({surface->getAlignmentRef(), surface->getStationAlignmentRef()});
        });
    }
};

void removeChildren(Element &holder, const DesignMarks &marks, References &used)
{
    for (std::unique_ptr<Object> &child : holder.takeChildren()) {
        const QString name = QString::fromUtf8(child->rawName());
        const bool isUsed = child->kind() == kindAlignment && used.alignments.contains(name);
        if (!isUsed && marks.contains(markOf(*child)))
            continue;
        used.gather(*child);
        holder.appendChild(std::move(child));
    }
}

void removePoints(CgPoints &set, const DesignMarks &marks, const References &used)
{
    std::vector<CgPoint *> going;
    for (CgPoint *point : set.points())
        if (marks.contains(markOfPoint(*point)) && !used.points.contains(point->getName()))
            going.push_back(point);
    if (going.size() == std::size_t(set.points().size()))
        return set.points().clear();
    for (CgPoint *point : going)
        set.points().take(point);
}

} // namespace

quint64 markOf(const Object &object)
{
    if (const auto point = dynamic_cast<const CgPoint *>(&object))
        return markOfPoint(*point);
    QCryptographicHash hash(QCryptographicHash::Sha1);
    {
        FStream out([&](QByteArrayView bytes) { hash.addData(bytes); });
        object.toXml(out);
    }
    return markOf(hash);
}

DesignMarks marksOf(const LXDocQM &design)
{
    DesignMarks marks;
    for (const Element *holder : holders(design))
        for (const auto &child : holder->children())
            marks.insert(markOf(*child));
    for (const CgPoints *set : pointSets(design))
        for (const CgPoint *point : set->points())
            marks.insert(markOfPoint(*point));
    return marks;
}

QStringList unmarked(const LXDocQM &design, const DesignMarks &marks)
{
    QStringList names;
    for (const Element *holder : holders(design))
        for (const auto &child : holder->children())
            if (!marks.contains(markOf(*child)))
                names << QString::fromUtf8(child->rawName());
    names.removeAll(QString());
    return names;
}

void removeMarked(LXDocQM &design, const DesignMarks &marks)
{
    // Road templates come first and points last, because the objects that stay decide which alignments and points are
    // still needed.
    References used;
    for (Element *holder : holders(design))
        removeChildren(*holder, marks, used);
    for (CgPoints *set : pointSets(design)) {
        removePoints(*set, marks, used);
        if (set->points().isEmpty() && set->childList<CgPoints>().isEmpty())
            static_cast<Element *>(set->parent())->takeChild(set);
    }
    for (Element *collection : collectionsOfSets(design))
        for (Element *set : collection->childList<Element>().list())
            if (set->children().empty())
                collection->takeChild(set);
}

void bindToOwnPoints(LXDocQM &file, const LXDocQM &design)
{
    const QHash<QString, QString> newNames = renameReferredPoints(file, design);
    const auto bind = [&](Object &object) {
        if (const auto chain = dynamic_cast<Chain *>(&object)) {
            if (!chain->isBoundToDesignPoints() && !newNames.isEmpty()) {
                std::vector<QString> names = chain->pointRefs();
                for (QString &name : names)
                    name = newNames.value(name, name);
                chain->setPointRefs(std::move(names));
            }
            if (chain->CheckPoints()) {
                chain->bindToDesignPoints();
                // This stores the shape of the road now. Otherwise it would be stored later and look like a change made
                // in the field.
                if (!chain->hasValue_Shape())
                    chain->changePointRefs(chain->pointRefs());
            }
        }
        const auto point = dynamic_cast<PointType *>(&object);
        if (point && newNames.contains(point->getPntRef()))
            point->setStoredPntRef(newNames.value(point->getPntRef()));
        if (!point || !point->hasValue_PntRef() || !file.FindPoint(point->getPntRef()))
            return;
        PntXYZ place;
        point->getPnt(place);
        point->setEasting(place.x);
        point->setNorthing(place.y);
        point->setElevation(place.z);
    };
    for (Element *holder : holders(file))
        visitAll(*holder, bind);
    keepReferredPoints(file);
}
