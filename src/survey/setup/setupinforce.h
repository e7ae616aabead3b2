#pragma once

#include "instrument/measuremode.h"

#include <QDate>
#include <QString>

class COrientate;
class CQuillmarkDoc;

/// Whether the set-up in force still holds. Once another was begun, or the instrument was to be carried away, it comes
/// back only by the surveyor's word, as it does when the program starts.
class SetupInForce {
public:
    /// The project outlives this object.
    explicit SetupInForce(CQuillmarkDoc &project) : m_project(project) { }

    bool exists() const;
    /// It did not hold when this was asked last, and does by now.
    bool comesBack();
    /// The instrument that is known to stand there; empty until the surveyor has said so.
    const QString &instrument() const { return m_instrument; }

    /// It was measured with this instrument just now.
    void begin(const QString &instrument);
    /// The instrument is set up no longer.
    void end();
    /// The project closes.
    void forget();

    /// The instrument is seen to stand there.
    void noteStanding();
    /// Whether this set-up is the one in force once more: the same station and height, on one visit.
    bool hasStayed(const COrientate &setup) const;

    /// The instrument sees the prism on which this one was oriented, and has not left since as far as anybody knows. So
    /// one of the two is wrong where they differ.
    bool isBySameSight(const COrientate &setup) const;

    /// Another set-up is begun, perhaps on another point.
    void doubt() { m_isInDoubt = exists(); }
    /// Something was measured in this mode, perhaps for another set-up.
    void doubtAfterShot(MeasureMode mode);
    bool isInDoubt() const { return m_isInDoubt; }
    /// Takes the doubt for the surveyor to settle. False: there is none, or another set-up is still in the making.
    bool takeDoubt(MeasureMode mode);

private:
    CQuillmarkDoc &m_project;
    QString m_instrument;
    QDate m_seenStanding; // the day of the visit on which the instrument is known to stand so
    bool m_isInDoubt = false;
    bool m_wasThere = false;
};
