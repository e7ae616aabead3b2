#include "shell/ui/tools/toolbar.h"

#include "drawing/ndcmodel.h"
#include "mapview/ndcview.h"
#include "project/projectcoding.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/ui/tools/toolresults.h"
#include "text_shell.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/staticex.h"

#include <QKeyEvent>

#include <algorithm>

ToolBar::ToolBar(Workbench &bench, BarMode mode) : CXGToolbar(&bench.frame), m_bench(bench), m_mode(mode)
{
    setKeysActive(true);
    setFocusPolicy(Qt::ClickFocus); // so that Escape reaches a bar without fields
    connect(this, &CXGToolbar::commandGiven, this, &ToolBar::carryOut);
    connect(&bench.frame, &CMainFrame::toolChanged, this, &ToolBar::followFrame);
    connect(&bench.points, &CSvPnts::pointsChanged, this, &ToolBar::refresh);
    connect(&bench.coding.figures(), &CFigures::figuresChanged, this, &ToolBar::refresh);
    connect(&bench.project, &CQuillmarkDoc::designChanged, this, &ToolBar::refresh);
    connect(&bench.settings, &LiveSettings::changed, this, &ToolBar::refresh);
}

void ToolBar::open() { m_bench.frame.showTool(m_mode); }
void ToolBar::openInstead() { m_bench.frame.switchTool(m_mode); }
void ToolBar::end() { m_bench.frame.hideTool(m_mode); }

void ToolBar::followFrame()
{
    const bool wasOpen = std::exchange(m_isOpen, m_bench.frame.isOpen(m_mode));
    if (isInFront()) {
        if (!wasOpen)
            m_picking = nullptr;
        for (TypedField *field : findChildren<TypedField *>())
            field->refreshUnits();
        refresh();
        askMap();
        if (!isAncestorOf(window()->focusWidget()))
            focusFirstField();
    } else if (wasOpen) {
        m_bench.model.DeleteSketch(sketchName());
        m_bench.map.UpdateSafe();
        if (!m_isOpen)
            ended();
    }
}

void ToolBar::focusFirstField()
{
    const auto isUsable = [this](const CEditEx *field) { return field->isVisibleTo(this) && field->isEnabled(); };
    const auto first = std::ranges::find_if(m_fields, isUsable);
    if (!m_picking && first != m_fields.end())
        (*first)->selectAll(); // so that typing replaces the value
    if (QWidget *field = m_picking ? m_picking : first != m_fields.end() ? *first : nullptr)
        field->setFocus();
    else
        setFocus();
}

void ToolBar::refresh()
{
    if (!isInFront())
        return;
    m_outcome = recompute(m_bench.model.OpenSketch(sketchName()));
    if (m_text)
        m_text->setText(m_outcome.text);
    if (m_store)
        m_store->setEnabled(m_outcome.canStore);
    m_bench.map.UpdateOverlay();
}

void ToolBar::carryOut(int command)
{
    finishEntries();
    if (command == Escape) {
        if (mayEnd())
            end();
    } else if (command == Store) {
        refresh();
        if (m_outcome.canStore)
            store();
    } else {
        run(command);
        refresh();
    }
}

void ToolBar::adoptField(const QString &label, CEditEx *field)
{
    auto *frame = new FormField(label, field, field->unit());
    frame->setStacked();
    add(frame, 2);
    m_fields.append(field);
    field->installEventFilter(this);
    if (auto *point = qobject_cast<PointField *>(field))
        point->setReportsUnknownPoint();
    connect(field, &QLineEdit::textEdited, this, [this] { m_isEntering = true; });
    connect(field, &QLineEdit::textChanged, this, &ToolBar::refresh);
}

CComboEx *ToolBar::addChoice(const QString &label, const QStringList &items)
{
    CComboEx *choice = addCombo(label, items);
    FormField::of(choice)->setStacked();
    connect(choice, &QComboBox::currentIndexChanged, this, &ToolBar::refresh);
    return choice;
}

void ToolBar::addOutcome()
{
    m_text = new RunningText;
    addRow(m_text);
}

CBtn *ToolBar::addStoreButton(const QString &caption, const QString &icon)
{
    m_store
        = addButton(caption.isEmpty() ? CLoadStr(text::ToolStore) : caption, icon.isEmpty() ? "check-lg" : icon, Store);
    m_store->setRole(CBtn::Primary);
    return m_store;
}

CBtn *ToolBar::addDoneButton(const QString &caption)
{
    return caption.isEmpty() ? addButton(CLoadStr(text::ToolDone), "arrow-left", Escape)
                             : addButton(caption, "x-lg", Escape);
}

void ToolBar::setShown(QWidget *piece, bool isShown)
{
    QWidget *field = FormField::of(piece);
    (field ? field : piece)->setVisible(isShown);
}

QList<CEditEx *> ToolBar::tappableFields() const
{
    QList<CEditEx *> usable;
    for (CEditEx *field : m_fields) {
        const PointField *station = m_stations.value(field);
        const bool isTappable = qobject_cast<PointField *>(field) || (station && station->point());
        if (isTappable && field->isVisibleTo(this) && field->isEnabled())
            usable.append(field);
    }
    return usable;
}

void ToolBar::askMap()
{
    const auto fields = tappableFields();
    if (fields.isEmpty())
        m_bench.frame.pick(PickMode::Nothing, {}, [](const MapPick &) { return true; });
    else
        pickInto(fields.contains(m_picking) ? m_picking : fields.first());
}

void ToolBar::pickInto(CEditEx *field)
{
    m_picking = field;
    const bool isDirection = m_stations.contains(field);
    const QString title
        = CLoadStr(isDirection ? text::ToolTapDirection : text::ToolTapPointFor).arg(field->accessibleName());
    const auto take = [this, isDirection](const MapPick &pick) {
        isDirection ? takeDirection(pick) : takePoint(pick);
        return true;
    };
    m_bench.frame.pick(PickMode::Points, title, take);
}

void ToolBar::takePoint(const MapPick &pick)
{
    CEditEx *field = m_picking;
    const auto name = projectPointOf(m_bench, pick, field->accessibleName());
    if (!name)
        return;
    field->setText(*name);
    emit field->textEdited(*name);
    if (isInFront())
        focusNextTapField();
}

void ToolBar::takeDirection(const MapPick &pick)
{
    const auto station = m_stations.value(m_picking)->point();
    if (pick.kind != MapPick::Point || !station || dist(*station, pick.point) == 0)
        return;
    const bool isOfProject = pick.origin == MapPick::Project;
    m_picking->ModeReturn(isOfProject ? station->name + ".." + pick.point.name : QString(), azm(*station, pick.point));
    focusNextTapField();
}

/// Moves on to the field that the next tap fills. After a point this is the next point field, after a direction the
/// next empty field.
void ToolBar::focusNextTapField()
{
    const auto fields = tappableFields();
    const bool wasDirection = m_stations.contains(m_picking);
    const auto isNext
        = [&](const CEditEx *field) { return wasDirection ? field->text().isEmpty() : !m_stations.contains(field); };
    const auto found = std::find_if(fields.begin() + fields.indexOf(m_picking) + 1, fields.end(), isNext);
    CEditEx *next = found == fields.end() ? m_picking : *found;
    next->setFocus();
    next->selectAll();
    pickInto(next);
}

bool ToolBar::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::FocusIn)
        m_isEntering = false;
    if (event->type() == QEvent::FocusIn && watched != m_picking && isInFront()) {
        const auto fields = tappableFields();
        if (const auto field = std::ranges::find(fields, watched); field != fields.end()) {
            m_picking = *field;
            askMap();
        }
    }
    return CXGToolbar::eventFilter(watched, event);
}

/// Enter runs its shortcut, such as measuring, also while a tool is open, unless it ends an entry.
void ToolBar::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isEnter && !std::exchange(m_isEntering, false) && m_bench.frame.shortcut(KeyMap::codeOf(event->key())))
        event->accept();
    else
        CXGToolbar::keyPressEvent(event);
}
