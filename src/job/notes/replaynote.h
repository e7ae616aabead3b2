#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// Attributes of a point that the fixed records of the raw data file have no field for.
struct PointTraits {
    /// EnumSurveyRoleType of control points and stakes; 0 for others, whose role follows from their records
    int role = 0;
    int dtmAttribute = 0; ///< EnumDTMAttributeType; 0 if the code decides
    QString note = {};
    int surveyKind = 0;
    int zone = 0;

    bool operator==(const PointTraits &) const = default;
    QString text() const;
    static PointTraits fromText(const QString &text);
};

/// A comment record that tells our own replay what the fixed records cannot say: "--QM:Replace,PN5". Other programs
/// ignore it. Its words are never translated.
struct ReplayNote {
    enum Kind {
        Replace, ///< the next record gives a new point, which replaces the one of this name
        Move, ///< the next record moves the point, but not what was measured from it; its GNSS position is kept
        Keep, ///< the next record only repeats the point, perhaps with another code; its observation still counts
        Rename, ///< the DP and SP records that follow rename the point; the text is its new name
        Code, ///< the text is the point's code with its commas, which other records cannot hold
        EndSetup, ///< the instrument's set-up is no longer valid
        BacksightZero, ///< "BP0" in the next set-up or "PN0" of the next base means a point named 0, not a missing
                       ///< point
        Traits, ///< the text holds the point's PointTraits from now on
        Measured, ///< the point was measured, which the kind of its last record does not show
        Calculated, ///< the point was computed, which the kind of its last record does not show
        Step, ///< only in files of earlier versions: the next record changes the point in a step that TakeBack may undo
        TakeBack, ///< undo: the next record deletes the point or, after Step, repeats its former state
        DatumShift, ///< the text is the shift between WGS 84 and the old datum of the coordinate system
        SameSetup, ///< the next set-up repeats the last one: the instrument has not moved
        Typed, ///< the point was typed or imported, although a calculation may have moved it since
        Assistance, ///< the surveyor marked the point as an assistance point
        Elevation, ///< the next record changes only the elevation; in plan, the point's observation still counts
        Benchmark, ///< only in files of earlier versions: as Elevation, but valid from the point's beginning
        InPlan, ///< the next record moves the point in plan only: it was levelled and keeps its elevation
    };
    Kind kind = Replace;
    QString name = {};
    QString text = {};

    /// Returns the kind of note that states this role (EnumSurveyRoleType), or nullopt if there is none.
    static std::optional<Kind> ofRole(int role);
    /// Returns the role that the note gives its point (EnumSurveyRoleType), or 0 if it gives none.
    int role() const;

    QString line() const;
    /// Returns whether `record` begins like a replay note. Kinds that only earlier versions read do not count.
    static bool isNote(QByteArrayView record);
    /// Returns nullopt if the record is no replay note, or a damaged one.
    static std::optional<ReplayNote> read(QByteArrayView record);
};

/// Returns whether `record` is a comment that only this program reads, such as a ReplayNote. Exported files omit these.
bool isOwnComment(QByteArrayView record);
