// Works in a project like two busy people until it is killed: project_worker PROJECT_FOLDER SEED
//
// Before each change it says on its output what the change means ("b" and the points that will then be there or gone),
// and after the project accepted it "d". The words come from a list that it keeps by itself, not from the project.
#include "silentsurveyor.h"

#include <cmath>
#include <cstdio>
#include <deque>
#include <map>
#include <random>

namespace {

struct Place {
    double x = 0, y = 0, z = 0;
};

using Effect = std::map<QString, std::optional<Place>>; // nothing: the point is gone

class Worker {
public:
    Worker(CQuillmarkDoc &project, unsigned seed) : m_project(project), m_random(seed)
    {
        for (const CgPoint *point : project.points().collection()->points())
            m_points[point->getName()] = {point->getEasting(), point->getNorthing(), point->getElevation()};
    }

    bool step()
    {
        const unsigned kind = m_random() % 100;
        if (m_points.size() < 20 || kind < 55)
            return store();
        return kind < 65 ? import() : kind < 78 ? replace() : kind < 86 ? rename() : kind < 93 ? remove() : undo();
    }

private:
    bool done(const std::optional<Failure> &failure, const Effect &effect)
    {
        if (failure) {
            std::printf("f %s\n", qPrintable(failure->text));
            return false;
        }
        std::puts("d");
        std::fflush(stdout);
        for (const auto &[name, place] : effect) {
            if (place)
                m_points[name] = *place;
            else
                m_points.erase(name);
        }
        return true;
    }

    void announce(const Effect &effect)
    {
        std::printf("b");
        for (const auto &[name, place] : effect) {
            if (place)
                std::printf(" %s=%.4f,%.4f,%.4f", qPrintable(name), place->x, place->y, place->z);
            else
                std::printf(" %s=", qPrintable(name));
        }
        std::puts("");
        std::fflush(stdout);
    }

    // Along lines and arcs, as kerbs and walls are measured.
    Place next()
    {
        const double angle = m_count * 0.05, radius = m_count / 50 % 2 ? 40 : 500;
        ++m_count;
        const auto rounded = [](double value) { return std::round(value * 10000) / 10000; };
        return {
            rounded(1000 + radius * std::cos(angle)), rounded(5000 + radius * std::sin(angle)), rounded(100 + angle)};
    }

    static PointToStore toStore(const QString &name, const Place &place, bool replaces)
    {
        PointToStore point{.replace = replaces, .role = EnumSurveyRoleType::measured};
        point.record = Pnt(place.x, place.y, place.z);
        point.record.name = name;
        point.record.code = "KERB";
        return point;
    }

    QString newName()
    {
        QString name = QStringLiteral("1");
        if (!m_points.empty())
            name = QString::number(m_lastNumber + 1);
        while (m_points.count(name))
            name = QString::number(++m_lastNumber + 1);
        ++m_lastNumber;
        return name;
    }

    QString anyName()
    {
        auto at = m_points.begin();
        std::advance(at, m_random() % m_points.size());
        return at->first;
    }

    void remember(const QString &name)
    {
        const auto present = m_points.find(name);
        m_undo.push_front({name, present == m_points.end() ? std::nullopt : std::optional(present->second)});
        m_undo.resize(std::min<std::size_t>(m_undo.size(), 10));
    }

    bool store()
    {
        const QString name = newName();
        const Effect effect{{name, next()}};
        announce(effect);
        remember(name);
        return done(m_project.points().AddOrReplacePoint(toStore(name, *effect.begin()->second, false)), effect);
    }

    bool import()
    {
        Effect effect;
        std::vector<PointToStore> points;
        for (int i = 0; i < 40; ++i) {
            const QString name = newName();
            effect[name] = next();
            points.push_back(toStore(name, *effect[name], false));
            points.back().addToRecent = false;
        }
        announce(effect);
        return done(m_project.points().AddOrReplacePoints(points), effect);
    }

    bool replace()
    {
        const QString name = anyName();
        const Effect effect{{name, next()}};
        announce(effect);
        remember(name);
        return done(m_project.points().AddOrReplacePoint(toStore(name, *effect.begin()->second, true)), effect);
    }

    bool rename()
    {
        const QString from = anyName(), to = newName();
        const Effect effect{{from, std::nullopt}, {to, m_points[from]}};
        announce(effect);
        for (auto &[name, before] : m_undo) {
            if (name == from)
                name = to;
        }
        return done(m_project.points().RenamePoint(from, to), effect);
    }

    bool remove()
    {
        const QString name = anyName();
        const Effect effect{{name, std::nullopt}};
        announce(effect);
        return done(
            m_project.points().DeletePoint(name, false) ? std::nullopt : std::optional(Failure{"not deleted"}), effect);
    }

    bool undo()
    {
        if (m_undo.empty())
            return store();
        const auto [name, before] = m_undo.front();
        m_undo.pop_front();
        Effect effect;
        if (m_points.count(name))
            effect[name] = before;
        announce(effect);
        m_project.points().UndoLastPoint();
        return done(std::nullopt, effect);
    }

    CQuillmarkDoc &m_project;
    std::mt19937 m_random;
    std::map<QString, Place> m_points;
    std::deque<std::pair<QString, std::optional<Place>>> m_undo;
    int m_count = 0;
    int m_lastNumber = 0;
};

} // namespace

int main(int argumentCount, char **arguments)
{
    if (argumentCount < 3)
        return 2;
    const QString folder = QString::fromLocal8Bit(arguments[1]);
    ProgramSettings settings;
    SilentSurveyor surveyor;
    CQuillmarkDoc project(settings, folder + "_settings.ini", surveyor);
    if (!project.OnOpenDocument(folder))
        return 3;
    Worker worker(project, static_cast<unsigned>(std::atoi(arguments[2])));
    std::puts("r");
    std::fflush(stdout);
    while (worker.step()) {
    }
    return 4;
}
