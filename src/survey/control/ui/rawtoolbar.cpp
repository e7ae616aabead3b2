#include "survey/control/ui/rawtoolbar.h"

#include "instrument/instruments.h"
#include "job/raw/recordline.h"
#include "job/raw/recordview.h"
#include "job/replay/rawreplay.h"
#include "mapview/ndcview.h"
#include "mapview/ui/ndccontrol.h"
#include "project/baserecords.h"
#include "project/editmark.h"
#include "project/projectsession.h"
#include "project/settings/unitchoice.h"
#include "project/ui/recomputednotice.h"
#include "shell/ui/tools/viewbars.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_app_ui.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "text_setup.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QBoxLayout>
#include <QKeyEvent>

namespace {

const QString recordSketch = QStringLiteral("rawdata");

bool isRecordOfHeights(const QString &record) { return isRecord(record, {"LS", "AH"}); }

/// Returns the heights in a record with their names, for surveyors who don't know the format.
QString describeHeights(const QString &record, const CSurveyUtility &units)
{
    const auto height = [&](int label, int field) {
        bool isNumber = false;
        const double value = fieldOf(record, field).toDouble(&isNumber);
        return CLoadStr(label) + u' '
            + (isNumber ? withSpacedUnits(units.FormatDistance(value, false, unit::Display)) : QStringLiteral("?"));
    };
    return isRecord(record, "LS")
        ? height(text::SetupInstrumentHeight, 1) + QStringLiteral(", ") + height(text::FieldTargetHeight, 2)
        : height(text::FieldAntennaHeight, 2);
}

} // namespace

CRawToolbar::CRawToolbar(CSetupManager &manager)
    : m_manager(manager),
      m_bench(manager.bench()),
      m_actions(new ButtonGrid(2)),
      m_answers(new ButtonGrid(2)),
      m_record(new RunningText),
      m_text(new CEditEx),
      m_grid(new GridView(&m_records)),
      m_preview(new CNDCControl(m_bench.model)),
      m_halves(new QBoxLayout(QBoxLayout::TopToBottom))
{
    SetTitle(CLoadStr(text::RawTitle));
    SetHelpPage(QStringLiteral("raw_file_editor.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetExtraButton(CLoadStr(text::RawRecompute), QStringLiteral("arrow-repeat"));
    SetDoneButton();
    setPrimaryButton(cancelButton());
    makeButtons();
    m_record->setMinimumHeight(Theme::smallestTarget); // so that the list doesn't move between long and short records
    m_text->Init(CEditEx::FromKeyPad);
    m_text->setAccessibleName(CLoadStr(text::RawRecord));
    m_text->setMaxLength(RawLines::longestLine);
    m_grid->setHeadingsShown(false);
    m_grid->setAlternatingRowColors(true);
    m_grid->setTextElideMode(Qt::ElideRight); // a record is read from its beginning
    m_preview->scene().include(m_preview->SegmentKey(), m_bench.model.SceneKey());
    m_preview->SetCamera(m_bench.map.GetCamera());
    auto *both = new QWidget;
    both->setLayout(m_halves);
    m_halves->setContentsMargins({});
    m_halves->addWidget(m_grid, 1);
    m_halves->addWidget(m_preview, 1);
    setContent({m_actions, m_answers, m_record, m_text, both}, both);
    setFirstField(m_grid);
    connect(m_text, &QLineEdit::textChanged, this, [this](const QString &record) {
        if (m_edit && isRecordOfHeights(record))
            m_record->setText(describeHeights(record, m_bench.units));
    });
    connect(m_grid, &GridView::rowSelected, this, &CRawToolbar::showSelected);
    connect(m_preview, &CNDCControl::mapRequested, this, [this] { ToolBar::of<CMapViewBar>(m_bench).Activate(); });
}

CRawToolbar::~CRawToolbar()
{
    m_grid->disconnect(this);
    m_bench.model.DeleteSketch(recordSketch);
    m_manager.DrawSetupGraphics();
    m_bench.map.UpdateSafe();
}

void CRawToolbar::AddComment(Workbench &bench)
{
    CPrompt box(CLoadStr(text::RawCommentCaption));
    box.SetOkButton(CLoadStr(text::AnswerAdd));
    box.SetHelpPage(QStringLiteral("Raw_File_Comment.htm"));
    if (box.PromptInput(CLoadStr(text::RawCommentQuestion)) == 1)
        bench.project.rawFile().WriteLine(box.input());
}

void CRawToolbar::makeButtons()
{
    const auto addAction = [this](int caption, const char *icon, RawEdit::Kind kind) {
        connect(m_actions->add(CLoadStr(caption), icon), &CBtn::clicked, this, [this, kind] { beginEdit(kind); });
    };
    addAction(text::RawEditRecord, "pencil", RawEdit::Replace);
    addAction(text::RawInsertHeights, "arrow-down-up", RawEdit::InsertHeights);
    addAction(text::RawInsertComment, "arrow-bar-up", RawEdit::InsertComment);
    addAction(text::RawAppendComment, "arrow-bar-down", RawEdit::AppendComment);
    m_actions->setLowScreenColumns(4);
    connect(m_answers->add(CLoadStr(text::RawApply), "check-lg"), &CBtn::clicked, this, &CRawToolbar::applyEdit);
    connect(m_answers->add(CLoadStr(text::RawDiscard), "x-lg"), &CBtn::clicked, this, &CRawToolbar::endEdit);
}

void CRawToolbar::OnInitDialog()
{
    showRecords();
    updateButtons();
}

void CRawToolbar::arrange()
{
    m_halves->setDirection(width() > height() ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    CXGDialog::arrange();
}

void CRawToolbar::updateButtons()
{
    const bool isEditing = m_edit.has_value();
    SetOkButton(CLoadStr(m_showsMap ? text::RawShowRecords : text::RawShowMap), m_showsMap ? "list-ul" : "map");
    m_preview->setVisible(m_showsMap);
    m_actions->setVisible(!m_showsMap && !isEditing);
    m_answers->setVisible(isEditing);
    m_record->setVisible(!m_showsMap && (!isEditing || isRecordOfHeights(m_text->text())));
    m_text->setVisible(isEditing);
    for (QWidget *piece : std::initializer_list<QWidget *>{m_grid, okButton(), cancelButton()})
        piece->setEnabled(!isEditing);
    extraButton()->setEnabled(!isEditing && hasEditMark(m_bench.project.place()));
    // Scrolls later, because the list needs its final size for that.
    QTimer::singleShot(0, this, [this] { m_grid->scrollTo(m_grid->currentIndex()); });
}

void CRawToolbar::OnOK()
{
    m_showsMap = !m_showsMap;
    updateButtons();
}

bool CRawToolbar::PreTranslateMessage(QKeyEvent *key)
{
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    if (!m_edit || key->type() != QEvent::KeyPress)
        return CXGDialog::PreTranslateMessage(key);
    if (key->key() == Qt::Key_Escape)
        endEdit();
    else if (isEnter && focusWidget() == m_text)
        applyEdit();
    else
        return CXGDialog::PreTranslateMessage(key);
    return true;
}

// ---- Showing a record

void CRawToolbar::showRecords(std::optional<qsizetype> selected)
{
    readRecords();
    m_grid->selectRow(int(selected.value_or(m_records.size() - 1)));
}

void CRawToolbar::readRecords()
{
    if (const auto failure = m_records.read(m_bench.project.rawFile()))
        CPrompt(title()).ShowMessage(failure->text);
}

void CRawToolbar::showSelected()
{
    if (m_edit)
        return;
    const int row = m_grid->selectedRow();
    const QString record = m_records.record(row);
    m_record->setText(record);
    SetSubtitle(row < 0 ? QString() : CLoadStr(text::RawLineOf).arg(row + 1).arg(m_records.size()));
    drawRecord(record, m_records.recordAbove(row, QLatin1String("BK")));
    m_bench.map.UpdateSafe();
    m_preview->Redraw();
}

void CRawToolbar::drawRecord(const QString &record, const QString &setupRecord)
{
    RecordView view = ViewRecord(record, setupRecord, m_bench.points, m_bench.units);
    if (!view.occupied && !view.foresight && !view.traverseForesight)
        view = ViewRecord(setupRecord, {}, m_bench.points, m_bench.units);
    COrientate orientation(&m_bench.points);
    if (view.backsight || isDefined(view.backsightAzimuth))
        orientation.SetOccupiedPoint(view.occupied.value_or(Pnt()).name);
    orientation.SetBacksightPoint(view.backsight.value_or(Pnt()).name);
    orientation.backsightAzimuth = view.backsightAzimuth;
    m_manager.DrawSetupGraphics(&orientation);

    using scene::LinePattern;
    const scene::Key sketch = m_bench.model.OpenSketch(recordSketch);
    std::optional<Pnt> centre = view.occupied;
    for (const auto &[point, pattern] :
        {std::pair{view.foresight, LinePattern::Solid}, {view.traverseForesight, LinePattern::Dashed}}) {
        if (!point || !crds_xyDefined(*point))
            continue;
        m_bench.model.MarkPosition(sketch, *point, Mark::Observed);
        if (view.occupied)
            m_bench.model.InsertSketchLine(sketch, *view.occupied, *point, {.pattern = pattern});
        centre = point;
    }
    if (centre && crds_xyDefined(*centre)) {
        m_bench.map.ZoomToPoint(*centre, false);
        m_preview->PanCamera(centre->x, centre->y);
    }
}

// ---- Changing the file

void CRawToolbar::beginEdit(RawEdit::Kind kind)
{
    RawEdit edit{kind, kind == RawEdit::AppendComment ? m_records.size() : m_grid->selectedRow()};
    if (edit.line < 0)
        return;
    if (kind == RawEdit::InsertHeights && isRecordOfHeights(m_records.record(edit.line)))
        edit.kind = kind = RawEdit::Replace; // a record of heights inserted above this one would have no effect
    if (kind == RawEdit::Replace) {
        edit.text = m_records.record(edit.line);
        if (!isEditableRecord(edit.text))
            PassingNotice::showText(CLoadStr(text::RawWithoutBearing), PassingNotice::Caution);
    } else if (kind == RawEdit::InsertHeights) {
        const QString heights = m_records.recordAbove(edit.line, QLatin1String("LS"));
        edit.text = heights.isEmpty() ? QStringLiteral("LS,HI0.000,HR0.000") : heights;
    }
    m_edit = edit;
    m_text->setText(edit.text);
    updateButtons();
    m_text->setFocus();
}

void CRawToolbar::applyEdit()
{
    RawEdit edit = *m_edit;
    edit.text = m_text->text();
    if (!isReadableRecord(edit.record()))
        return CPrompt(title()).ShowMessage(CLoadStr(text::RawUnreadable));
    if (isRecord(edit.record(), "MO") && !isDefined(scaleFactorFrom(fieldOf(edit.record(), 3))))
        return CPrompt(title()).ShowMessage(CLoadStr(text::ScaleFactorWrong));
    if (CPrompt(title()).confirmAction(
            CLoadStr(text::RawAskChange).arg(edit.line + 1), text::AnswerChange, text::AnswerCancel)) {
        if (const auto failure = write(edit))
            return CPrompt(title()).ShowMessage(failure->text);
        showRecords(edit.kind == RawEdit::AppendComment ? m_records.size() : edit.line + 1);
    }
    endEdit();
}

/// Writes the change to the file. A corrected base is recorded anew at the end, because its old record says what the
/// rovers received.
std::optional<Failure> CRawToolbar::write(const RawEdit &edit)
{
    CQuillmarkDoc &project = m_bench.project;
    BaseRecords bases(project);
    std::optional<RecordedBase> word;
    if (edit.kind == RawEdit::Replace)
        if (auto failure = bases.readCorrection(edit.line + 1, edit.record(), word))
            return failure;
    if (word) {
        showRecomputed(project, title(), bases.record(*word));
        return std::nullopt;
    }
    QStringList lines; // more may have been stored since the page has opened
    if (auto failure = readRawLines(project.rawFile(), lines))
        return failure;
    const RecordEdits edits = editsOf(lines, edit);
    if (!edit.changesPoints())
        return project.rawFile().BackupFile(edits.appliedTo(lines));
    auto failure = project.edit(edits);
    return failure ? failure : project.Replay(ReplayMode::RestoreState); // the next shots need the set-up as it is now
}

void CRawToolbar::endEdit()
{
    m_edit.reset();
    updateButtons();
    showSelected();
    m_grid->setFocus();
}

/// Recomputes the points after a change. Otherwise the surveyor would go on with the uncorrected ones.
void CRawToolbar::OnCancel()
{
    if (hasEditMark(m_bench.project.place()))
        recompute();
    CXGDialog::OnCancel();
}

void CRawToolbar::recompute()
{
    const QString nextName = m_bench.project.nextPointId().GetNextPointIdString();
    const auto failure = m_bench.project.recompute();
    m_bench.project.nextPointId().SetNextPointIdText(nextName);
    showRecomputed(m_bench.project, title(), failure);
    emit m_manager.instruments().changed();
    updateButtons();
    showSelected();
}
