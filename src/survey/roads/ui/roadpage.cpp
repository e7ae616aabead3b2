#include "survey/roads/ui/roadpage.h"

#include "foundation/text.h"
#include "mapview/ndcview.h"
#include "mapview/ui/menupopup.h"
#include "mapview/ui/ndccontrol.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/tools/viewbars.h"
#include "shell/ui/workbench.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

namespace {

constexpr int gap = Theme::gap;
constexpr double margin = 0.05;
const QString mapSketch = QStringLiteral("road");

/// Returns the box with a margin, also around a straight line or a single point.
scene::Box padded(scene::Box box)
{
    const double size = std::max(box.high.x - box.low.x, box.high.y - box.low.y);
    const double room = size > 0 ? size * margin : 10;
    box.add(scene::Point{box.low.x - room, box.low.y - room, 0});
    box.add(scene::Point{box.high.x + room, box.high.y + room, 0});
    return box;
}

} // namespace

RoadPage::RoadPage(Workbench &bench, const QString &title, const QString &helpPage)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_panel(new QWidget),
      m_drawing(new CNDCControl(bench.model, m_panel)),
      m_note(new CStaticEx({}, 16, 500, Tone::Text, m_panel))
{
    SetTitle(title);
    SetHelpPage(helpPage);
    SetOkButton(CLoadStr(text::RoadUseButton));
    m_note->setWordWrap(true);
    m_note->hide();
    scene::Scene &scene = bench.model.scene();
    scene.segment(m_drawing->SegmentKey(), QStringLiteral("project"));
    m_sketch = scene.segment(m_drawing->SegmentKey(), QStringLiteral("sketch"));
    connect(m_drawing, &CNDCControl::mapRequested, this, [this] {
        if (!m_planBox.isEmpty())
            lookAtMap();
    });
    setContent(m_panel);
}

void RoadPage::setMain(QWidget *main)
{
    m_main = main;
    main->setParent(m_panel);
    main->show();
}

CBtn *RoadPage::addAction(int caption, const std::function<void()> &action)
{
    m_actions.append(new CBtn(CLoadStr(caption), {}, m_panel));
    connect(m_actions.last(), &CBtn::clicked, this, action);
    return m_actions.last();
}

CBtn *RoadPage::addToggle(int caption, bool isOn, const std::function<void()> &action)
{
    CBtn *button = addAction(caption, action);
    button->setCheckable(true);
    button->setChecked(isOn);
    return button;
}

void RoadPage::addDrawingToggle(int caption)
{
    addToggle(caption, true, [this] {
        m_drawing->setVisible(m_drawing->isHidden());
        arrange();
    });
}

void RoadPage::setNote(const QString &text)
{
    const QString note = withSpacedUnits(text);
    if (note == m_note->text())
        return;
    m_note->setText(note);
    m_note->setVisible(!note.isEmpty());
    arrange();
}

// Layout

int RoadPage::placeActions(const QRect &room, int columns)
{
    const int count = int(m_actions.size());
    const int step = Theme::smallestTarget + gap, height = (count + columns - 1) / columns * step;
    for (int i = 0; i < count; ++i) {
        const int row = i / columns, column = i % columns, inRow = std::min(columns, count - row * columns);
        const int left = (room.width() + gap) * column / inRow, right = (room.width() + gap) * (column + 1) / inRow;
        m_actions[i]->setGeometry(
            room.x() + left, room.bottom() + 1 - height + gap + row * step, right - left - gap, Theme::smallestTarget);
    }
    return height;
}

int RoadPage::placeNote(const QRect &room)
{
    if (m_note->isHidden())
        return 0;
    const int height = (m_note->heightForWidth(room.width()) + 3) / 4 * 4;
    m_note->setGeometry(room.x(), room.bottom() + 1 - height, room.width(), height);
    return height + gap;
}

void RoadPage::arrange()
{
    CXGDialog::arrange();
    if (!m_main)
        return;
    QRect main = m_panel->rect(), drawing = main;
    if (main.width() > main.height() * 3 / 2 && !m_drawing->isHidden()) {
        main.setWidth(main.width() * 3 / 5);
        drawing.setLeft(main.right() + 1 + gap);
        drawing.setHeight(drawing.height() - placeActions(drawing, 2));
    } else {
        drawing.setHeight(main.height() / 16 * 4);
        if (!m_drawing->isHidden())
            main.setTop(drawing.height() + gap);
        main.setHeight(main.height() - placeActions(main, main.width() >= 760 ? 6 : m_actions.size() == 4 ? 2 : 3));
    }
    main.setHeight(main.height() - placeNote(main));
    m_main->setGeometry(main);
    m_drawing->setGeometry(drawing);
}

// The drawing

scene::Key RoadPage::newDrawing()
{
    m_bench.model.scene().clear(m_sketch);
    m_drawing->Redraw();
    return m_sketch;
}

void RoadPage::showProjectAsBackground()
{
    scene::Scene &scene = m_bench.model.scene();
    scene.include(scene.segment(m_drawing->SegmentKey(), QStringLiteral("project")), m_bench.model.ModelKey());
}

void RoadPage::fitPlan(const scene::Box &box)
{
    m_planBox = box.isEmpty() ? box : padded(box);
    if (box.isEmpty())
        return;
    m_drawing->FitBox(m_planBox.low.x, m_planBox.high.x, m_planBox.low.y, m_planBox.high.y, margin);
    m_drawing->SetCamera(m_drawing->GetCamera().rolled(m_bench.mapHost.GetMapRotation()));
}

void RoadPage::fitDiagram(const scene::Box &box)
{
    if (!box.isEmpty())
        m_drawing->FitBox(box.low.x, box.high.x, box.low.y, box.high.y, 2 * margin, true);
}

void RoadPage::lookAtMap()
{
    showOnMap([this](scene::Key sketch) {
        m_bench.model.scene().include(sketch, m_sketch);
        return m_planBox;
    });
}

void RoadPage::showOnMap(const std::function<scene::Box(scene::Key)> &draw, const std::function<void()> &back)
{
    const scene::Box box = draw(m_bench.model.OpenSketch(mapSketch));
    ToolBar::of<CMapViewBar>(m_bench).Activate([&bench = m_bench, page = QPointer(this), back] {
        bench.model.DeleteSketch(mapSketch);
        if (page && back)
            back();
        bench.map.UpdateSafe();
    });
    if (!box.isEmpty())
        m_bench.map.FitBox(box.low.x, box.high.x, box.low.y, box.high.y, margin, false);
    m_bench.map.UpdateSafe();
}

// Questions

int RoadPage::chooseEntry(const QStringList &entries)
{
    CMenuPopup menu;
    menu.BuildMenu(entries);
    return menu.Track(-1, -1, this);
}

bool RoadPage::confirmDelete(const QString &title, const QString &question)
{
    return CPrompt(title).confirmDestructive(question, text::RoadDeleteButton, text::RoadKeepButton);
}

std::optional<QString> RoadPage::askForName(const QString &title, const QString &question, QString name,
    const std::function<std::optional<Failure>(const QString &)> &check)
{
    for (;;) {
        CPrompt box(title);
        box.SetOkButton(CLoadStr(text::RoadAddButton));
        if (!box.PromptInput(question, name))
            return std::nullopt;
        name = box.input().simplified();
        const auto refusal = name.isEmpty() ? Failure{CLoadStr(text::RoadNeedsName)} : check(name);
        if (!refusal)
            return name;
        CPrompt(CLoadStr(text::RoadNameTitle)).ShowMessage(refusal->text);
    }
}

void RoadPage::tell(const QString &message) { CPrompt(title()).ShowMessage(message); }

bool RoadPage::succeeds(const std::optional<Failure> &failure)
{
    if (failure)
        tell(failure->text);
    return !failure;
}

QString freeName(int text, int first, const std::function<bool(const QString &)> &isTaken)
{
    while (isTaken(CLoadStr(text).arg(first)))
        ++first;
    return CLoadStr(text).arg(first);
}

std::function<std::optional<Failure>(const QString &)> refusing(
    const std::function<bool(const QString &)> &isTaken, int text)
{
    return [=](const QString &name) {
        return isTaken(name) ? std::optional(Failure{CLoadStr(text).arg(name)}) : std::nullopt;
    };
}
