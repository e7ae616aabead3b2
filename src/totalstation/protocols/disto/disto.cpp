#include "totalstation/protocols/disto/disto.h"

#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"
#include <numeric>

namespace t2 {

namespace {

constexpr int unitAt = 5, valueAt = 7, valueDigits = 8;

double metresOf(const QByteArray &word)
{
    const double value = digitsAt(word, valueAt, valueDigits);
    const double thirtySeconds = digitsAt(word, 13, 2) / 32;
    if (!isDefined(value + digitsAt(word, unitAt, 1)))
        return undefined;
    switch (word[unitAt]) {
    case '1':
        return value / 100 * metresPerFoot;
    case '2':
        return value / 120 * metresPerFoot;
    case '3':
        return (digitsAt(word, valueAt, 6) + thirtySeconds) / 12 * metresPerFoot;
    case '5':
        return value / 100;
    case '6':
        return value / 10000;
    case '7':
        return value / 10000 * metresPerFoot;
    case '8':
        return value / 100000;
    case '9':
        return (digitsAt(word, valueAt, 4) + (digitsAt(word, 11, 2) + thirtySeconds) / 12) * metresPerFoot;
    }
    return value / 1000;
}

bool hasWrongChecksum(const QByteArray &sentence)
{
    const qsizetype star = sentence.indexOf('*');
    return star > 0
        && sentence.mid(star + 1, 2).toInt(nullptr, 16)
        != std::accumulate(sentence.begin() + 1, sentence.begin() + star, 0, std::bit_xor<int>());
}

} // namespace

Verdict Disto::ParseDisto(const Answer &answer, DriverState &state)
{
    const QByteArray &word = answer.text;
    const QByteArray confirmation = answer.settings.isDistoAwaited ? "cfm\r\n" : "";
    if (word.startsWith('?'))
        return state.disto.deviceName = QStringLiteral("Disto"), Verdict{true};
    if (const double metres = positiveOrUndefined(metresOf(word)); word.startsWith("31") && isDefined(metres)) {
        state.disto.distanceMetres = metres;
        return {.acknowledgement = confirmation, .event = Verdict::DistoDistance};
    }
    const QList<double> keysClockwise{2, 8, 6, 15, 1, 10, 3, 4};
    const int key = int(keysClockwise.indexOf(digitsAt(word, valueAt, valueDigits)));
    if (!word.startsWith("50") || key < 0)
        return {};
    state.disto.direction = key * 45;
    state.disto.directionIndex = key + 1;
    return {.acknowledgement = confirmation, .event = Verdict::DistoDirection};
}

Verdict Impulse::ParseImpulse(const Answer &answer, DriverState &state)
{
    if (!answer.text.startsWith("$PLTIT,HV,") || hasWrongChecksum(answer.text))
        return {};
    if (answer.waiting.startsWith("$PLTIT,RQ,HV"))
        return state.disto.deviceName = QStringLiteral("Impulse"), Verdict{true};
    const QByteArray fields = QByteArray(answer.text).replace('*', ',');
    const QByteArray unit = GetField(fields, ',', 3).value_or("");
    const double metres = positiveOrUndefined(numberOf(GetField(fields, ',', 2)) * (unit == "F" ? metresPerFoot : 1));
    if (!isDefined(metres) || unit.isEmpty())
        return {};
    state.disto.distanceMetres = metres;
    return {.event = Verdict::DistoDistance};
}

} // namespace t2
