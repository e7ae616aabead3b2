#include "survey/control/wrongreach.h"

#include "corrections/recordline.h"
#include "survey/control/prismcorrection.h"

#include <QSet>

#include <algorithm>
#include <map>

WrongReach::WrongReach(const QStringList &lines, const RecordedHeights &heights, const PointSource &points, Ask ask)
    : m_lines(lines),
      m_heights(heights),
      m_points(points),
      m_ask(std::move(ask))
{
}

std::vector<qsizetype> WrongReach::askForWrong(std::vector<qsizetype> lines, Doubt doubt)
{
    std::erase_if(lines, [this](qsizetype line) { return m_right.contains(line); });
    QStringList points;
    for (const qsizetype line : lines)
        if (doubt == Backsight || !isRecord(m_lines[line], {"BK", "BR"})) // else it goes along with what was measured
            points << m_heights.pointOf(line);
    points.removeDuplicates();
    if (!points.isEmpty() && m_ask(doubt, points))
        return lines;
    m_right.insert(lines.begin(), lines.end());
    return {};
}

void WrongReach::addUnlisted(HeightCorrection &correction)
{
    if (correction.of == MeasuredHeight::Target || correction.of == MeasuredHeight::Antenna)
        correction.add(askForWrong(m_heights.unlistedBeside(correction, m_points), Alike));
}

HeightCorrection WrongReach::ofHeight(HeightCorrection chosen, Choice choice)
{
    if (choice == AndLater || choice == Latest)
        addLater(chosen, choice);
    if (chosen.of != MeasuredHeight::Instrument)
        addControl(chosen, choice);
    return chosen;
}

/// With points, the marks by which their station was found are asked about apart.
void WrongReach::addLater(HeightCorrection &correction, Choice choice)
{
    const auto isMark = [this](qsizetype line) { return isRecord(m_lines[line], {"RS", "RE"}); };
    std::vector<qsizetype> marks;
    if (correction.of == MeasuredHeight::Target && std::ranges::none_of(correction.lines, isMark))
        marks = m_heights.othersOfFreeStation(correction);
    std::erase_if(marks, std::not_fn(isMark));
    const auto withoutMarks = [&marks](std::vector<qsizetype> lines) {
        std::erase_if(lines, [&marks](qsizetype line) { return std::ranges::binary_search(marks, line); });
        return lines;
    };
    correction.lines = withoutMarks(m_heights.sharing(correction));
    std::vector<qsizetype> alike = withoutMarks(m_heights.sharingAgain(correction));
    if (choice == Latest) {
        const std::vector<qsizetype> before = m_heights.pointsBefore(correction);
        alike.insert(alike.begin(), before.begin(), before.end());
    }
    correction.add(askForWrong(alike, Alike));
}

/// Else what was right by two equal faults would be off.
void WrongReach::addControl(HeightCorrection &correction, Choice choice)
{
    const bool isOfSite = correction.of == MeasuredHeight::Antenna;
    std::vector<qsizetype> others
        = isOfSite ? m_heights.othersOfSiteFit(correction) : m_heights.othersOfFreeStation(correction);
    if (others.empty())
        return addUnlisted(correction);
    const auto take = [&others](const auto &belongs) {
        const auto first = std::stable_partition(others.begin(), others.end(), std::not_fn(belongs));
        const std::vector<qsizetype> taken(first, others.end());
        others.erase(first, others.end());
        return taken;
    };
    const auto isControl = [this](qsizetype line) { return m_heights.isOnControl(line); };
    const std::vector<qsizetype> control = take(isControl), backsights = take([this](qsizetype line) {
        return isRecord(m_lines[line], {"BK", "BR"});
    });
    std::vector<qsizetype> wrong = askForWrong(control, isOfSite ? SiteFit : FreeStation);
    const bool movesControl = !wrong.empty() || std::ranges::any_of(correction.lines, isControl);
    // Whoever has chosen one point of several, or all that came after, has left the others out.
    if (movesControl || choice == Several || choice == Latest) {
        const std::vector<qsizetype> alike = askForWrong(others, Alike);
        wrong.insert(wrong.end(), alike.begin(), alike.end());
    }
    if (wrong.empty())
        return;
    if (movesControl && (control.empty() || wrong.front() == control.front()))
        wrong.insert(wrong.end(), backsights.begin(), backsights.end());
    correction.of = isOfSite ? MeasuredHeight::Antenna : MeasuredHeight::Target;
    correction.add(wrong);
}

/// With the prism of the chosen shots, up to the last of these. A set-up that was told again has the distance of
/// before, and one on a free station that of a sight by which it was found.
std::vector<qsizetype> WrongReach::backsightsSince(
    qsizetype setup, const HeightCorrection &chosen, const ChosenPrisms &prisms) const
{
    constexpr int zenithField = 3; // of RS, and one before that of BR
    std::map<QString, bool> backsights; // by their readings
    QSet<QString> ofStations;
    std::vector<qsizetype> found;
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        const QString &record = m_lines[line];
        if (isRecord(record, "RS"))
            ofStations << record.section(u',', zenithField, zenithField + 1);
        if (!isRecord(record, {"BR", "RB"}) || !(numberIn(record, zenithField + 2) > 0)
            || ofStations.contains(record.section(u',', zenithField + 1, zenithField + 2)))
            continue;
        const bool isSince = line >= setup && line < chosen.lines.back() && prisms.isAlike(line, chosen.lines.front());
        if (backsights.try_emplace(record.section(u',', 1, zenithField + 2), isSince).first->second)
            found.push_back(line);
    }
    return found;
}

HeightCorrection WrongReach::ofPrism(HeightCorrection chosen, Choice choice)
{
    const ChosenPrisms prisms(m_lines);
    std::set<int> choices;
    for (const qsizetype line : chosen.lines)
        choices.insert(prisms.choiceOf(line));
    const auto isChosen = [&](qsizetype line) { return choices.contains(prisms.choiceOf(line)); };
    if (choice == AndLater) {
        chosen.lines = m_heights.sharing(chosen);
        std::erase_if(chosen.lines, std::not_fn(isChosen));
    }
    if (choice == OnePoint)
        return chosen;
    std::vector<qsizetype> unlisted = m_heights.unlistedBeside(chosen, m_points);
    std::erase_if(unlisted, std::not_fn(isChosen));
    chosen.add(askForWrong(unlisted, Alike));
    std::vector<qsizetype> others, control;
    for (qsizetype line = chosen.lines.front(); choice == AndLater && line < m_lines.size(); ++line)
        if (prisms.choiceOf(line) > 0 && !chosen.includes(line) && isChosen(line))
            others.push_back(line);
    chosen.add(askForWrong(others, Alike));
    const qsizetype first = chosen.lines.front(), last = chosen.lines.back();
    const std::vector<qsizetype> ofSetup = m_heights.at(first, MeasuredHeight::Instrument).lines; // from its sights on
    const qsizetype setup = ofSetup.empty() ? first : ofSetup.front();
    for (qsizetype line = setup; line < last; ++line)
        if (isRecord(m_lines[line], "RS") && !chosen.includes(line) && prisms.isAlike(line, first))
            control.push_back(line);
    chosen.add(askForWrong(control, FreeStation));
    chosen.add(askForWrong(backsightsSince(setup, chosen, prisms), Backsight));
    if (const auto sights = prisms.sightsOfStation(m_lines, first); sights && !chosen.includes(sights->toOrigin)
        && m_ask(Corner, {nameSince(m_lines, sights->toOrigin, sights->station())}))
        chosen.add(sights->toldAgain());
    return chosen;
}
