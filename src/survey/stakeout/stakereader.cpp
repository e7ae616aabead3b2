#include "survey/stakeout/stakereader.h"

#include "job/raw/rawfields.h"

using enum RecordedStake::Kind;

double recordedNumber(const RawFields &fields, int index, const char (&key)[3])
{
    double value = undefined;
    return fields.number(index, key, value) ? fromStored(value) : undefined;
}

void setSide(RecordedStake &stake, double offset)
{
    const bool isOnLine = stake.kind < SlopeStake && std::abs(offset) < 0.001;
    stake.side = isOnLine ? 0 : offset > 0 ? 1 : 2;
}

std::optional<RecordedStake> StakeReader::read(const RawFields &fields, bool isOfLine)
{
    if (fields.is("SK") || fields.is("GK"))
        return close(fields);
    gather(fields);
    m_stake.isToLine |= isOfLine;
    return std::nullopt;
}

void StakeReader::gather(const RawFields &fields)
{
    if (const auto place = StakedPlace::read(fields))
        m_stake.besideLine = place;
    else if (const auto surface = SurfacePlace::read(fields))
        m_stake.onSurface = surface;
    else if (const QString recipe = readRecipe(fields); !recipe.isEmpty())
        m_stake.recipe = recipe;
    else if (fields.is("CF"))
        readCutFill(fields);
    else if (fields.is("OE"))
        readOffsetElevation(fields);
    else if (fields.is("SL") || fields.is("SR"))
        readSlope(fields);
    else if (fields.is("DE"))
        readDesign(fields);
    else if (fields.is("SD"))
        readDifferences(fields);
}
void StakeReader::readCutFill(const RawFields &fields)
{
    forget();
    const bool hasStation = fields.has(1, "ST");
    if (hasStation) {
        m_stake.station = recordedNumber(fields, 1, "ST");
        fields.number(2, "OD", m_stake.side);
        m_stake.offset = recordedNumber(fields, 3, "OL");
    }
    m_stake.elevation = recordedNumber(fields, hasStation ? 4 : 1, "EL");
    m_stake.designElevation = recordedNumber(fields, hasStation ? 5 : 2, "GD");
}

void StakeReader::readOffsetElevation(const RawFields &fields)
{
    m_stake.kind = StationStake;
    m_stake.station = recordedNumber(fields, 1, "ST");
}

void StakeReader::readSlope(const RawFields &fields)
{
    forget();
    m_hasDesign = true;
    m_stake.kind = fields.is("SL") ? SlopeStake : SlopeStakeWithHub;
    m_stake.station = recordedNumber(fields, 1, "ST");
    fields.number(2, "OD", m_stake.side);
    m_stake.elevation = recordedNumber(fields, 3, "EL");
    m_stake.designElevation = recordedNumber(fields, 4, "GD");
    m_stake.stationDifference = recordedNumber(fields, 5, "AS");
    m_stake.hingeDistance = recordedNumber(fields, 6, "HH");
    m_stake.hingeHeight = recordedNumber(fields, 7, "VH");
    m_stake.stakedOffset = recordedNumber(fields, 8, "HC");
    m_stake.gradeDifference = recordedNumber(fields, 9, "VC");
    m_stake.designSlope = recordedNumber(fields, 11, "DS");
    m_stake.observedSlope = recordedNumber(fields, 12, "OB");
    m_stake.offset = recordedNumber(fields, 13, "OL");
}

void StakeReader::readDesign(const RawFields &fields)
{
    m_hasDesign = true;
    m_stake.design
        = Pnt(recordedNumber(fields, 3, "E "), recordedNumber(fields, 2, "N "), recordedNumber(fields, 4, "EL"));
    fields.text(1, "PN", m_stake.design.name);
    fields.description(5, m_stake.design.code);
}

void StakeReader::readDifferences(const RawFields &fields)
{
    m_stake.northDifference = recordedNumber(fields, 1, "ND");
    m_stake.eastDifference = recordedNumber(fields, 2, "ED");
    m_stake.elevationDifference = recordedNumber(fields, 3, "LD");
}

// The records have 0 for a missing design elevation, and for a difference that lacks either elevation.
void StakeReader::findMissingElevations()
{
    if (m_stake.elevationDifference != 0 || m_stake.kind >= SlopeStake)
        return;
    const bool isStakedAtZero = std::abs(m_stake.elevation) <= 0.0005;
    if (m_stake.design.z == 0 && !isStakedAtZero)
        m_stake.design.z = m_stake.designElevation = undefined;
    if (!isDefined(m_stake.design.z + m_stake.elevation))
        m_stake.elevationDifference = undefined;
}

/// It has one more decimal there, so that all sheets agree. And a point that was staked to a surface has its own
/// elevation in its record, which nobody was to dig to.
void StakeReader::takeDesignElevation()
{
    if (m_stake.kind >= SlopeStake || !isDefined(m_stake.designElevation))
        return;
    m_stake.isToSurface = !(std::abs(m_stake.design.z - m_stake.designElevation) <= stakeRounding);
    m_stake.design.z = m_stake.designElevation;
}

/// The difference has three decimals there, and both elevations have four: a correction by just the tolerance would
/// seem to be less. That of a point staked to a surface is to its own elevation.
void StakeReader::sharpenDifference()
{
    const double difference = m_stake.design.z - m_stake.elevation;
    const bool isRounded = std::abs(difference - m_stake.elevationDifference) <= stakeRounding;
    if (m_stake.kind < SlopeStake && (isRounded || m_stake.isToSurface))
        m_stake.elevationDifference = difference;
}

/// The records tell it only together with a cut or fill.
void StakeReader::findOffsetFromLine()
{
    if (!m_stake.isToLine || isDefined(m_stake.offset) || !m_stake.besideLine)
        return;
    const StakedPlace &beside = *m_stake.besideLine;
    const double offset = seenFrom(m_stake.design, beside.forward, beside.place).offset / beside.scale;
    m_stake.offset = std::abs(offset);
    setSide(m_stake, offset);
}

// An older stake that marks a line as a whole has no design, and so no row.
std::optional<RecordedStake> StakeReader::close(const RawFields &fields)
{
    const bool isShot = fields.is("SK");
    isShot ? fields.text(2, "FP", m_stake.staked.name) : fields.text(1, "PN", m_stake.staked.name);
    if (!isShot)
        static_cast<PntXYZ &>(m_stake.staked)
            = {recordedNumber(fields, 3, "E "), recordedNumber(fields, 2, "N "), recordedNumber(fields, 4, "EL")};
    fields.description(isShot ? 6 : 5, m_stake.staked.code);
    if (m_stake.design.code.isEmpty() && m_stake.besideLine)
        m_stake.design.code = m_stake.besideLine->line;
    findOffsetFromLine();
    findMissingElevations();
    takeDesignElevation();
    sharpenDifference();
    const auto stake = m_hasDesign ? std::optional(m_stake) : std::nullopt;
    forget();
    return stake;
}
