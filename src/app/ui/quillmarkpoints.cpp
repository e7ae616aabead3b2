#include "app/ui/quillmarkapp.h"

#include "coding/ui/topotoolbar.h"
#include "exchange/ui/exportxyzpage.h"
#include "exchange/ui/importxyz.h"
#include "job/raw/projectpositionconverter.h"
#include "job/ui/editpoints.h"
#include "job/ui/pointdatabase.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/selectpointbar.h"
#include "text_app_ui.h"
#include "uikit/ui/controls/editex.h"

// The windows of points, and what they need of the rest of the program.

void CQuillmarkApp::buildPointTools()
{
    const auto &program = m_settings.program;
    m_desk = std::make_unique<PointDesk>(PointDesk{m_document->job(), points(), m_document->nextPointId()});
    m_desk->names = {program.alphaNumericIds, program.pointIdRangeMin, program.pointIdRangeMax};
    m_desk->asksForNewCodes = program.promptNewDesc;
    m_desk->folder = program.projectsFolder;
    m_desk->tools.showOnMap = [this](const QStringList &names) {
        if (const auto point = names.isEmpty() ? std::nullopt : points().pointRecord(names.first()))
            m_map->ZoomToPoint(*point, true);
    };
    m_desk->tools.listClosed = [this] { m_menu->toolEnded(); };
    m_desk->tools.allowLetters = [this] {
        m_settings.program.alphaNumericIds = m_desk->names.allowsLetters = true;
        points().setAlphaNumericIds(true);
        SaveSettings();
    };
    buildCodeTools();
    m_desk->tools.positions = [this]() -> std::unique_ptr<PositionConverter> {
        return m_positions.Converter() ? std::make_unique<ProjectPositionConverter>(m_coordSys->positions()) : nullptr;
    };
}

/// Typed points get codes and join figures as measured ones do.
void CQuillmarkApp::buildCodeTools()
{
    PointTools &tools = m_desk->tools;
    CEdFcfDoc &codes = m_coding->codes();
    CFigures &figures = m_coding->figures();
    TopoState &topo = m_coding->topo();
    tools.codes = [&codes] { return codes.codes().mid(1); }; // without the one that stands for no code
    tools.isCode = [&codes](const QString &code) { return codes.hasFeature(code); };
    tools.addCode = [this](const QString &code) { return addCode(code); };
    tools.chooseCode = [this, &codes](const QString &code) { return ::chooseCode(codes, code, m_frame.get()); };
    tools.zoneOfCode = [&codes](const QString &code) { return codes.featureOf(code).zoneNumber; };
    tools.figureCommand = [&topo] { return topo.selectionMode(); };
    tools.setFigureCommand = [&topo](int command) { topo.SetSelectionMode(command); };
    tools.canEndArc = [&topo] { return topo.canDrawArc(); };
    tools.joinFigure = [&codes, &figures](const Pnt &point, int command) {
        const figure_rec *figure = figures.activeFigure();
        figures.JoinWhenStored(command == NoLineCommand ? FigureJoin()
                                                        : FigureJoin{.point = point.name,
                                                            .command = command,
                                                            .feature = &codes.featureOf(point.code),
                                                            .figure = figure ? figure->id : 0});
    };
}

/// Into the project's code list. False: the surveyor was told why not.
bool CQuillmarkApp::addCode(const QString &code)
{
    AutomapCollectionQM &list = m_coding->codes().automap();
    AutomapObjectQM *added = list.AddCode(code);
    if (!added) {
        m_questions.tell(CLoadStr(text::NextCode), CLoadStr(text::CodeNotAllowed).arg(code));
        return false;
    }
    added->LoadFromCode();
    if (const auto failure = list.SaveCodeList()) {
        list.RemoveCode(code);
        m_questions.tell(CLoadStr(text::NextCode), failure->text);
        return false;
    }
    return true;
}

void CQuillmarkApp::KeyInPoints()
{
    const bool wasEmpty = points().GetCount() == 0;
    CDlgEditPnts(*m_desk, m_frame.get()).StoreManualPoint();
    // The first points of a project may lie anywhere.
    if (wasEmpty && points().GetCount() > 0)
        m_view->ZoomExtents();
}

void CQuillmarkApp::EditPoint(const QString &name)
{
    const CgPointQM *point = points().FindPoint(name);
    if (!point)
        return;
    Pnt record = point->NewPnt();
    CDlgEditPnts dialog(*m_desk, m_frame.get());
    dialog.isNewPoint = false;
    dialog.DoModal(record, 0);
}

void CQuillmarkApp::ShowDatabase()
{
    if (!m_database)
        m_database = std::make_unique<CCgPointDBFDlg>(*m_desk, m_frame.get());
    m_database->ShowDatabase(CCgPointDBFDlg::Manage);
    m_database->ShowModeless();
}

void CQuillmarkApp::ImportCoordinates()
{
    CDlgImportXYZ(*m_desk, m_frame.get()).DoModal();
    m_view->ZoomExtents();
}

void CQuillmarkApp::ExportCoordinates()
{
    CDlgExportXYZ page(*m_desk, m_frame.get());
    page.proposeFile(m_document->place().file(".txt"));
    page.DoModal();
}

bool CQuillmarkApp::StartPointList(const QString &title, const QString &text, int, CEditEx *edit)
{
    m_pointBar->start(title, text, [edit = QPointer<CEditEx>(edit), text](const std::optional<QString> &name) {
        if (edit)
            edit->ModeReturn(name.value_or(text), undefined);
    });
    return true;
}

std::optional<QString> CQuillmarkApp::ChoosePointName()
{
    CCgPointDBFDlg list(*m_desk, m_frame.get());
    if (list.DoModalInMode(CCgPointDBFDlg::Pick) != CXGDialog::Ok || list.pickedPoint().isEmpty())
        return std::nullopt;
    return list.pickedPoint();
}

std::optional<QString> CQuillmarkApp::EnterNewPoint(const QString &name)
{
    CDlgEditPnts dialog(*m_desk, m_frame.get());
    Pnt point;
    point.name = name;
    if (dialog.DoModal(point, PointEntry::UserEntered) != CXGDialog::Ok)
        return std::nullopt;
    return dialog.lastStoredName();
}

int CQuillmarkApp::GetFetchWays() const
{
    return CEditEx::FromKeyPad | CEditEx::FromKeyPadOnLeft | CEditEx::SeedPoint | CEditEx::FromPointList
        | CEditEx::FromDatabase | CEditEx::NewPoint;
}
