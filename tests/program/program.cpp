#include "program.h"

#include "drawing/ndcmodel.h"
#include "project/ui/projectprogress.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/subjects/projecttools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/lists/foldertree.h"
#include "uikit/ui/lists/gridview.h"
#include "units/unitcodes.h"

#include <QLabel>
#include <QTest>

namespace {

DeviceFolders foldersIn(const QString &folder) { return deviceFolders({QString(), folder}); }

void answerTopPage(PageStack &pages, QObject &whileAlive)
{
    // A new timer each time, because a repeating one does not fire while a window that it has opened is shown.
    QTimer::singleShot(5, &whileAlive, [&] { answerTopPage(pages, whileAlive); });
    if (CXGDialog *page = pages.top()) {
        const bool isQuestion = qobject_cast<CPrompt *>(page) && page->cancelButton()->isVisible();
        (isQuestion || !page->okButton()->isVisible() ? page->cancelButton() : page->okButton())->click();
    }
}

/// Reports messages as failures and closes them. Nobody would answer them, and the test would wait for ever.
void failAtMessages(QObject &whileAlive)
{
    constexpr int timeToAnswerMs = 200; // gives a test the time to answer a message itself
    QTimer::singleShot(timeToAnswerMs, &whileAlive, [&whileAlive] {
        failAtMessages(whileAlive);
        PageStack *pages = PageStack::existing(nullptr);
        if (!pages || !pages->top())
            return;
        QStringList texts;
        for (const QLabel *label : pages->top()->findChildren<QLabel *>())
            texts << label->text();
        texts.removeAll(QString());
        ADD_FAILURE() << "The program ends with a message: " << qPrintable(texts.join(" | "));
        pages->cancelAll();
    });
}

/// Fails the test if records are read while a window is painted. In a large project that takes long.
void failAtWorkWhilePainting(const CQuillmarkDoc &project, QObject &whileAlive)
{
    QObject::connect(&project, &CQuillmarkDoc::progressed, &whileAlive,
        [] { EXPECT_FALSE(ProjectProgress::isPainting()) << "Records are read while a window is painted."; });
}

/// Checks that no second window appears. A part of a page that is shown before it has its place there would be a window
/// of its own for a moment, and take the keyboard focus from the frame.
class OneWindow : public QObject {
public:
    OneWindow(const QWidget &frame, QObject *parent) : QObject(parent), m_frame(frame)
    {
        qApp->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        const auto *widget = event->type() == QEvent::Show ? qobject_cast<QWidget *>(watched) : nullptr;
        const bool isBriefByNature = widget && (widget->windowFlags() & Qt::Popup) == Qt::Popup;
        EXPECT_TRUE(!widget || !widget->isWindow() || widget == &m_frame || isBriefByNature)
            << widget->metaObject()->className() << " is a window of its own";
        return false;
    }

private:
    const QWidget &m_frame;
};

} // namespace

bool lacksHelp(const CXGDialog &page)
{
    const bool isSheet = page.findChild<CXGHeader *>()->isHidden();
    return page.helpPage().isEmpty() && !isSheet && !dynamic_cast<const HelpPage *>(&page);
}

Program::Program() : app(foldersIn(m_home.path())) { show(); }

Program::Program(const QString &folder, Start start) : app(foldersIn(folder))
{
    show();
    if (start == WithStartWorkflow)
        QTimer::singleShot(0, &app, &CQuillmarkApp::RunStartWorkflow);
}

Program::~Program() { failAtMessages(m_end); }

void Program::show()
{
    failAtWorkWhilePainting(bench().project, m_end);
    new OneWindow(app.frame(), &m_end);
    app.frame().resize(480, 800);
    app.frame().show();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&app.frame()));
}

void Program::answerWhile(const std::function<void()> &work)
{
    QObject surveyor;
    answerTopPage(app.frame().pages(), surveyor);
    work();
    bench().model.redrawSwitch().set(true);
}

void Program::newProject(const QString &name, ProjectKind trial)
{
    const bool isAwkward = trial == ProjectKind::Awkward, hasBearings = trial == ProjectKind::Bearings;
    auto &defaults = bench().settings->defaults;
    defaults.lengthUnit = isAwkward ? unit::UsFoot : hasBearings ? unit::UsFootInches : unit::Metre;
    defaults.angleUnit = isAwkward ? unit::Gon : unit::Dms;
    defaults.angleDecimals = isAwkward ? 4 : 0;
    defaults.directionType = isAwkward ? SouthAzimuth : hasBearings ? QuadrantBearing : NorthAzimuth;
    defaults.scaleFactor = isAwkward ? 0.9996 : 1;
    answerWhile([&] { EXPECT_TRUE(NewProject(bench(), projectFolder(name))); });
}

void Program::openProject(const QString &name)
{
    const QString folder = projectFolder(name);
    answerWhile([&] { EXPECT_TRUE(OpenProject(bench(), folder)); });
}

void Program::addPoint(const QString &name, const PntXYZ &place, const QString &code)
{
    Pnt point(place);
    point.name = name;
    point.code = code;
    EXPECT_FALSE(bench().points.AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
    bench().view.ZoomExtents();
}

int Program::addFigure(const std::vector<std::pair<QString, int>> &namesAndKinds)
{
    Path path;
    for (const auto &[name, kind] : namesAndKinds)
        path.vertices.push_back({bench().points.pointRecord(name).value(), kind});
    const figure_rec *figure = bench().coding.figures().InsertFigure(path.toFigure());
    return figure ? figure->id : 0;
}

void Program::tapMap(const PntXYZ &place) { hand.tapMapNow(place); }

void Program::chooseFile(const QString &path)
{
    auto *browser = app.frame().findChild<CFileBrowseQM *>();
    ASSERT_TRUE(browser);
    browser->folders()->showFolder(QFileInfo(path).path());
    const QAbstractItemModel &files = *browser->files()->model();
    for (int row = 0; row < files.rowCount(); ++row) {
        if (files.index(row, 0).data().toString() == QFileInfo(path).fileName())
            browser->files()->selectRow(row);
    }
}

testing::AssertionResult Program::run()
{
    return hand.run() ? testing::AssertionSuccess() : testing::AssertionFailure() << hand.problem().toStdString();
}
