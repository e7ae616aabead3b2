#include "exchange/ui/layertools.h"

#include "datamodel/roads/alignment.h"
#include "exchange/backgrounds/backgroundlayers.h"
#include "exchange/backgrounds/designlines.h"
#include "exchange/dxf/dxfcollectionqm.h"
#include "exchange/dxf/dxflinework.h"
#include "exchange/statedsystem.h"
#include "exchange/ui/axesquestion.h"
#include "exchange/ui/backgndmgrdlg.h"
#include "exchange/zeroheights.h"
#include "kit/device/devicefolders.h"
#include "mapview/mapcamera.h"
#include "mapview/ndcview.h"
#include "project/projectcoordsys.h"
#include "project/ui/dialogquestions.h"
#include "project/ui/memorycheck.h"
#include "shell/keymap.h"
#include "shell/mapcommands.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "text_exchange.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QScopedValueRollback>

namespace {

class LayerTools : public QObject {
public:
    explicit LayerTools(Workbench &bench)
        : m_bench(bench),
          m_layers(bench.subjects.make<BackgroundLayers>(bench.project, bench.coding, bench.model, bench.questions)),
          m_lastFolder(bench.folders.projects)
    {
        connect(&m_layers, &BackgroundLayers::changed, &bench.map, &NDCView::UpdateSafe);
        m_layers.mayTake = [&bench](const scene::Box &area, const QString &file) {
            return bench.coordSys.confirmArea(CLoadStr(text::LayersTitle), area, statedSystem(file));
        };
        m_layers.axesOf = [&bench](const scene::Box &area, const QString &file) {
            return askForAxes(bench.coordSys, CLoadStr(text::LayersTitle), area, statedSystem(file));
        };
        m_layers.fits = [&bench](const scene::Box &area) {
            return bench.coordSys.doubtAbout(area).isEmpty() || bench.coordSys.axesThatFit(area);
        };
        m_layers.hasMemoryFor = std::bind_front(&MemoryCheck::CheckMemoryForImage, &bench.subjects.get<MemoryCheck>());
    }

    /// With a type, the surveyor chooses a file first, and the list is shown once it was added. False: it was not.
    bool ShowPage(std::optional<CBackGndMgrDlg::AddType> addNow = std::nullopt)
    {
        if (!m_bench.project.isOpen())
            return false;
        CBackGndMgrDlg dialog(m_layers, m_bench.units, m_lastFolder, &m_bench.frame);
        connect(&dialog, &CBackGndMgrDlg::layerAdded, this, &LayerTools::showOnMap);
        if (addNow && !dialog.addLayer(*addNow))
            return false;
        m_bench.menu.SetSuppressReturn(true);
        if (dialog.DoModal() == CBackGndMgrDlg::ShowRoads)
            m_bench.menu.runEntry(MenuId::Roads);
        return true;
    }
    /// Adds a design without showing the list of layers.
    void importDesign()
    {
        CBackGndMgrDlg dialog(m_layers, m_bench.units, m_lastFolder, &m_bench.frame);
        connect(&dialog, &CBackGndMgrDlg::layerAdded, this, &LayerTools::showOnMap);
        dialog.addLayer(CBackGndMgrDlg::LandXml);
    }

    std::optional<MapPick> pickInDrawing(const DXFObjectQM &layer, scene::Key item);
    void settleHeights(MapPick &pick);
    void storeLine(const MapPick &pick);

private:
    RecTree *drawingOf(scene::Key item);
    void showOnMap(const scene::Box &extents)
    {
        m_bench.map.LookFromAbove(zoomedTo(m_bench.map.GetCamera(), extents, true));
        m_bench.map.UpdateSafe();
    }

    Workbench &m_bench;
    BackgroundLayers &m_layers;
    QString m_lastFolder;
};

/// A tap near a vertex means that point, unless the tool wants lines only.
std::optional<MapPick> readDrawing(const Workbench &bench, const DXFObjectQM &layer, scene::Key item)
{
    constexpr double fingerPixels = 16;
    if (const auto marker = layer.PointFromMarker(item))
        return MapPick{.origin = MapPick::Drawing, .point = *marker};
    const PntXYZ tapped = bench.frame.tappedPlace();
    const auto vertex = layer.pointFromVertex(item, tapped);
    if (!vertex)
        return std::nullopt;
    const PickMode mode = bench.view.pickedKind();
    const bool takesPoints
        = mode == PickMode::Everything || mode == PickMode::Points || mode == PickMode::PointsAndLines;
    if (takesPoints && dist(*vertex, tapped) * bench.map.view().pixelsPerUnit() <= fingerPixels)
        return MapPick{.origin = MapPick::Drawing, .point = *vertex};
    if (mode == PickMode::Points)
        return std::nullopt;
    return MapPick{.kind = MapPick::Line,
        .origin = MapPick::Drawing,
        .path = layer.wholeLine(item),
        .segment = layer.segmentNear(item, tapped),
        .name = layer.getName()};
}

/// Of a parcel or a plan feature.
MapPick readDesignLine(const Workbench &bench, const CoordGeom &geometry)
{
    MapPick pick{.kind = MapPick::Line,
        .origin = MapPick::Drawing,
        .path = pathOf(geometry),
        .name = geometry.parent() ? QString::fromUtf8(geometry.parent()->rawName()) : QString()};
    pick.segment = segmentNear(pick.path, bench.frame.tappedPlace());
    return pick;
}

/// Null when the drawing is gone.
RecTree *LayerTools::drawingOf(scene::Key item)
{
    const auto layer = dynamic_cast<const DXFObjectQM *>(m_bench.map.ObjectFromKey(item));
    const auto drawing = std::ranges::find_if(
        m_layers.layers(), [&](const RecTree &each) { return layer && each.file == layer->getFile(); });
    return drawing == m_layers.layers().end() ? nullptr : &*drawing;
}

static ZeroHeights heightsOf(const MapPick &pick)
{
    ZeroHeights heights;
    if (pick.kind == MapPick::Point)
        heights.add(pick.point.z);
    for (const PathVertex &vertex : pick.path.vertices)
        heights.add(vertex.point.z);
    return heights;
}

std::optional<MapPick> LayerTools::pickInDrawing(const DXFObjectQM &layer, scene::Key item)
{
    auto pick = readDrawing(m_bench, layer, item);
    const RecTree *drawing = drawingOf(item);
    if (!pick || !drawing)
        return pick;
    if (drawing->isZeroMissing.value_or(false))
        pick->dropZeroHeights();
    pick->hasDoubtfulHeights = !drawing->isZeroMissing && heightsOf(*pick).areDoubtful();
    return pick;
}

/// A vertex that was never levelled lies at 0 in a drawing with heights. It would be a pit in the next surface, and a
/// stake far below the ground.
void LayerTools::settleHeights(MapPick &pick)
{
    if (!pick.hasDoubtfulHeights)
        return;
    RecTree *drawing = drawingOf(pick.key);
    if (drawing && !drawing->isZeroMissing) {
        drawing->isZeroMissing = heightsOf(pick).areMissing(m_bench.questions, drawing->name);
        m_layers.apply();
    }
    if (!drawing || *drawing->isZeroMissing)
        pick.dropZeroHeights();
    pick.hasDoubtfulHeights = false;
}

void LayerTools::storeLine(const MapPick &pick)
{
    if (pick.origin != MapPick::Drawing)
        return;
    CPrompt question(CLoadStr(text::DxfStoreLineTitle));
    question.SetOkButton(CLoadStr(text::DxfStorePoints));
    question.SetExtraButton(CLoadStr(text::DxfStoreWithLine));
    const int answer = question.PromptWithExtraButton(CLoadStr(text::DxfStoreLineQuestion).arg(pick.name));
    if (answer == 0)
        return;
    QStringList stored;
    const QScopedValueRollback from(m_layers.storedFrom, pick.name);
    if (const auto failure
        = CreatePointsFromLinework(m_bench.project, m_bench.coding, pick.path, answer == CPrompt::Extra, stored))
        m_bench.questions.tell(question.title(), failure->text);
    else
        sayStored(stored);
}

} // namespace

void installLayerTools(Workbench &bench)
{
    auto &tools = bench.subjects.make<LayerTools>(bench);
    const auto show = [&tools] { tools.ShowPage(); };
    bench.menu.bind(MenuId::BackgroundLayers, show);
    for (const auto &[entry, type] :
        {std::pair{MenuId::ImportDxf, CBackGndMgrDlg::Dxf}, {MenuId::ImportLandXml, CBackGndMgrDlg::LandXml}})
        bench.menu.bindDeciding(
            entry, [&tools, type] { return tools.ShowPage(type) ? MenuThen::ClosesForTool : MenuThen::StaysOnPage; });
    bench.keys.bindAtRest(KeyId::MapLayers, show);
    bench.viewBar.offer(CViewControlDlg::BackgroundLayers);
    QObject::connect(&bench.viewBar, &CViewControlDlg::commandGiven, &tools, [show](int command) {
        if (command == CViewControlDlg::BackgroundLayers)
            show();
    });

    bench.frame.settleHeights = std::bind_front(&LayerTools::settleHeights, &tools);
    bench.frame.addPickReader([&tools](Object *object, scene::Key item) {
        const auto layer = dynamic_cast<const DXFObjectQM *>(object);
        return layer ? tools.pickInDrawing(*layer, item) : std::nullopt;
    });
    bench.frame.addPickReader([&bench](Object *object, scene::Key) {
        const auto geometry = dynamic_cast<const CoordGeom *>(object);
        return geometry ? std::optional(readDesignLine(bench, *geometry)) : std::nullopt;
    });
    const auto store = [&tools](const MapPick &pick) { tools.storeLine(pick); };
    bench.commands.bind(MapCommand::StoreLine, store);
    bench.commands.bind(MapCommand::ImportDesign, [&tools](const MapPick &) { tools.importDesign(); });
    if (!bench.commands.isBound(MapCommand::OpenLine))
        bench.commands.bind(MapCommand::OpenLine, store);
}
