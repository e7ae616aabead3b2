#include "exchange/backgrounds/rectree.h"

#include "exchange/fileunit.h"
#include "foundation/text.h"
#include "text_exchange.h"

#include <QSet>

namespace {

// Stands for points without a code. It cannot be the name of a code, because codes have no commas.
const QString noCodeField = QStringLiteral("%2Cno code");
// The number of the unit follows. The name of a layer cannot begin like this, because its % is written as %25.
const QString unitField = QStringLiteral("%unit");

QString fieldOf(const QString &name) { return QString(name).replace(u'%', u"%25"_qs).replace(u',', u"%2C"_qs); }

QString fieldOf(const RecTree &child)
{
    return child.kind == RecTree::FeatureCode && child.name.isEmpty() ? noCodeField : fieldOf(child.name);
}

QString nameOf(const QString &field)
{
    return field == noCodeField ? QString() : QString(field).replace(u"%2C"_qs, u","_qs).replace(u"%25"_qs, u"%"_qs);
}

} // namespace

RecTree::Shown RecTree::shown() const
{
    if (unreadState || children.empty())
        return isVisible && !unreadState ? All : Hidden;
    const auto count = std::size_t(std::ranges::count(children, true, &RecTree::isVisible));
    return count == children.size() ? All : count ? Partly : Hidden;
}

void RecTree::show(bool isOn)
{
    isVisible = isOn;
    for (RecTree &child : children)
        child.isVisible = isOn;
}

QString RecTree::title() const
{
    if (unreadState)
        return CLoadStr(text::LayerUnread).arg(name);
    if (kind == Database)
        return CLoadStr(text::LayerDatabase);
    return kind == FeatureCode && name.isEmpty() ? CLoadStr(text::LayerNoCode) : name;
}

QString RecTree::state() const
{
    if (unreadState)
        return *unreadState;
    QStringList fields;
    if (kind == DxfFile)
        fields << QString::number(textOn);
    if (kind == DxfFile && lengthUnit != unit::Display)
        fields << unitField + QString::number(lengthUnit);
    if (kind == Picture)
        fields << QString::number(isVisible) << QString::number(percent);
    if (kind == Picture && worldFileUnit != unit::Metre)
        fields << QString::number(worldFileUnit);
    for (const RecTree &child : children)
        if (!child.isVisible)
            fields << fieldOf(child);
    return fields.join(u',');
}

void RecTree::takeState(const QString &state)
{
    if (state.isEmpty())
        return;
    QStringList fields = state.split(u',');
    if (kind == Picture) {
        bool isNumber = false;
        const int strength = fields.value(1).toInt(&isNumber);
        isVisible = fields[0] != u"0";
        percent = isNumber ? std::clamp(strength, 0, 100) : 100;
        const int stored = fields.size() > 2 ? fields[2].toInt() : unit::Metre;
        for (const int known : {unit::Display, unit::Metre, unit::Foot, unit::UsFoot})
            if (stored == known)
                worldFileUnit = known;
        return;
    }
    if (kind == DxfFile) {
        textOn = fields.takeFirst() != u"0";
        for (const auto &[known, name] : unitsOfDrawings())
            if (fields.removeAll(unitField + QString::number(known)))
                lengthUnit = known;
    }
    QSet<QString> hidden;
    for (const QString &field : fields)
        hidden.insert(nameOf(field));
    for (RecTree &child : children)
        child.isVisible = !hidden.contains(child.name);
}
