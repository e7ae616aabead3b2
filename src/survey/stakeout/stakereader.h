#pragma once

#include "survey/stakeout/recordedstake.h"

class RawFields;

/// Gathers the records of one stake, up to the SK or GK that closes them.
class StakeReader {
public:
    /// The stake, once it is whole. `isOfLine`: the record stood behind `lineStakeMark`.
    std::optional<RecordedStake> read(const RawFields &fields, bool isOfLine);
    /// What was gathered may belong to a stake whose closing record is lost.
    void forget() { *this = {}; }

private:
    void gather(const RawFields &fields);
    void readCutFill(const RawFields &fields);
    void readOffsetElevation(const RawFields &fields);
    void readSlope(const RawFields &fields);
    void readDesign(const RawFields &fields);
    void readDifferences(const RawFields &fields);
    void findMissingElevations();
    void takeDesignElevation();
    void sharpenDifference();
    void findOffsetFromLine();
    std::optional<RecordedStake> close(const RawFields &fields);

    RecordedStake m_stake;
    bool m_hasDesign = false;
};

/// An undefined one where the record has none.
double recordedNumber(const RawFields &fields, int index, const char (&key)[3]);
/// Offsets are positive to the right.
void setSide(RecordedStake &stake, double offset);
