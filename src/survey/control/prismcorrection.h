#pragma once

#include "corrections/correction.h"
#include "survey/control/localstation.h"

#include <vector>

struct JobState;

/// Which prism was chosen for each shot, as the records tell by its constant, or by its name where it is the surveyor's
/// own.
class ChosenPrisms {
public:
    explicit ChosenPrisms(const QStringList &lines);
    /// The same number until another one was chosen; 0 for what is no shot.
    int choiceOf(qsizetype line) const { return m_shots[line].choice; }
    /// Also of sights to control, for which another one is chosen in between.
    bool isAlike(qsizetype shot, qsizetype other) const { return m_shots[shot].prism == m_shots[other].prism; }
    /// By which the station of that set-up was found from a corner or a line, with this prism.
    std::optional<StationSights> sightsOfStation(const QStringList &lines, qsizetype shot) const;

private:
    struct Shot {
        int prism = 0, choice = 0;
    };
    std::vector<Shot> m_shots; // by line
};

struct PrismCorrection : Correction {
    QStringList left = {}; ///< points found from several sights that do not follow
};

/// The constant of a prism should have been larger by so much, in the project's unit: the distances that were measured
/// to it are as much too short.
PrismCorrection correctionOfPrism(const QStringList &lines, const QString &prism, double by, const JobState &job);
/// These shots were measured to another prism than the chosen one, whose constant is larger by so much. Nobody can
/// choose the check of a known point: it goes along with the shot before it.
PrismCorrection correctionOfPrism(
    const QStringList &lines, const std::vector<qsizetype> &shots, double by, const JobState &job);
