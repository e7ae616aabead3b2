#include "kit/geodesy/definitiontext.h"

#include "kit/geodesy/projectiontable.h"

#include <QStringList>

#include <cmath>

namespace geodesy {

namespace {

// The last word shows that the line is complete.
const QString datumMethod = QStringLiteral("datum"), end = QStringLiteral("end");

struct Number {
    const char *name;
    DefinitionRecord UserDefinition::*record;
    NumberField field;
};

constexpr Number numbers[] = {
    {"p1", &UserDefinition::system, systemfield::parameter(1)},
    {"p2", &UserDefinition::system, systemfield::parameter(2)},
    {"p3", &UserDefinition::system, systemfield::parameter(3)},
    {"longitude", &UserDefinition::system, systemfield::originLongitude},
    {"latitude", &UserDefinition::system, systemfield::originLatitude},
    {"scale", &UserDefinition::system, systemfield::scaleReduction},
    {"east", &UserDefinition::system, systemfield::falseEasting},
    {"north", &UserDefinition::system, systemfield::falseNorthing},
    {"a", &UserDefinition::ellipsoid, ellipsoidfield::semiMajorAxis},
    {"b", &UserDefinition::ellipsoid, ellipsoidfield::semiMinorAxis},
    {"dx", &UserDefinition::datum, datumfield::shiftX},
    {"dy", &UserDefinition::datum, datumfield::shiftY},
    {"dz", &UserDefinition::datum, datumfield::shiftZ},
    {"rx", &UserDefinition::datum, datumfield::rotationX},
    {"ry", &UserDefinition::datum, datumfield::rotationY},
    {"rz", &UserDefinition::datum, datumfield::rotationZ},
    {"ppm", &UserDefinition::datum, datumfield::scale},
    {"ox", &UserDefinition::datum, datumfield::originX},
    {"oy", &UserDefinition::datum, datumfield::originY},
    {"oz", &UserDefinition::datum, datumfield::originZ},
};

UserDefinition namedDefinition(const QString &key)
{
    UserDefinition named;
    named.system.set(systemfield::group, QString::fromLatin1(userGroup));
    named.system.set(systemfield::unit, QStringLiteral("METER"));
    named.system.set(systemfield::quadrant, 1);
    for (const TextField field : {systemfield::key, systemfield::datum, systemfield::ellipsoid})
        named.system.set(field, key);
    named.datum.set(datumfield::key, key);
    named.datum.set(datumfield::ellipsoid, key);
    named.ellipsoid.set(ellipsoidfield::key, key);
    return named;
}

bool take(UserDefinition &system, const QString &word)
{
    const QString name = word.section(u'=', 0, 0);
    bool isNumber = false;
    const double value = word.section(u'=', 1).toDouble(&isNumber);
    if (!isNumber || !std::isfinite(value))
        return false;
    if (name == datumMethod) {
        system.datum.set(datumfield::method, int(value));
        return true;
    }
    for (const Number &number : numbers) {
        if (name == QLatin1String(number.name)) {
            (system.*number.record).set(number.field, value);
            return true;
        }
    }
    return false;
}

} // namespace

QString definitionText(const UserDefinition &system)
{
    const int method = system.datum.get(datumfield::method);
    const QString projection = system.system.get(systemfield::projection);
    QStringList words{system.key(), projection, datumMethod + u'=' + QString::number(method)};
    for (const Number &number : numbers) {
        const bool isUsed = number.record != &UserDefinition::datum || method != NoDatumShift;
        const double value = (system.*number.record).get(number.field);
        if (isUsed && value != 0)
            words << QLatin1String(number.name) + u'=' + QString::number(value, 'g', QLocale::FloatingPointShortest);
    }
    words << end;
    return words.join(u' ');
}

std::optional<UserDefinition> definitionFromText(const QString &text, const QString &key)
{
    const QStringList words = text.split(u' ');
    if (words.size() < 3 || words.last() != end || words[0].compare(key, Qt::CaseInsensitive) != 0
        || !isUserKey(words[0]))
        return std::nullopt;
    UserDefinition system = namedDefinition(words[0]);
    system.system.set(systemfield::projection, words[1]);
    for (const QString &word : words.sliced(2, words.size() - 3)) {
        if (!take(system, word))
            return std::nullopt;
    }
    return system.problems().empty() ? std::optional(system) : std::nullopt;
}

} // namespace geodesy
