#include "shell/ui/map/gridsettingsdlg.h"

#include "job/jobstate.h"
#include "project/projectsession.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "text_map3d.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"

C3DSettingsDlg::C3DSettingsDlg(Workbench &bench) : CXGDialog(&bench.frame), m_bench(bench)
{
    SetTitle(CLoadStr(text::MapGridTitle));
    SetHelpPage("Map_Grid_Settings.htm");
    SetOkButton(CLoadStr(text::MapGridUse));
    const bool isNorthingFirst = bench.units.coordinateOrder == NorthingFirst;
    form()->addHeading(CLoadStr(text::MapGridLevelHeading));
    addLength(bench.units.GetCoordinateLabel(0), isNorthingFirst ? m_grid.origin.y : m_grid.origin.x, false);
    addLength(bench.units.GetCoordinateLabel(1), isNorthingFirst ? m_grid.origin.x : m_grid.origin.y, false);
    addLength(bench.units.GetCoordinateLabel(2), m_grid.origin.z, false);
    addSwitch(text::MapGridFilled, m_hasLevelFaces);
    const auto buttons = form()->addButtons(
        {{CLoadStr(text::MapGridPickOrigin), "cursor"}, {CLoadStr(text::MapGridFit), "arrows-fullscreen"}});
    addLength(CLoadStr(text::MapGridLengthEast), m_grid.lengthX, true);
    addLength(CLoadStr(text::MapGridLengthNorth), m_grid.lengthY, true);
    addLength(CLoadStr(text::MapGridCellEast), m_grid.intervalX, true);
    addLength(CLoadStr(text::MapGridCellNorth), m_grid.intervalY, true);
    form()->addHeading(CLoadStr(text::MapGridVerticalHeading));
    addLength(CLoadStr(text::MapGridHeight), m_verticalHeight, true);
    addSwitch(text::MapGridWallFilled, m_hasVerticalFaces);
    addSwitch(text::MapGridWallLines, m_hasVerticalEdges);

    connect(buttons[0], &CBtn::clicked, this, [this] {
        preview();
        EndDialog(PickOrigin);
    });
    connect(buttons[1], &CBtn::clicked, this, [this] {
        SetDefaultGrid();
        showValues();
        preview();
    });
    loadGrid();
}

C3DSettingsDlg::~C3DSettingsDlg()
{
    removeLevelGrid(m_bench.map);
    removeVerticalGrid(m_bench.map);
}

void C3DSettingsDlg::addLength(const QString &label, double &value, bool isSize)
{
    auto *field = addField<DistanceField>(*form(), label, m_bench.units, int(CEditEx::FromCalculator));
    m_lengths.push_back({field, &value, isSize});
    connect(field, &QLineEdit::editingFinished, this, [this] {
        if (isVisible())
            preview();
    });
}

void C3DSettingsDlg::addSwitch(int label, bool &value)
{
    connect(form()->addSwitch(CLoadStr(label), value), &SwitchBtn::toggled, this, [this, &value](bool isOn) {
        value = isOn;
        preview();
    });
}

void C3DSettingsDlg::loadGrid()
{
    const ProjectSettings::Grid &kept = m_bench.project.settings().grid;
    m_grid = {{kept.originX, kept.originY, kept.originZ}, kept.lengthX, kept.lengthY, kept.intervalX, kept.intervalY};
}

void C3DSettingsDlg::saveGrid()
{
    const PntXYZ &origin = m_grid.origin;
    m_bench.project.settings().grid
        = {origin.x, origin.y, origin.z, m_grid.lengthX, m_grid.lengthY, m_grid.intervalX, m_grid.intervalY};
    m_bench.project.SaveProjectIni();
}

void C3DSettingsDlg::SetDefaultGrid() { m_grid = gridOverDrawing(m_bench.map); }

void C3DSettingsDlg::ShowXYGrid(bool isShown)
{
    m_isLevelShown = isShown;
    if (isShown && !isDefined(m_grid.origin.x))
        SetDefaultGrid();
    isShown ? drawLevelGrid(m_bench.map, m_grid, m_hasLevelFaces) : removeLevelGrid(m_bench.map);
}

void C3DSettingsDlg::ShowVerticalGrid(bool isShown)
{
    m_isVerticalShown = isShown;
    const TscStat &station = m_bench.job.station;
    if (isShown) {
        drawVerticalGrid(m_bench.map, station.referenceA, station.referenceB, m_verticalHeight, m_hasVerticalFaces,
            m_hasVerticalEdges);
    } else {
        removeVerticalGrid(m_bench.map);
    }
}

void C3DSettingsDlg::OnInitDialog()
{
    if (!isDefined(m_grid.origin.x))
        SetDefaultGrid();
    showValues();
}

void C3DSettingsDlg::showValues()
{
    for (const Length &length : m_lengths)
        length.field->setValue(*length.value);
}

/// Draws the grids with the values of the fields. A field that cannot be read keeps its last value.
void C3DSettingsDlg::preview()
{
    for (const Length &length : m_lengths)
        *length.value = length.field->value().value_or(*length.value);
    ShowXYGrid(m_isLevelShown);
    ShowVerticalGrid(m_isVerticalShown);
}

bool C3DSettingsDlg::readValues()
{
    for (const Length &length : m_lengths) {
        double value = undefined;
        if (!(length.value == &m_grid.origin.z ? length.field->readOptionalInto(value) : length.field->readInto(value)))
            return false;
        if (length.isSize && !(value > 0)) {
            CPrompt(title()).ShowMessage(CLoadStr(text::MapGridSizeRefused).arg(length.field->accessibleName()));
            form()->refuse(length.field);
            return false;
        }
        *length.value = value;
    }
    if (canBeDrawn(m_grid))
        return true;
    CPrompt(title()).ShowMessage(CLoadStr(text::MapGridTooFine).arg(maxCellsPerRow));
    return false;
}

void C3DSettingsDlg::OnOK()
{
    if (!readValues())
        return;
    preview();
    saveGrid();
    CXGDialog::OnOK();
}

void C3DSettingsDlg::OnCancel()
{
    loadGrid();
    ShowXYGrid(m_isLevelShown);
    showValues();
    CXGDialog::OnCancel();
}
