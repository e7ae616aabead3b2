#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"
#include "foundation/undefined.h"
#include "job/notes/basenote.h"
#include "job/raw/gnsspointrecord.h"

#include <QString>

#include <vector>

class BaseSites;
class CQuillmarkDoc;
class RawWriter;

/// What is said of a base: where it stands, and how that is to what was said before.
struct BaseWord {
    GeodeticPosition mark = {}; ///< its height in metres
    double antennaHeight = undefined; ///< from the mark to the phase centre, metres
    double measuredHeight = undefined; ///< as the surveyor has measured it, metres
    std::optional<AntennaNote> antenna = {};
    QString point = {}; ///< of the project, that it stands on; empty for none
    bool isAverage = false;
    bool isOnGrid = false; ///< see BaseNote
    BaseNote::How how = BaseNote::Anew;
    BaseReference of = {}; ///< unless it is anew; bases() has it
};

/// What the open project's records say of bases. BP records tell what was sent, so they stay; a correction is another
/// word at the end. All that was measured from the base goes along with it.
class BaseRecords {
public:
    explicit BaseRecords(CQuillmarkDoc &project) : m_project(project) { }

    /// A set-up of a base as the records have it by now.
    struct Base {
        GeodeticPosition mark; ///< with its height in metres
        double antennaHeight = undefined; ///< to the phase centre, metres
        double measuredHeight = undefined; ///< as the surveyor has measured it
        QString point; ///< by its present name; empty for none
        bool isAverage = false;
        bool isOnGrid = false; ///< see BaseNote
        bool isOwnAverage = false; ///< of this set-up's antenna, so it is the mark that moves with a wrong height
        BaseReference reference;
    };
    /// The last one comes last. Several may have stood on one mark.
    [[nodiscard]] std::optional<Failure> bases(std::vector<Base> &found) const;
    /// The last one on this point; nothing where none stood there.
    [[nodiscard]] std::optional<Failure> findOn(const QString &point, std::optional<Base> &found) const;

    /// What a surveyor means who has measured the height of its antenna wrongly; in metres.
    static BaseWord withHeight(const Base &base, double measuredHeight, double antennaHeight);
    /// What a surveyor means who gives a BP record, or the height of a base's antenna, this other text. The record
    /// stays, since it tells what rovers heard. Nothing for a record of another kind; its line counts from 1.
    [[nodiscard]] std::optional<Failure> readCorrection(
        qint64 line, const QString &text, std::optional<BaseWord> &word) const;

    [[nodiscard]] std::optional<Failure> record(const BaseWord &word);
    /// These points lie elsewhere from the start. Bases that were given their coordinates go along, unless the site was
    /// fitted to its control from there.
    [[nodiscard]] std::optional<Failure> followPoints(const QStringList &names);
    /// The project has another geoid than this now. A base that was given the project's coordinates keeps them, with
    /// all that was measured from it: its height above the ellipsoid is another one.
    [[nodiscard]] std::optional<Failure> followGeoid(const QString &before);
    /// The records alone, for whoever stores the base's point in the same step.
    static void write(RawWriter &records, const BaseWord &word);

private:
    [[nodiscard]] std::optional<Failure> correct(const std::vector<BaseWord> &words);

    CQuillmarkDoc &m_project;
};
