#include "totalstation/protocols/set/list.h"

#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "text_stationfamilies.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"

namespace t2 {

ListAnswer::ListAnswer(const Answer &answer) : m_answer(answer)
{
    for (const char byte : answer.text) {
        if (byte != '\r' && byte != '\n')
            m_text += byte == ' ' ? ',' : byte;
        else if (!m_text.isEmpty())
            break;
    }
}

bool ListAnswer::acknowledges() const
{
    const bool asksForAngles = m_answer.waiting.startsWith('\0') && m_answer.awaited != Awaited::Nothing;
    return isAck() && !asksForAngles && !startsWithAny(m_answer.waiting, {"Ea", "Ee"});
}

bool ListAnswer::answers(const char *name, int minFields) const
{
    return m_answer.waiting.trimmed() == name && startsWith(name) && count() >= minFields;
}

int ListAnswer::count() const { return CountFields(m_text, ','); }

QString ListAnswer::text(int field) const { return QString::fromLatin1(GetField(m_text, ',', field).value_or("")); }

double ListAnswer::number(int field) const { return numberOf(GetField(m_text, ',', field)); }

std::optional<int> ListAnswer::whole(int field) const { return GetFieldInt(m_text, ',', field); }

double ListAnswer::packed(int field) const { return packedAngle(GetField(m_text, ',', field)); }

Shot ListAnswer::angles(int zenithField) const
{
    const Shot shot{.horizontal = normang(packed(zenithField + 1)), .zenith = validCircleAngle(packed(zenithField))};
    return hasAngles(shot) ? shot : Shot();
}

Shot ListAnswer::plainAngles() const
{
    const bool isAsked = m_answer.waiting.isEmpty() || m_answer.waiting[0] == '\0' || m_answer.waiting[0] == '\x11';
    // Reject a late list that begins with a name, and a list that has lost its last digits.
    if (!isAsked || !isDefined(number(0)) || text(1).size() != text(2).size())
        return {};
    const auto angle = [this](int field) { return dmsAt(text(field).toLatin1().rightJustified(9, '0'), 0, 2, 5); };
    return text(1).isEmpty() || text(1).size() > 9 ? Shot() : Shot{.horizontal = angle(2), .zenith = angle(1)};
}

Verdict ListAnswer::takeObservation(DriverState &state, bool reportsUnit) const
{
    Shot shot = angles(6);
    if (reportsUnit && !whole(1))
        return {};
    shot.slope = positiveOrUndefined(number(5) * (reportsUnit && text(1).startsWith(u'1') ? metresPerFoot : 1));
    completeWith(state, shot, m_answer, true);
    return completeWith(state,
        !hasAngles(shot)            ? Status::NotLevel
            : isDefined(shot.slope) ? Status::Good
                                    : Status::NoDistance);
}

Verdict ListAnswer::takeTilts(DriverState &state, double crossSense) const
{
    state.single = angles(5);
    state.level.crossTilt = difazm(0, crossSense * packed(7));
    state.level.lengthTilt = difazm(0, -packed(8));
    return completeWith(state, hasAngles(state.single) ? Status::Good : Status::NotLevel);
}

Verdict ListAnswer::takeInformation(DriverState &state) const
{
    state.info[0] = CLoadStr(text::T2InfoModel) + text(1);
    state.info[1] = CLoadStr(text::T2InfoSerial).arg(text(2));
    state.info[2] = CLoadStr(text::T2InfoRomVersion).arg(text(3));
    state.info[3] = CLoadStr(text::T2InfoEDMVersion).arg(text(4));
    return {true};
}

QByteArray ListAnswer::settingsWithoutConstant() const
{
    QList<int> kept;
    for (const int field : {1, 2, 3, 8, 9, 10, 11}) {
        if (!whole(field))
            return {};
        kept += *whole(field);
    }
    return compose(
        "/B %d,%d,%d,0,0,0,0,%d,%d,%d,%d,0\r\n", kept[0], kept[1], kept[2], kept[3], kept[4], kept[5], kept[6]);
}

} // namespace t2
