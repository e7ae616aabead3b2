#include "survey/control/ui/rawtoolbar.h"

#include "coding/ui/featuredlg.h"
#include "corrections/recordline.h"
#include "job/raw/recordview.h"
#include "job/replay/rawreplay.h"
#include "mapview/ndcview.h"
#include "mapview/ui/ndccontrol.h"
#include "points/ui/pointdesk.h"
#include "points/ui/storedialogs.h"
#include "project/baserecords.h"
#include "project/editmark.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "project/settings/unitchoice.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/tools/viewbars.h"
#include "survey/control/heightcorrection.h"
#include "survey/control/ui/corrections.h"
#include "survey/control/ui/measuredheightdlg.h"
#include "survey/control/ui/stackedpage.h"
#include "survey/setup/ui/alikevalues.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_app_ui.h"
#include "text_control.h"
#include "text_job.h"
#include "text_job_ui.h"
#include "text_setup.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/runningtext.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QBoxLayout>
#include <QKeyEvent>

#include <numeric>

namespace {

const QString recordSketch = QStringLiteral("rawdata");

bool isRecordOfHeights(const QString &record) { return isRecord(record, {"LS", "AH"}); }

/// What its numbers are, for who does not know the records.
QString tellHeights(const QString &record, const CSurveyUtility &units)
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
    SetCancelButton(CLoadStr(text::ControlDone));
    makeButtons();
    m_record->setMinimumHeight(Theme::smallestTarget); // the list stays in place from record to record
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
    setContent(stackedPage({m_actions, m_answers, m_record, m_text}, both));
    setFirstField(m_grid);
    connect(m_text, &QLineEdit::textChanged, this, [this](const QString &record) {
        if (m_edit && isRecordOfHeights(record))
            m_record->setText(tellHeights(record, m_bench.units));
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
    connect(m_actions->add(CLoadStr(text::RawInsertHeights), QStringLiteral("arrow-down-up")), &CBtn::clicked, this,
        &CRawToolbar::correctHeights);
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
    // Only once the list has its size does it know how far to scroll.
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
        m_bench.questions.tell(title(), failure->text);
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

/// Where a measurement is chosen, its heights have fields. The record that has them is for who knows it.
void CRawToolbar::correctHeights()
{
    const int row = m_grid->selectedRow();
    RawFiles files;
    if (row < 0 || files.read(m_bench.project.rawFile()) || files.begin + row >= files.lines.size())
        return;
    const int result = correctHeightOfRecord(m_manager, files.lines, files.begin + row);
    if (result == Extra)
        return beginEdit(RawEdit::InsertHeights);
    if (result != Ok)
        return;
    const QString chosen = m_records.record(row);
    showRecords(row);
    for (int line = row; line < m_records.size(); ++line) { // heights may have been inserted above it
        if (m_records.record(line) == chosen) {
            m_grid->selectRow(line);
            break;
        }
    }
    updateButtons();
}

void CRawToolbar::beginEdit(RawEdit::Kind kind)
{
    RawEdit edit{kind, kind == RawEdit::AppendComment ? m_records.size() : m_grid->selectedRow()};
    if (edit.line < 0)
        return;
    if (kind == RawEdit::Replace) {
        edit.text = m_records.record(edit.line);
        if (!isEditableRecord(edit.text))
            CPrompt(title()).ShowNotice(CLoadStr(text::RawWithoutBearing));
    } else if (kind == RawEdit::InsertHeights) {
        edit = RecordedHeights(textsOfRecords()).editAt(edit.line);
    }
    m_edit = edit;
    m_text->setText(edit.text);
    updateButtons();
    m_text->setFocus();
}

/// They take a while to make of a large file.
QStringList CRawToolbar::textsOfRecords() const
{
    Progress::Part work(m_bench.project.rawFile().progress());
    work.expect(std::size_t(m_records.size()));
    return m_records.texts();
}

void CRawToolbar::applyEdit()
{
    RawEdit edit = *m_edit;
    edit.text = withTrueHeight(edit.text, m_text->text());
    edit.positions = m_bench.project.recordedPositions();
    if (!isReadableRecord(edit.record()))
        return m_bench.questions.tell(title(), CLoadStr(text::RawUnreadable));
    if (isRecord(edit.record(), "MO") && !isDefined(scaleFactorFrom(fieldOf(edit.record(), 3))))
        return m_bench.questions.tell(title(), CLoadStr(text::ScaleFactorWrong));
    // All records are read. The sign of that stays until the surveyor is asked.
    Progress::Part(m_bench.project.rawFile().progress()).expect(std::size_t(m_records.size()));
    if (correctBase(edit))
        return;
    AskedEdit asked{.size = m_bench.project.rawFile().size()};
    if (const auto failure = readFiles(asked.files))
        return m_bench.questions.tell(title(), failure->text);
    const QStringList before = asked.files.inUse();
    for (const QString &name : newSetupPoints(before, edit)) {
        if (!m_bench.points.PointExists(m_bench.points.nameInRecords(name)))
            return m_bench.questions.tell(title(), CLoadStr(text::PointUnknown).arg(name));
    }
    offerWholeAdjustment(before, edit);
    const Recomputing recomputing = edit.changesPoints() ? tellRecomputing(m_bench) : Recomputing();
    const auto recoded = recodedPoint(before, edit, m_bench.points);
    const QString question = (askChange(asked, edit) + recomputing.told).join(QStringLiteral("\n\n"));
    if (CPrompt(title()).AskYesNo(
            question, !recomputing.losesPlaces, {}, CLoadStr(text::AnswerChange), CLoadStr(text::AnswerCancel))
        == 1) {
        if (!write(edit, asked))
            return;
        if (recoded)
            m_newCodes.insert(recoded->first, recoded->second);
    }
    endEdit();
}

/// False: the edit is about something else.
bool CRawToolbar::correctBase(const RawEdit &edit)
{
    BaseRecords bases(m_bench.project);
    std::optional<BaseWord> word;
    const auto failure
        = edit.kind == RawEdit::Replace ? bases.readCorrection(edit.line + 1, edit.record(), word) : std::nullopt;
    if (!failure && !word)
        return false;
    if (failure)
        m_bench.questions.tell(title(), failure->text);
    else if (::correctBase(m_bench, title(), CLoadStr(text::RawAskBase), *word))
        showRecords();
    endEdit();
    return true;
}

void CRawToolbar::offerWholeAdjustment(const QStringList &lines, RawEdit &edit) const
{
    if (edit.kind != RawEdit::Replace || !edit.record().startsWith(u"--"))
        return;
    const RawEdit whole = wholeAdjustment(lines, edit.line);
    const qsizetype count = countTakenOut(lines, whole);
    if (count > 1
        && CPrompt(title()).AskYesNo(CLoadStr(text::RawAskAdjustment).arg(count), 1, {}, CLoadStr(text::RawTakeAllOut),
               CLoadStr(text::RawTakeOneOut))
            == 1)
        edit = whole;
}

std::optional<Failure> CRawToolbar::readFiles(RawFiles &files) const
{
    Progress::Part work(m_bench.project.rawFile().progress());
    work.expect(std::size_t(m_records.size()));
    return files.read(m_bench.project.rawFile());
}

QStringList CRawToolbar::askChange(AskedEdit &asked, RawEdit &edit) const
{
    const RawFiles &files = asked.files;
    const QStringList before = files.inUse();
    Progress::Part work(m_bench.project.rawFile().progress());
    work.expect(std::size_t(before.size()));
    QString question = edit.kind == RawEdit::TakeOut ? CLoadStr(text::RawAskTakeOut).arg(countTakenOut(before, edit))
                                                     : CLoadStr(text::RawAskChange).arg(edit.line + 1);
    if (!edit.changesPoints())
        return {question};
    const CTDSRaw &raw = m_bench.project.rawFile();
    Corrected &corrected = asked.corrected.emplace(correctedBy(raw, files, edit));
    Consequences found = findConsequences(raw, corrected.change(), edit.positions.get());
    edit.takesAlike = wereWrongToo(m_bench, title(), found, corrected.change());
    edit.takesMarks = wereMarksWrongToo(title(), corrected.change(), edit.takesAlike);
    if (edit.takesAlike || edit.takesMarks) {
        corrected = correctedBy(raw, files, edit);
        found = findConsequences(raw, corrected.change(), edit.positions.get());
    }
    const RecordChange &change = corrected.change(); // of all files
    const auto changed = std::inner_product(
        change.before.begin(), change.before.end(), change.after.begin(), 0, std::plus(), std::not_equal_to<QString>());
    if (const auto repeats = changed - (edit.kind == RawEdit::TakeOut ? edit.count : 1); repeats > 0)
        question += u' ' + CLoadStr(text::RawRepeatsToo).arg(repeats);
    edit.endsSetup = found.standsOnThese;
    QStringList parts{question};
    parts << tellConsequences(m_bench, found, corrected);
    if (edit.kind == RawEdit::Replace) {
        const QStringList after = change.after.mid(files.begin, before.size());
        const auto numberOf = [&](qsizetype line) {
            const auto comments // of the new file, each above a changed record
                = std::inner_product(before.begin(), before.begin() + line + 1, after.begin(), qsizetype(0),
                    std::plus(), std::not_equal_to<QString>());
            return QString::number(line + 1 + comments);
        };
        for (const auto &[line, place] : otherPlacesOf(after, placesOfSetup(before, edit))) {
            if (line > edit.line)
                parts << CLoadStr(text::RawPlaceOfThen)
                             .arg(fieldOf(after[place], 1).trimmed(), numberOf(place), numberOf(line));
        }
        QStringList numbers;
        for (const auto &[line, place] : otherPlacesOf(after, {edit.line}))
            numbers << numberOf(line);
        if (!numbers.isEmpty() && after[edit.line] != before[edit.line])
            parts << CLoadStr(text::RawOtherPlaces)
                         .arg(fieldOf(after[edit.line], 1).trimmed(), numbers.join(QStringLiteral(", ")));
    }
    if (const QString left = pointWithoutRecord(before, edit); m_bench.points.PointExists(left))
        parts << CLoadStr(text::RawWithoutRecord).arg(left);
    return parts;
}

/// False: the surveyor was told why nothing has changed.
bool CRawToolbar::write(const RawEdit &edit, AskedEdit &asked)
{
    std::optional<Progress::Part> work(std::in_place, m_bench.project.rawFile().progress());
    work->expect(std::size_t(m_records.size()));
    const double pole = recordedPole(), antenna = recordedAntenna();
    const auto apply = [&](CTDSRaw &raw) { return writeRawEdit(raw, edit, asked, m_hasBackup); };
    const auto failure = edit.changesPoints() ? editMarked(m_bench.project, apply) : apply(m_bench.project.rawFile());
    work.reset();
    if (failure) {
        m_bench.questions.tell(title(), failure->text);
        return false;
    }
    m_hasBackup = true;
    asked = {};
    readRecords();
    m_grid->selectRow(rowOf(edit));
    if (edit.changesPoints()) {
        replay(false); // the next shots must rest on the set-up that the file has now
        offerTargetHeight(m_manager, pole, recordedPole());
        offerAntennaHeight(m_manager, antenna, recordedAntenna());
    }
    return true;
}

/// In the new file, where what was changed has a comment above it.
int CRawToolbar::rowOf(const RawEdit &edit) const
{
    const int last = int(m_records.size()) - 1;
    if (edit.kind == RawEdit::AppendComment || edit.kind == RawEdit::TakeOut)
        return edit.kind == RawEdit::TakeOut ? int(edit.line) : last;
    const int step = edit.kind == RawEdit::Replace ? 1 : -1;
    int row = std::min(int(edit.line) + 1, last);
    while (row >= 0 && row <= last && m_records.record(row) != edit.record())
        row += step;
    return row <= last ? row : -1;
}

/// The rover's, as measured; in metres.
double CRawToolbar::recordedAntenna() const
{
    constexpr int measuredField = 2;
    const QString record = m_records.recordAbove(m_records.size() - 1, QLatin1String("AH,DC2"));
    return record.isEmpty()
        ? undefined
        : m_bench.units.ConvertDistance(fieldOf(record, measuredField).toDouble(), unit::Display, unit::Metre);
}

double CRawToolbar::recordedPole() const { return m_bench.project.rawFile().records().memory().targetHeight; }

void CRawToolbar::endEdit()
{
    m_edit.reset();
    updateButtons();
    showSelected();
    m_grid->setFocus();
}

/// Whoever goes on without recomputing works with the points as they were before the correction.
void CRawToolbar::OnCancel()
{
    if (hasEditMark(m_bench.project.place())
        && m_bench.questions.askToDo(
            title(), CLoadStr(text::RawAskRecompute), {text::RawRecompute, text::AnswerNotNow}))
        replay(true);
    CXGDialog::OnCancel();
}

void CRawToolbar::recompute()
{
    replay(true);
    updateButtons();
    showSelected();
}

void CRawToolbar::replay(bool recomputesPoints)
{
    if (recomputesPoints)
        PrepareAttributes(m_bench.coding.attributes(), std::exchange(m_newCodes, {}));
    replayRecords(m_manager, title(), recomputesPoints);
    if (recomputesPoints)
        PrepareAttributes(m_bench.coding.attributes(), {});
}
