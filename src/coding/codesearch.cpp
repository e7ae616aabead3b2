#include "coding/codesearch.h"

#include "coding/edfcfdoc.h"
#include "datamodel/samecode.h"
#include "job/points/pointstore.h"

#include <QSet>

#include <algorithm>

std::vector<AutomapObjectQM *> sortedCodes(CEdFcfDoc &codes, const CSvPnts *usedBy)
{
    QSet<const FEATURE_CONTROL *> used;
    if (usedBy && usedBy->collection()) {
        for (const CgPoint *point : usedBy->collection()->points())
            used.insert(&codes.featureOf(point->getCode()));
    }
    std::vector<AutomapObjectQM *> sorted;
    for (const auto &entry : codes.automap()) {
        const bool counts = !entry->getName().isEmpty() && codes.automap().find(entry->getName()) == entry.get();
        if (counts && (!usedBy || used.contains(&entry->feature())))
            sorted.push_back(entry.get());
    }
    std::ranges::sort(sorted, {}, &AutomapObjectQM::getName);
    return sorted;
}

QStringList unlistedCodes(const CEdFcfDoc &codes, const CSvPnts &usedBy)
{
    QHash<QString, QString> found;
    if (usedBy.collection()) {
        for (const CgPoint *point : usedBy.collection()->points()) {
            const QString code = point->getCode();
            if (!code.isEmpty() && !found.contains(codeKey(code)) && !codes.hasFeature(code))
                found.insert(codeKey(code), code);
        }
    }
    QStringList sorted = found.values();
    sorted.sort();
    return sorted;
}

std::vector<AutomapObjectQM *> codesWith(const std::vector<AutomapObjectQM *> &codes, const QString &letters)
{
    std::vector<AutomapObjectQM *> found;
    std::ranges::copy_if(codes, std::back_inserter(found), [&](const AutomapObjectQM *code) {
        return code->getName().contains(letters, Qt::CaseInsensitive)
            || code->feature().description.contains(letters, Qt::CaseInsensitive);
    });
    return found;
}

const AutomapObjectQM *completedCode(const std::vector<AutomapObjectQM *> &codes, const QString &letters)
{
    const AutomapObjectQM *first = nullptr;
    for (const AutomapObjectQM *code : codes) {
        if (letters.isEmpty() || !code->getName().startsWith(letters, Qt::CaseInsensitive))
            continue;
        if (code->getName().size() == letters.size())
            return code;
        first = first ? first : code;
    }
    return first;
}
