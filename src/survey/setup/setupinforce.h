#pragma once

#include "foundation/failure.h"
#include "instrument/measuremode.h"

#include <QDate>
#include <QString>

#include <optional>

class COrientate;
class CQuillmarkDoc;

/// Whether the set-up in force still holds. Once another was begun, or the instrument was to be carried away, it comes
/// back only by the surveyor's word. A mark in the project's folder lets that doubt outlast the program.
class SetupInForce {
public:
    /// The project outlives this object.
    explicit SetupInForce(CQuillmarkDoc &project) : m_project(project) { }

    bool exists() const;
    /// The instrument it belongs to; empty before work begins.
    const QString &instrument() const { return m_instrument; }
    void belongTo(const QString &instrument) { m_instrument = instrument; }

    /// It was measured with this instrument just now.
    void begin(const QString &instrument);
    /// The instrument is set up no longer.
    [[nodiscard]] std::optional<Failure> end();
    /// The project closes.
    void forget();

    /// The instrument is seen to stand there.
    void noteStanding();
    /// Whether this set-up is the one in force once more: the same station and height, on one visit.
    bool hasStayed(const COrientate &setup) const;

    /// Another set-up is begun, perhaps on another point.
    [[nodiscard]] std::optional<Failure> doubt();
    /// Something was measured in this mode, perhaps for another set-up.
    [[nodiscard]] std::optional<Failure> doubtAfterShot(MeasureMode mode);
    /// Shots from before the program was cut off are back in this mode. The instrument may have moved since, so a
    /// set-up that rests on them is in doubt from the start.
    void noteTakenBack(MeasureMode mode);
    /// The surveyor points the instrument at a backsight anew.
    void forgetTakenBack() { m_isTakenBack = false; }
    bool isInDoubt() const { return m_isInDoubt; }
    /// Takes the doubt for the surveyor to settle. False: there is none, or another set-up is still in the making.
    bool takeDoubt(MeasureMode mode);
    /// Nobody has settled the doubt, perhaps since an earlier run of the program.
    bool isMarked() const;
    /// The surveyor says that it holds.
    void confirm();

private:
    [[nodiscard]] std::optional<Failure> mark() const;
    void removeMark() const;
    QString markFile() const;

    CQuillmarkDoc &m_project;
    QString m_instrument;
    QDate m_seenStanding; // the day of the visit on which the instrument is known to stand so
    bool m_isTakenBack = false;
    bool m_isInDoubt = false;
};
