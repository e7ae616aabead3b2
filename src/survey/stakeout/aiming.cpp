#include "survey/stakeout/aiming.h"

#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "job/reduction.h"
#include "text_stakeout.h"

namespace {

/// Measures angles, and passes the horizontal circle reading to `then`: undefined if that failed, with the reason.
void readCircle(Instrument &instrument, std::function<void(double circle, const std::optional<Failure> &)> then)
{
    const auto circle = std::make_shared<double>(undefined);
    instrument.measure(
        {.quantity = Want::AnglesOnly},
        [circle](const Reading &reading) {
            *circle = reading.shot.value_or(Shot()).horizontal;
            return true;
        },
        [circle, then = std::move(then)](const std::optional<Failure> &failure) { then(*circle, failure); });
}

struct CircleShift {
    void begin() const
    {
        readCircle(instrument, [*this](double before, const std::optional<Failure> &failure) {
            isDefined(before) ? set(before) : ended(failure.value_or(Failure()));
        });
    }

    void set(double before) const
    {
        instrument.telescope()->setCircle(normang(before + shift),
            [*this, before](const std::optional<Failure> &failure) { failure ? check(before, *failure) : follow(); });
    }

    // The circle may have been set although the instrument's answer was lost, so it is read again.
    void check(double before, const Failure &failure) const
    {
        readCircle(instrument, [*this, before, failure](double now, const std::optional<Failure> &) {
            const double unset = std::abs(difazm(now, before)), set = std::abs(difazm(now, before + shift));
            if (!(std::min(unset, set) <= instrument.telescope()->angleTolerance())) {
                endSetup();
                return ended(Failure{CLoadStr(text::StkCircleUnknown)});
            }
            set < unset ? follow() : ended(failure);
        });
    }

    void follow() const
    {
        Shot &backsight = job.orientation.backsightShot;
        backsight.horizontal = normang(backsight.horizontal + shift);
        job.orientation.observationSet = true;
        RawRecords records = raw.records();
        records.WriteSetupCheck();
        const auto failure = raw.Append(records);
        if (failure) // without this record, shots would be recomputed with the old circle reading
            endSetup();
        ended(failure);
    }

    double shift;
    Instrument &instrument;
    JobState &job;
    CTDSRaw &raw;
    std::function<void()> endSetup;
    CompletionHandler ended;
};

} // namespace

std::optional<Shot> sightTo(const PntXYZ &target, double targetHeight, JobState &job)
{
    COrientate &setup = job.orientation;
    if (!crds_xyDefined(target) || !setup.IsComplete(true))
        return std::nullopt;
    return shotcalc_shotToPnt(onFaceOne(setup.backsightShot).horizontal, setup.backsightAzimuth,
        *setup.GetOccupiedPoint(), setup.instrumentHeight, targetHeight, target, job.scale.cogoCalc_getScaleFactor());
}

void setCircleToZeroAt(double reading, Instrument &instrument, JobState &job, CTDSRaw &raw,
    std::function<void()> endSetup, CompletionHandler ended)
{
    CircleShift{-reading, instrument, job, raw, std::move(endSetup), std::move(ended)}.begin();
}
