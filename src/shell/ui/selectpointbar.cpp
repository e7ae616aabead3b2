#include "shell/ui/selectpointbar.h"

#include "drawing/ndcmodel.h"
#include "job/points/pointstore.h"
#include "shell/barmodes.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/viewcontrolbar.h"
#include "text_app_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/kitservices.h"

namespace {

const QString sketchName = QStringLiteral("selectpointtoolbar");

} // namespace

CSelectPointToolbar::CSelectPointToolbar(
    CMainFrame &frame, CSvPnts &points, CSurveyUtility &units, NDCModel &model, CViewControlDlg &viewBar)
    : CXGToolbar(&frame),
      m_frame(frame),
      m_points(points),
      m_units(units),
      m_model(model),
      m_viewBar(viewBar)
{
    m_name = addEdit(CLoadStr(text::ChosenPoint), {}, {}, CEditEx::FromKeyPad);
    m_atOnce = new SwitchBtn(CLoadStr(text::TakeAtOnce));
    add(m_atOnce, 1);
    breakRow();
    m_place = new CStaticEx;
    add(m_place, 1);
    breakRow();
    m_accept = addButton(CLoadStr(text::TakePoint), "check-lg", Accept);
    m_accept->setRole(CBtn::Primary);
    addButton(CLoadStr(text::PointFromList), "table", Database);
    addButton(CLoadStr(text::PointNew), "plus-lg", NewPoint);
    addButton(CLoadStr(text::LeavePoint), "x-lg", Leave);
    setKeysActive(true);
    setDefaultControl(m_name, Accept);
    setEscapeCommand(Leave);
    connect(m_name, &CEditEx::textChanged, this, &CSelectPointToolbar::refresh);
    connect(this, &CXGToolbar::commandGiven, this, &CSelectPointToolbar::run);
}

void CSelectPointToolbar::start(const QString &title, const QString &name, Done done)
{
    m_title = title;
    m_done = std::move(done);
    // Muted colours would hide what there is to choose.
    m_colourMode = m_viewBar.colourMode();
    m_viewBar.SetViewMode(1);
    m_name->setText(name);
    refresh();
    m_frame.showTool(SelectPointMode);
    askMap();
    m_name->setFocus();
    m_name->selectAll();
}

void CSelectPointToolbar::askMap()
{
    m_frame.pick(PickMode::Points, m_title, [this](const MapPick &pick) {
        if (!pick.pointName.isEmpty())
            take(pick.pointName);
        return m_frame.GetBarMode() == SelectPointMode;
    });
}

void CSelectPointToolbar::refresh()
{
    m_model.DeleteSketch(sketchName);
    const auto point = m_points.pointRecord(m_name->text());
    m_accept->setEnabled(point.has_value());
    if (!point) {
        m_place->clear();
        return;
    }
    const auto sketch = m_model.OpenSketch(sketchName);
    m_model.InsertSketchMarker(sketch, *point, scene::Colour::Accent, "(*)", 4, 1);
    m_units.SetCurrentCoordsFromPnt(*point);
    QStringList parts;
    for (const int which : {0, 1, 2}) {
        if (const QString value = m_units.FormatCoordinate(which); !value.isEmpty())
            parts << m_units.GetCoordinateLabel(which, 2) + ' ' + value;
    }
    parts << point->code;
    m_place->setText(parts.join("  "));
}

void CSelectPointToolbar::take(const QString &name)
{
    m_name->setText(name);
    if (m_atOnce->isChecked() && m_points.PointExists(name))
        finish(name);
}

void CSelectPointToolbar::run(int command)
{
    KitServices &services = KitServices::current();
    if (command == Accept) {
        if (m_points.PointExists(m_name->text()))
            finish(m_name->text());
    } else if (command == Database) {
        if (const auto name = services.ChoosePointName())
            take(*name);
    } else if (command == NewPoint) {
        if (const auto name = services.EnterNewPoint({}))
            take(*name);
    } else if (command == Leave) {
        finish(std::nullopt);
    }
}

void CSelectPointToolbar::finish(const std::optional<QString> &name)
{
    m_viewBar.SetViewMode(m_colourMode);
    m_model.DeleteSketch(sketchName);
    m_frame.hideTool(SelectPointMode);
    if (name)
        KitServices::current().PlaySoundEvent(6);
    if (const Done done = std::exchange(m_done, nullptr))
        done(name);
}
