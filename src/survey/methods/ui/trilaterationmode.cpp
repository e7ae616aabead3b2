// Computes points from two taped distances each. No set-up is needed.
#include "coding/topostate.h"
#include "datamodel/points/pointrecords.h"
#include "drawing/ndcmodel.h"
#include "foundation/pointnames.h"
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "instrument/ui/instrumenttools.h"
#include "instrument/unsavedwork.h"
#include "job/jobstate.h"
#include "job/points/pointfieldsize.h"
#include "job/points/pointstore.h"
#include "mapview/ndcview.h"
#include "points/ui/pointcontext.h"
#include "project/perproject.h"
#include "project/projectcoding.h"
#include "shell/ui/tools/viewbars.h"
#include "shell/ui/workbench.h"
#include "survey/methods/linemethods.h"
#include "survey/methods/ui/manualdistancedlg.h"
#include "survey/methods/ui/modes.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_methods.h"
#include "text_shell.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"

namespace {

struct structObsRec {
    Pnt pnt;
    double distanceFromA = undefined;
    double distanceFromB = undefined;
    bool isOnTheRight = true; // of the way from A to B
    bool stored = false;
};

/// The points and distances of a trilateration. They are kept while the project is open, also when the page is closed.
struct Trilaterations {
    QString a;
    QString b;
    std::vector<structObsRec> records;
    bool nextIsOnTheRight = true;
};

void exchange(UnsavedWork &work, structObsRec &record)
{
    work.field("point", record.pnt);
    work.field("fromA", record.distanceFromA);
    work.field("fromB", record.distanceFromB);
    work.field("isOnTheRight", record.isOnTheRight);
    work.field("isStored", record.stored);
}

QString sideText(bool isOnTheRight) { return CLoadStr(isOnTheRight ? text::DistRight : text::DistLeft); }

class CTrilaterationAddDlg : public CXGDialog {
public:
    CTrilaterationAddDlg(PointContext &context, structObsRec &record) : m_record(record)
    {
        SetTitle(CLoadStr(text::TrilatAddTitle));
        SetOkButton(CLoadStr(text::AnswerUse));
        SetHelpPage(QStringLiteral("Trilateration.htm"));
        m_name = form()->addText(CLoadStr(text::TrilatName), record.pnt.name);
        m_name->setMaxLength(pointfieldsize::name);
        m_side = form()->addCombo(
            CLoadStr(text::TrilatSideOfLine), {sideText(false), sideText(true)}, record.isOnTheRight);
        const auto caption = [&code = record.pnt.code] {
            return code.isEmpty() || CCgPointDBQM::isNoDescription(code) ? CLoadStr(text::TrilatNoCode) : code;
        };
        CBtn *code = form()->addButtons({{caption(), "tag"}}).first();
        connect(code, &CBtn::clicked, this, [this, &context, &record, code, caption] {
            record.pnt.code = context.ShowAutomapListDlg(record.pnt.code, this).value_or(record.pnt.code);
            code->setText(caption());
        });
        setFirstField(m_name);
    }

protected:
    void OnOK() override
    {
        m_record.pnt.name = m_name->text().trimmed();
        m_record.isOnTheRight = m_side->currentIndex() == 1;
        CXGDialog::OnOK();
    }

private:
    structObsRec &m_record;
    CEditEx *m_name;
    CComboEx *m_side;
};

class CTrilaterationDlg : public CXGDialog {
public:
    CTrilaterationDlg(CSetupManager &manager, Trilaterations &work);

protected:
    void OnOK() override { measure(&structObsRec::distanceFromA, text::TrilatAskFromA); }
    void OnCommand(int) override { measure(&structObsRec::distanceFromB, text::TrilatAskFromB); }
    void OnCancel() override;

private:
    PointField *addPoint(CForm &form, int label, QString &name);
    /// Returns the selected record, or nullptr if none is selected or it is already stored.
    structObsRec *openRecord();
    void fill(int selected);
    void enableButtons();
    QString NextPointName() const;
    void add();
    void measure(double structObsRec::*distance, int question);
    std::optional<PntXYZ> ComputePoint(const structObsRec &record) const;
    void store();
    void changeSide();
    scene::Key DrawSketch();

    CSetupManager &m_manager;
    Workbench &m_bench;
    Trilaterations &m_work;
    RowModel m_rows;
    GridView *m_grid;
    PointField *m_a;
    PointField *m_b;
    CBtn *m_side;
    CBtn *m_store;
};

CTrilaterationDlg::CTrilaterationDlg(CSetupManager &manager, Trilaterations &work)
    : m_manager(manager),
      m_bench(manager.bench()),
      m_work(work),
      m_rows({CLoadStr(text::TrilatColumnPoint), CLoadStr(text::TrilatFromA), CLoadStr(text::TrilatFromB),
          CLoadStr(text::TrilatSide), CLoadStr(text::TrilatStored)}),
      m_grid(new GridView(&m_rows))
{
    SetTitle(CLoadStr(text::TrilatTitle));
    SetHelpPage(QStringLiteral("Trilateration.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::TrilatFromA), QStringLiteral("rulers"));
    SetExtraButton(CLoadStr(text::TrilatFromB), QStringLiteral("rulers"));
    SetDoneButton();
    auto *top = new CForm;
    top->fitHeight();
    m_a = addPoint(*top, text::TrilatPointA, work.a);
    m_b = addPoint(*top, text::TrilatPointB, work.b);
    const auto buttons
        = top->addButtons({{CLoadStr(text::TrilatAdd), "plus-lg"}, {CLoadStr(text::TrilatSide), "arrow-left-right"},
            {CLoadStr(text::TrilatMap), "map"}, {CLoadStr(text::MethodStore), "check-lg"}});
    m_side = buttons[1];
    m_store = buttons[3];
    m_grid->setEmptyText(CLoadStr(text::TrilatEmpty));
    setContent({top, m_grid}, m_grid);
    setFirstField(m_a);

    connect(buttons[0], &CBtn::clicked, this, &CTrilaterationDlg::add);
    connect(m_side, &CBtn::clicked, this, &CTrilaterationDlg::changeSide);
    connect(buttons[2], &CBtn::clicked, this, [this] { ToolBar::of<CMapViewBar>(m_bench).showSketch(DrawSketch()); });
    connect(m_store, &CBtn::clicked, this, &CTrilaterationDlg::store);
    connect(m_grid, &GridView::rowSelected, this, &CTrilaterationDlg::enableButtons);
    fill(int(work.records.size()) - 1);
}

PointField *CTrilaterationDlg::addPoint(CForm &form, int label, QString &name)
{
    auto *field = addField<PointField>(form, CLoadStr(label), m_bench.units);
    field->setText(name);
    connect(field, &QLineEdit::textChanged, this, [field, &name] { name = field->name(); });
    return field;
}

structObsRec *CTrilaterationDlg::openRecord()
{
    const int row = m_grid->selectedRow();
    return row < 0 || m_work.records[std::size_t(row)].stored ? nullptr : &m_work.records[std::size_t(row)];
}

void CTrilaterationDlg::fill(int selected)
{
    QList<RowModel::Row> rows;
    for (const structObsRec &record : m_work.records)
        rows << RowModel::Row{{record.pnt.name, m_bench.units.FormatDistance(record.distanceFromA),
            m_bench.units.FormatDistance(record.distanceFromB), sideText(record.isOnTheRight),
            CLoadStr(record.stored ? text::TrilatYes : text::TrilatNo)}};
    m_rows.setRows(rows);
    m_grid->fitColumns();
    m_grid->selectRow(selected);
    enableButtons();
    emit m_manager.instruments().changed(); // the unstored points have changed
}

void CTrilaterationDlg::enableButtons()
{
    for (CBtn *button : {okButton(), extraButton(), m_side, m_store})
        button->setEnabled(openRecord());
}

QString CTrilaterationDlg::NextPointName() const
{
    if (m_work.records.empty())
        return m_bench.project.nextPointId().GetNextPointIdString();
    QString name = m_work.records.back().pnt.name;
    const auto isTaken = [&name](const structObsRec &record) { return record.pnt.name == name; };
    while (CPntNames().IncrementName(name) && std::ranges::any_of(m_work.records, isTaken)) {
    }
    return name;
}

void CTrilaterationDlg::add()
{
    structObsRec record{.isOnTheRight = m_work.nextIsOnTheRight};
    record.pnt.name = NextPointName();
    record.pnt.code = m_bench.coding.topo().GetDescription();
    if (CTrilaterationAddDlg(m_bench.pointContext, record).DoModal() != Ok)
        return;
    m_work.nextIsOnTheRight = record.isOnTheRight;
    m_bench.coding.topo().SetDescription(record.pnt.code);
    m_work.records.push_back(record);
    fill(int(m_work.records.size()) - 1);
}

void CTrilaterationDlg::measure(double structObsRec::*distance, int question)
{
    structObsRec *record = openRecord();
    if (!record)
        return;
    CManualDistanceDlg dialog(
        CLoadStr(question), CManualDistanceDlg::HorizontalOnly, m_bench.units, m_manager.station().station());
    if (dialog.DoModal() == Ok)
        record->*distance = dialog.distance();
    fill(m_grid->selectedRow());
}

void CTrilaterationDlg::changeSide()
{
    if (structObsRec *record = openRecord())
        record->isOnTheRight = !record->isOnTheRight;
    fill(m_grid->selectedRow());
}

std::optional<PntXYZ> CTrilaterationDlg::ComputePoint(const structObsRec &record) const
{
    return trilaterate(m_a->point().value_or(Pnt()), record.distanceFromA, m_b->point().value_or(Pnt()),
        record.distanceFromB, record.isOnTheRight, m_bench.job.scale.cogoCalc_getScaleFactor());
}

void CTrilaterationDlg::store()
{
    structObsRec *record = openRecord();
    if (!record || !m_a->require() || !m_b->require())
        return;
    const std::optional<PntXYZ> place = ComputePoint(*record);
    if (!place)
        return CPrompt(title()).ShowMessage(CLoadStr(text::TrilatFailed));
    const QString note = CLoadStr(text::TrilatNote)
                             .arg(m_a->name(), QString::number(record->distanceFromA, 'f', 4), m_b->name(),
                                 QString::number(record->distanceFromB, 'f', 4), sideText(record->isOnTheRight));
    const auto writeRecords = [&note](RawWriter &records, const Pnt &point, const Reading &, bool) {
        records.WriteLine(note);
        records.WriteStorePoint(point);
    };
    const auto stored = m_manager.StoreMeasuredPoint({.place = *place},
        {.origin = PointOrigin::computedDetail({m_a->name(), m_b->name()}),
            .name = record->pnt.name,
            .code = record->pnt.code,
            .subtitle = isDefined(place->z) ? CLoadStr(text::ComputedElevationOf).arg(m_a->name()) : QString(),
            .flags = PointEntry::IsBrief,
            .writeRecords = writeRecords});
    if (stored) {
        record->pnt = stored->point;
        record->stored = true;
    }
    fill(m_grid->selectedRow());
}

scene::Key CTrilaterationDlg::DrawSketch()
{
    const SketchLine dashed{.pattern = scene::LinePattern::Dashed};
    NDCModel &model = m_bench.model;
    const scene::Key sketch = openMethodSketch(m_bench);
    const int row = m_grid->selectedRow();
    const structObsRec record = row < 0 ? structObsRec() : m_work.records[std::size_t(row)];
    const auto drawCentre = [&](const std::optional<Pnt> &centre, Mark mark, double distance) {
        if (!centre)
            return;
        model.MarkPosition(sketch, *centre, mark);
        const double radius = distance * m_bench.job.scale.cogoCalc_getScaleFactor();
        const auto at = [&](double east, double north) {
            return PntXYZ{centre->x + east, centre->y + north, centre->z};
        };
        for (const double north : {radius, -radius}) {
            if (isDefined(radius))
                model.InsertLineWithArrows(sketch, at(-radius, 0), at(radius, 0), at(0, north), dashed);
        }
    };
    drawCentre(m_a->point(), Mark::Place, record.distanceFromA);
    drawCentre(m_b->point(), Mark::Further, record.distanceFromB);
    model.InsertSketchLine(sketch, m_a->point().value_or(Pnt()), m_b->point().value_or(Pnt()), dashed);
    if (const auto place = ComputePoint(record))
        model.MarkPosition(sketch, *place, Mark::Start);
    m_bench.map.UpdateSafe();
    return sketch;
}

void CTrilaterationDlg::OnCancel()
{
    if (std::ranges::all_of(m_work.records, &structObsRec::stored)
        || CPrompt(title()).confirmDestructive(
            CLoadStr(text::TrilatLeaveQuestion), text::AnswerLeave, text::AnswerStay))
        CXGDialog::OnCancel();
}

/// A command in the list of modes, which leaves the mode unchanged.
class TrilaterationTool : public SetupTool {
public:
    explicit TrilaterationTool(CSetupManager &manager)
        : SetupTool(manager, text::TrilatTitle),
          m_work(manager.bench().project, [] { return std::make_unique<Trilaterations>(); })
    {
    }
    bool enter() override
    {
        Trilaterations &work = *m_work;
        if (!work.records.empty()
            && CPrompt(caption()).confirmDestructive(
                CLoadStr(text::TrilatAnewQuestion), text::AnswerAnew, text::AnswerKeep))
            work = {.nextIsOnTheRight = work.nextIsOnTheRight};
        showWork();
        return false;
    }
    void resumeWork() override { showWork(); }
    void leave() override { m_work->records.clear(); }
    void exchange(UnsavedWork &work) override
    {
        work.field("a", m_work->a);
        work.field("b", m_work->b);
        work.field("points", m_work->records);
    }
    QString unstored() const override
    {
        if (!m_work)
            return {};
        QStringList names;
        for (const structObsRec &record : m_work->records)
            names += record.stored ? QStringList() : QStringList{record.pnt.name};
        return names.join(QStringLiteral(", "));
    }
    bool take(const Reading &) override { return false; }

private:
    void showWork()
    {
        CTrilaterationDlg(m_manager, *m_work).DoModal();
        clearMethodSketch(m_manager.bench());
    }

    PerProject<Trilaterations> m_work;
};

} // namespace

std::unique_ptr<MeasureTool> makeTrilaterationTool(CSetupManager &manager)
{
    return std::make_unique<TrilaterationTool>(manager);
}
