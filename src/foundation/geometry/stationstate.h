#pragma once

#include "foundation/geometry/transformrecords.h"

/// The state of a total-station set-up, shared by set-up, stake-out and raw data.
struct TscStat {
    /// How the last point was measured.
    enum Method {
        SideShot = 2003,
        HorizontalAngleOffset = 2006,
        VerticalAngleOffset = 2007,
        DistanceOffset = 2008,
        VerticalPlane = 2009,
        StakedPoint = 2011,
        StakedOffset = 2013,
        StakedSlope = 2014
    };
    struct Traverse {
        Pnt occupied;
        Pnt backsight;
        double previousInstrumentHeight = 0;
        double previousAzimuth = 0; // from north, whatever the project's direction type
        Shot previousBacksightShot;
        Pnt previousBacksight;
        Pnt travStation;
        Pnt travForesight;
        Shot travShot;
        double travLength = 0;
        int travLegs = 0;
        int travStarts = 0;
        Pnt closeStation;
        Pnt closeBacksight;
        double closeAzimuth = 0;
    };
    /// The results of the last stake-out, from which the raw data writer makes records.
    struct Stake {
        enum Side { OnLine, Right, Left };
        enum SlopeKind { Cut, Fill };

        Pnt design;
        Pnt staked;
        double northDifference = undefined; // design minus staked
        double eastDifference = undefined;
        double elevationDifference = undefined;
        double station = undefined;
        double elevation = undefined;
        int side = OnLine;
        double offset = undefined;
        double stationDifference = undefined;
        double designElevation = undefined;
        double hingeDistance = undefined;
        double hingeHeight = undefined;
        double stakedOffset = undefined;
        double gradeDifference = undefined;
        int slopeKind = Cut;
        double designSlope = undefined;
        double observedSlope = undefined;
    };
    /// The values that were entered for the offset methods.
    struct OffsetMethod {
        double rightAngle = undefined;
        double verticalAngle = undefined;
        double alongSight = undefined;
        double acrossSight = undefined;
        double vertical = undefined;
    };

    QString file;
    Method method = SideShot; // chooses the records that are written
    Shot lastShot;
    Shot lastOffsetShot;
    int figure = 0; // of the last point
    int directionInputFormat = 0; // this and the next follow the project's units
    int directionDisplayFormat = 0;
    LocalTransformation localization;
    Traverse traverse;
    Stake stake;
    Shot distanceOffsetShot;
    OffsetMethod offset;
    Pnt referenceA; // the reference line, and the vertical plane of measurements, run from A to B
    Pnt referenceB;
};

/// Clears the state, except for the formats of directions, which belong to the project.
void svstate_init(TscStat &state);
