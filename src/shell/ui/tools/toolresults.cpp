#include "shell/ui/tools/toolresults.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "points/ui/editpoints.h"
#include "project/cogohistory.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_app_ui.h"
#include "text_setup.h"
#include "text_shell.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"

#include <QPlainTextEdit>
#include <QRegularExpression>

namespace {

QString endOf(const QString &whole)
{
    constexpr qsizetype longest = 64512;
    return whole.size() <= longest ? whole : CLoadStr(text::ResultsBeginningLeftOut) + u'\n' + whole.right(longest);
}

/// Replaces the blank between the letter and the number of a coordinate, so that a long line is not wrapped between
/// them.
QString withNonBreakingLabels(QString results)
{
    static const QRegularExpression letterAndNumber(QStringLiteral("\\b(\\p{Lu}) (?=-?\\d)"));
    return results.replace(letterAndNumber, QStringLiteral("\\1\u00A0"));
}

std::optional<QString> storeNew(
    Workbench &bench, const PntXYZ &place, const PointOrigin &origin, const QString &subtitle = {})
{
    Pnt point(place);
    CDlgEditPnts dialog(bench.pointContext, &bench.frame);
    dialog.SetSubtitle(subtitle);
    if (dialog.DoModal(point, origin) != CXGDialog::Ok)
        return std::nullopt;
    return dialog.lastStoredName();
}

} // namespace

/// Shows a text that grows at its end, so the page opens there. Of a very long text, only the end is shown.
class CDlgResults : public TextPage {
public:
    CDlgResults(const QString &title, const QString &text, QWidget *parent)
        : TextPage(title, withNonBreakingLabels(endOf(text)), parent)
    {
        wrapLines();
        auto *view = static_cast<QPlainTextEdit *>(content());
        // The view knows its height only once it is shown.
        QTimer::singleShot(0, view, [view] {
            view->moveCursor(QTextCursor::End);
            view->moveCursor(QTextCursor::StartOfLine);
        });
    }
};

std::optional<QString> storeComputedPoint(Workbench &bench, const PntXYZ &place, const QStringList &computedFrom)
{
    const auto gaveElevation = [&](const QString &name) {
        const auto point = bench.points.pointRecord(name);
        return isDefined(place.z) && point && point->z == place.z;
    };
    const auto giver = std::ranges::find_if(computedFrom, gaveElevation);
    return storeNew(bench, place, PointOrigin::computed(computedFrom),
        giver == computedFrom.end() ? QString() : CLoadStr(text::ComputedElevationOf).arg(*giver));
}

void showStoredNotice(const QStringList &points, bool withLine)
{
    PassingNotice::showText(points.isEmpty() ? CLoadStr(withLine ? text::OnlyLineStored : text::NoPointsStored)
                                             : CLoadStr(text::PointsStored).arg(namedPoints(points)));
}

std::optional<QString> storeDesignPoint(Workbench &bench, const QString &name, const QString &title)
{
    const auto found = dynamic_cast<const CgPointQM *>(
        bench.project.isOpen() ? bench.project.design().FindDesignPoint(name) : nullptr);
    if (!found || bench.points.PointExists(name)
        || !CPrompt(title).confirmAction(
            CLoadStr(text::StoreDesignPointQuestion), text::AnswerStore, text::AnswerCancel))
        return std::nullopt;
    Pnt point = found->NewPnt();
    point.id = 0; // not stored yet
    CDlgEditPnts dialog(bench.pointContext, &bench.frame);
    const bool isStored = dialog.DoModal(point, PointOrigin::designed(EnumSurveyRoleType::userEnteredPoint),
                              PointEntry::KeepsNameAndCode)
        == CXGDialog::Ok;
    return isStored ? std::optional(dialog.lastStoredName()) : std::nullopt;
}

std::optional<QString> projectPointOf(Workbench &bench, const MapPick &pick, const QString &title)
{
    if (pick.kind != MapPick::Point)
        return std::nullopt;
    if (pick.origin == MapPick::Project)
        return pick.point.name;
    if (const QString &name = pick.point.name;
        pick.origin == MapPick::Design && !name.isEmpty() && !bench.points.PointExists(name))
        return storeDesignPoint(bench, name, title);
    const int question
        = pick.origin == MapPick::Design ? text::StoreDesignPointQuestion : text::StoreDrawingPointQuestion;
    if (!CPrompt(title).confirmAction(CLoadStr(question), text::AnswerStore, text::AnswerCancel))
        return std::nullopt;
    return storeNew(bench, pick.point, PointOrigin::designed(EnumSurveyRoleType::userEnteredPoint));
}

void AppendCogoHistory(Workbench &bench, const QString &report)
{
    if (const auto failure = AppendCogoHistory(bench.project.place(), report))
        CPrompt(CLoadStr(text::HistoryTitle)).ShowMessage(failure->text);
}

bool ShowCogoHistory(Workbench &bench, const QString &title, const QString &next)
{
    const QString history = readCogoHistory(bench.project.place());
    CDlgResults page(title.isEmpty() ? CLoadStr(text::HistoryTitle) : title,
        history.isEmpty() ? CLoadStr(text::NoHistory) : history, &bench.frame);
    page.SetHelpPage("COGO_History.htm");
    if (!history.isEmpty())
        page.SetSubtitle(cogoHistoryFile(bench.project.place()));
    if (!next.isEmpty())
        page.addButton(next, QStringLiteral("check2-circle"), CXGDialog::Extra);
    constexpr int exportIt = CXGDialog::Extra + 1;
    if (!history.isEmpty() && bench.menu.isOffered(MenuId::ExportHistory))
        page.addButton(CLoadStr(text::ExportHistoryButton), QStringLiteral("box-arrow-up"), exportIt);
    QObject::connect(&page, &CXGDialog::commandGiven, [&](int command) {
        command == exportIt ? bench.menu.runEntry(MenuId::ExportHistory) : page.EndDialog(command);
    });
    return page.DoModal() == CXGDialog::Extra;
}
