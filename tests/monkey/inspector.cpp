#include "inspector.h"

#include "program.h"
#include "support/screencheck.h"

void Inspector::report(const QString &finding)
{
    if (m_reported.contains(finding))
        return;
    m_reported += finding;
    std::puts(qPrintable(finding));
    std::fflush(stdout);
}

void Inspector::lookAt(Program &program, const QString &screen)
{
    CMainFrame &frame = program.app.frame();
    const QString name = QStringLiteral("%1-%2x%3").arg(screen).arg(frame.width()).arg(frame.height());
    if (m_seen.contains(name))
        return;
    m_seen += name;
    for (int depth = 0; depth < 4; ++depth)
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    const CXGDialog *page = frame.pages().top();
    for (const QString &problem : screencheck::problems(page ? *static_cast<const QWidget *>(page) : frame)) {
        if (!problem.startsWith("off the grid"))
            report(name + ": " + problem);
    }
    if (page && lacksHelp(*page))
        report(screen + ": no help page");
    if (const QString folder = qEnvironmentVariable("QUILLMARK_PICTURES"); !folder.isEmpty())
        frame.grab().save(folder + '/' + QString(name).replace('/', '-') + ".png");
}

void Inspector::checkPoints(Program &program, int seed)
{
    Workbench &bench = program.bench();
    if (!bench.project.isOpen())
        return;
    std::vector<Pnt> live;
    for (Pnt point; bench.points.NextPointRecord(point);)
        live.push_back(point);
    if (const auto failure = bench.project.Replay(ReplayMode::RecomputeAll))
        return report(QStringLiteral("seed %1: %2").arg(seed).arg(failure->text));
    for (const Pnt &point : live) {
        const Pnt now = bench.points.pointRecord(point.name).value_or(Pnt());
        if (now.IsNear(point, 0.005))
            continue;
        QFile::copy(bench.project.rawFile().fileName(), QStringLiteral("seed-%1.raw").arg(seed));
        return report(QString::asprintf("seed %d: point %s was %.4f %.4f %.4f, recomputed %.4f %.4f %.4f", seed,
            qPrintable(point.name), point.x, point.y, point.z, now.x, now.y, now.z));
    }
}
