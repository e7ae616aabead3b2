#include "gnss/drivers/common/satellitesentences.h"

namespace {

constexpr size_t maxSatellites = 100;

} // namespace

void SatelliteSentences::begin(bool withGlonass)
{
    m_mayHaveGlonass = withGlonass;
    m_isComplete = m_hasTwoSystems = m_isGlonassDue = false;
}

SatelliteSentences::ParseResult SatelliteSentences::read(const MessageFields &sentence, G2DataSatelliteList &satellites)
{
    const QByteArrayView name = sentence.GetField(1);
    if (name == "$GPGSA" || name == "$GNGSA") {
        const bool isFirstOfTwo = name == "$GNGSA" && m_mayHaveGlonass && !m_hasTwoSystems;
        if (name == "$GPGSA" || !m_mayHaveGlonass || isFirstOfTwo)
            m_used.clear();
        m_hasTwoSystems |= isFirstOfTwo;
        addUsed(sentence);
        return isFirstOfTwo ? Nothing : UsedAreKnown;
    }
    const bool isGps = name == "$GPGSV";
    if (!isGps && !(name == "$GLGSV" && m_hasTwoSystems))
        return Nothing;
    if (isGps && sentence.GetFieldInt(3) == 1)
        m_inView.clear();
    if (!addInView(sentence))
        return Nothing;
    // If the next GPS list arrives before any GLONASS satellites, none of these are in view.
    if (!std::exchange(m_isGlonassDue, isGps && m_hasTwoSystems) && m_isGlonassDue)
        return Nothing;
    show(satellites);
    m_isComplete = true;
    return ListIsComplete;
}

void SatelliteSentences::show(G2DataSatelliteList &satellites) const
{
    satellites.List = m_inView;
    for (const int number : m_used)
        satellites.SetUsedFlag(number, 1);
    satellites.AssignSystemsByNumber();
    satellites.SortBySystemAndPrn();
}

void SatelliteSentences::addUsed(const MessageFields &sentence)
{
    for (int field = 4; field <= 15 && m_used.size() < maxSatellites; ++field)
        if (const auto number = sentence.GetFieldInt(field))
            m_used.push_back(*number);
}

/// Returns true for the last sentence of a system.
bool SatelliteSentences::addInView(const MessageFields &sentence)
{
    for (int field = 5; field <= 17 && m_inView.size() < maxSatellites; field += 4) {
        const auto number = sentence.GetFieldInt(field), elevation = sentence.GetFieldInt(field + 1),
                   azimuth = sentence.GetFieldInt(field + 2);
        if (number && elevation && azimuth)
            m_inView.push_back({.Number = *number,
                .Azimuth = *azimuth,
                .Elevation = *elevation,
                .SNR = {sentence.GetFieldDouble(field + 3).value_or(0)}});
    }
    return sentence.GetFieldInt(2) && sentence.GetFieldInt(2) == sentence.GetFieldInt(3);
}
