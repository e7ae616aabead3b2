#pragma once

#include "foundation/failure.h"
#include "job/replay/gnssbases.h"

#include <QString>

#include <vector>

class CQuillmarkDoc;
class RawRecords;

/// What the open project's records say of bases. BP records tell what was sent, so they stay; a correction is another
/// word at the end. All that was measured from the base goes along with it.
class BaseRecords {
public:
    explicit BaseRecords(CQuillmarkDoc &project) : m_project(project) { }

    /// The set-ups as they are by now, ready to be corrected. The last one comes last.
    [[nodiscard]] std::optional<Failure> bases(std::vector<RecordedBase> &found) const;
    /// The last one on this point; nothing where none stood there.
    [[nodiscard]] std::optional<Failure> findOn(const QString &point, std::optional<RecordedBase> &found) const;
    /// What a surveyor means who gives a BP record, or the height of a base's antenna, this other text. The record
    /// stays, since it tells what rovers heard. Nothing for a record of another kind; its line counts from 1.
    [[nodiscard]] std::optional<Failure> readCorrection(
        qint64 line, const QString &text, std::optional<RecordedBase> &word) const;

    [[nodiscard]] std::optional<Failure> record(const RecordedBase &word);
    /// These points lie there from the start, by records that are still to be written, if any. The bases on them go
    /// along in the same step.
    [[nodiscard]] std::optional<Failure> followPoints(const std::vector<Pnt> &points, const RawRecords &records);
    /// The project has another geoid than this now. A base that was given the project's coordinates keeps them, with
    /// all that was measured from it, once that is converted: its height above the ellipsoid is another one.
    [[nodiscard]] std::optional<Failure> followGeoid(const QString &before);

private:
    [[nodiscard]] std::optional<Failure> correct(const std::vector<RecordedBase> &words, RawRecords records);

    CQuillmarkDoc &m_project;
};
