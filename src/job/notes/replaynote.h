#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// What the surveyor has said of a point besides its place and code, and no fixed record has room for.
struct PointTraits {
    int role = 0; ///< only of control points and stakes; the kind of record tells the others
    int dtmAttribute = 0; ///< only when it overrules the code
    QString note = {};
    int surveyKind = 0;
    int zone = 0;

    bool operator==(const PointTraits &) const = default;
    QString text() const;
    static PointTraits fromText(const QString &text);
};

/// A comment record that tells our own replay what the fixed records cannot say: "--QM:Replace,PN5". Other programs
/// pass over it. Its words are never translated.
struct ReplayNote {
    enum Kind {
        Replace, ///< the next record begins another point of this name, whatever stood there
        Move, ///< the next record begins the point anew, at another place; it keeps its GNSS position
        Keep, ///< the next record only gives the point its code; it stays the observation that it was
        Rename, ///< the DP and SP that follow are one point with another name, which is the text
        Code, ///< the point's code is the text, commas included
        EndSetup, ///< the instrument's set-up holds no longer
        BacksightZero, ///< "BP0" in the next set-up is a point named 0
        Traits, ///< the text is the point's PointTraits from now on
        Measured, ///< the point just given was measured, which the kind of its record does not tell
        Calculated, ///< the point just given was computed, which the kind of its record does not tell
        Step, ///< the next record makes something else of the point. Only earlier versions wrote it
        TakeBack, ///< the next record deletes the point, which was stored by mistake
        DatumShift, ///< the text is the shift that ties the coordinate system's old datum to WGS 84
        SameSetup, ///< the next set-up is the one before, recorded again: the instrument has not moved
        Typed, ///< the point just given was typed or imported, though it may have been moved by a calculation since
        Assistance, ///< the surveyor has called the point just given an assistance point
        Elevation, ///< the next record only gives the point its elevation; in plan it stays the observation that it was
        Benchmark, ///< as Elevation, and the point has had that elevation from the beginning
        InPlan, ///< the next record places the point by its position, but only in plan: it was levelled since, and an
                ///< adjustment leaves it the elevation that it has by then
    };
    Kind kind = Replace;
    QString name = {};
    QString text = {};

    /// That tells the role of a point, one of EnumSurveyRoleType; nothing for those that its traits tell.
    static std::optional<Kind> ofRole(int role);
    /// Of the point, one of EnumSurveyRoleType; 0 when the note tells none.
    int role() const;

    QString line() const;
    /// Those that only earlier versions read are none.
    static bool isNote(QByteArrayView record);
    /// Nothing when the record is no note or is spoiled.
    static std::optional<ReplayNote> read(QByteArrayView record);
};

/// A comment that only this program reads, such as a ReplayNote. Files for others leave it out.
bool isOwnComment(QByteArrayView record);
