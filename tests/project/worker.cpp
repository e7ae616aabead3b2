// Changes a project without pause until it is killed: project_worker PROJECT_FOLDER SEED [POINTS]
//
// Before each change, it prints what the change means: "b", the points that will then exist or be gone, and the pieces
// of line work with + and -. After the project has accepted the change, it prints "d". It takes these words from a list
// of its own, not from the project. With POINTS, it ends normally when the project has that many.
#include "drawing/ndcmodel.h"
#include "linework.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "silentsurveyor.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <deque>
#include <map>
#include <random>

namespace {

struct Place {
    double x = 0, y = 0, z = 0;
};

using Effect = std::map<QString, std::optional<Place>>; // nullopt: the point is gone

class Worker {
public:
    Worker(CQuillmarkDoc &project, ProjectCoding &coding, unsigned seed)
        : m_project(project),
          m_coding(coding),
          m_random(seed),
          m_lines(lineWorkOf(coding.figures()))
    {
        for (const CgPoint *point : project.points().collection()->points())
            m_points[point->getName()] = {point->getEasting(), point->getNorthing(), point->getElevation()};
    }

    std::size_t pointCount() const { return m_points.size(); }

    bool step()
    {
        const unsigned kind = m_random() % 100;
        if (m_points.size() < 20 || kind < 65)
            return store();
        m_end.clear(); // after any other change, the next point begins another line
        m_middle.clear();
        return kind < 72 ? import() : kind < 82 ? replace() : kind < 88 ? rename() : kind < 95 ? remove() : undo();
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
        m_lines = m_nextLines;
        for (const auto &[name, place] : effect) {
            if (place)
                m_points[name] = *place;
            else
                m_points.erase(name);
        }
        return true;
    }

    void announce(const Effect &effect) { announce(effect, m_lines); }

    void announce(const Effect &effect, const LineWork &lines)
    {
        m_nextLines = lines;
        m_deleted.reset();
        m_hasReplaced = false;
        std::printf("b");
        for (const auto &[name, place] : effect) {
            if (place)
                std::printf(" %s=%.4f,%.4f,%.4f", qPrintable(name), place->x, place->y, place->z);
            else
                std::printf(" %s=", qPrintable(name));
        }
        std::vector<std::string> gone, come;
        std::set_difference(m_lines.begin(), m_lines.end(), lines.begin(), lines.end(), std::back_inserter(gone));
        std::set_difference(lines.begin(), lines.end(), m_lines.begin(), m_lines.end(), std::back_inserter(come));
        for (const std::string &line : gone)
            std::printf(" -%s", line.c_str());
        for (const std::string &line : come)
            std::printf(" +%s", line.c_str());
        std::puts("");
        std::fflush(stdout);
    }

    /// Returns the line work after this point was deleted, or renamed to `newName`.
    LineWork without(const QString &name, const QString &newName = {})
    {
        LineWork left;
        const bool isTip = name == m_tip;
        if (isTip)
            m_tip = newName;
        for (const std::string &line : m_lines) {
            QStringList points = QString::fromStdString(line).split(u'-');
            bool has = false;
            for (QString &point : points) {
                const bool isMiddle = point.startsWith(u'(');
                if (point.mid(isMiddle) != name)
                    continue;
                has = true;
                point = (isMiddle ? QStringLiteral("(") : QString()) + newName;
            }
            if (isTip && has && newName.isEmpty()) { // the line ends at the point before it again
                points.removeLast();
                m_tip = points.last().mid(points.last().startsWith(u'('));
                has = points.size() < 2;
            }
            if (!has || !newName.isEmpty())
                left.insert(points.join(u'-').toStdString());
        }
        return left;
    }

    // Returns the next position. They lie along lines and arcs, as kerbs and walls are measured.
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
        Pnt point(place.x, place.y, place.z);
        point.name = name;
        point.code = "KERB";
        return {.record = point, .origin = PointOrigin::measured(PointOrigin::OnGround), .replace = replaces};
    }

    /// If the project has a feature library, gives the next measured point one of two features, with its easting as the
    /// value.
    void describe(const QString &name, const Place &place)
    {
        CFeatureDB &library = m_coding.attributes();
        if (!library.isLoaded())
            return;
        library.SetSelectedFeature({m_count % 2, {QString::number(place.x, 'f', 4)}});
        library.PrepareAttributes(name);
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

    // Stores the next point of a kerb: the end of a straight piece, or the middle of an arc, which the point after it
    // ends.
    bool store()
    {
        const QString name = newName();
        const Effect effect{{name, next()}};
        const std::string point = name.toStdString();
        LineWork lines = m_lines;
        const bool beginsArc = !m_end.empty() && m_middle.empty() && m_random() % 5 == 0;
        if (!m_middle.empty()) {
            lines.erase(lines.find(m_end + "-(" + m_middle));
            lines.insert(m_end + "-(" + m_middle + '-' + point);
        } else if (!m_end.empty()) {
            lines.insert(m_end + (beginsArc ? "-(" : "-") + point);
        }
        announce(effect, lines);
        remember(name);
        TopoState &topo = m_coding.topo();
        if (m_end.empty()) {
            topo.SelectFigure(nullptr);
            topo.SetSelectionMode(DrawLine);
        }
        if (beginsArc)
            topo.SetSelectionMode(DrawArcThrough);
        m_tip = name;
        m_middle = beginsArc ? point : std::string();
        if (!beginsArc)
            m_end = point;
        describe(name, *effect.begin()->second);
        PointToStore corner = toStore(name, *effect.begin()->second, false);
        corner.line = topo.joinWith(topo.code());
        return done(m_coding.store(corner), effect);
    }

    bool import()
    {
        Effect effect;
        std::vector<PointToStore> points;
        for (int i = 0; i < 40; ++i) {
            const QString name = newName();
            effect[name] = next();
            points.push_back(toStore(name, *effect[name], false));
            points.back().origin = PointOrigin::imported(EnumSurveyRoleType::measured);
            points.back().record.code = "IMPORTED";
        }
        announce(effect);
        return done(m_project.points().AddOrReplacePoints(points), effect);
    }

    bool replace()
    {
        const QString name = anyName();
        const Effect effect{{name, next()}};
        announce(effect);
        m_hasReplaced = true;
        remember(name);
        describe(name, *effect.begin()->second);
        return done(m_project.points().AddOrReplacePoint(toStore(name, *effect.begin()->second, true)), effect);
    }

    bool rename()
    {
        const QString from = anyName(), to = newName();
        const Effect effect{{from, std::nullopt}, {to, m_points[from]}};
        announce(effect, without(from, to));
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
        const Deleted deleted{{{name, m_points[name]}}, m_lines, m_tip};
        announce(effect, without(name));
        m_deleted = deleted;
        std::erase_if(m_undo, [&name](const auto &step) { return step.first == name; });
        return done(
            m_project.points().DeletePoint(name, false) ? std::nullopt : std::optional(Failure{"not deleted"}), effect);
    }

    bool undo()
    {
        if (const auto deleted = m_deleted) {
            announce(deleted->back, deleted->lines);
            m_tip = deleted->tip;
            m_project.points().UndoLastPoint();
            return done(std::nullopt, deleted->back);
        }
        // A replaced point can only be restored at once.
        if (m_undo.empty() || (m_undo.front().second && !m_hasReplaced))
            return store();
        const auto [name, before] = m_undo.front();
        m_undo.pop_front();
        Effect effect;
        if (m_points.count(name))
            effect[name] = before;
        m_tip = name; // as when it was measured
        announce(effect, before || !m_points.count(name) ? m_lines : without(name));
        m_project.points().UndoLastPoint();
        return done(std::nullopt, effect);
    }

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    std::mt19937 m_random;
    LineWork m_lines;
    LineWork m_nextLines; // after the change in progress
    struct Deleted {
        Effect back;
        LineWork lines;
        QString tip;
    };
    std::optional<Deleted> m_deleted; // what the last change has deleted
    bool m_hasReplaced = false; // whether the last change has replaced a point
    std::string m_end; // end of the line that is being measured
    std::string m_middle; // middle of its last arc, while that has no end
    QString m_tip; // its last point, which is kept during other changes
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
    NDCModel map;
    CQuillmarkDoc project(settings, folder + "_settings.ini", surveyor);
    ProjectCoding coding(project, map, surveyor);
    project.design().setScene(&map.scene());
    if (!(QFileInfo::exists(folder) ? project.OnOpenDocument(folder) : project.CreateProject(folder)))
        return 3;
    Worker worker(project, coding, static_cast<unsigned>(std::atoi(arguments[2])));
    const std::size_t enough = argumentCount > 3 ? static_cast<std::size_t>(std::atoi(arguments[3])) : 0;
    std::puts("r");
    std::fflush(stdout);
    while (worker.step()) {
        if (enough > 0 && worker.pointCount() >= enough)
            return 0;
    }
    return 4;
}
