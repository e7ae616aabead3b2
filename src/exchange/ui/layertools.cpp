#include "exchange/ui/layertools.h"

#include "datamodel/roads/alignment.h"
#include "exchange/backgrounds/backgroundlayers.h"
#include "exchange/backgrounds/designlines.h"
#include "exchange/dxf/dxfcollectionqm.h"
#include "exchange/dxf/dxflinework.h"
#include "exchange/ui/backgndmgrdlg.h"
#include "kit/device/devicefolders.h"
#include "mapview/mapcamera.h"
#include "mapview/ndcview.h"
#include "project/ui/dialogquestions.h"
#include "project/ui/memorycheck.h"
#include "shell/keymap.h"
#include "shell/mappick.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "text_exchange.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

class LayerTools : public QObject {
public:
    explicit LayerTools(Workbench &bench)
        : m_bench(bench),
          m_layers(bench.subjects.make<BackgroundLayers>(bench.project, bench.coding, bench.model, bench.questions)),
          m_lastFolder(bench.folders.projects)
    {
        connect(&m_layers, &BackgroundLayers::changed, &bench.map, &NDCView::UpdateSafe);
        m_layers.hasMemoryFor = std::bind_front(&MemoryCheck::CheckMemoryForImage, &bench.subjects.get<MemoryCheck>());
    }

    /// Shows the list of layers. If `addNow` is given, the surveyor first chooses a file of this type, and the list is
    /// shown only if the file was added. Returns whether the list was shown.
    bool ShowPage(std::optional<CBackGndMgrDlg::AddType> addNow = std::nullopt)
    {
        if (!m_bench.project.isOpen())
            return false;
        CBackGndMgrDlg dialog(m_layers, m_bench.units, m_lastFolder, &m_bench.frame);
        connect(&dialog, &CBackGndMgrDlg::layerAdded, this, &LayerTools::showOnMap);
        if (addNow && !dialog.addLayer(*addNow))
            return false;
        m_bench.menu.SetSuppressReturn(true);
        dialog.DoModal();
        return true;
    }
    /// Adds a design without showing the list of layers.
    void importDesign()
    {
        CBackGndMgrDlg dialog(m_layers, m_bench.units, m_lastFolder, &m_bench.frame);
        connect(&dialog, &CBackGndMgrDlg::layerAdded, this, &LayerTools::showOnMap);
        dialog.addLayer(CBackGndMgrDlg::LandXml);
    }

    void storeLine(const MapPick &pick);

private:
    void showOnMap(const scene::Box &extents)
    {
        m_bench.map.LookFromAbove(zoomedTo(m_bench.map.GetCamera(), extents, true));
        m_bench.map.UpdateSafe();
    }

    Workbench &m_bench;
    BackgroundLayers &m_layers;
    QString m_lastFolder;
};

/// Returns what a tap on a drawing selects: a marker, a vertex near the tap if the present tool takes points, or else
/// the line. Returns nullopt if the tool can use none of these.
std::optional<MapPick> readDrawing(const Workbench &bench, const DXFObjectQM &layer, scene::Key item)
{
    constexpr double fingerPixels = 16;
    if (const auto marker = layer.PointFromMarker(item))
        return MapPick{.origin = MapPick::Drawing, .point = *marker};
    const PntXYZ tapped = bench.frame.tappedPlace();
    const auto vertex = layer.pointFromVertex(item, tapped);
    if (!vertex)
        return std::nullopt;
    const PickMode mode = bench.view.pickMode();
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

/// Returns the line of a parcel or a plan feature that was tapped.
MapPick readDesignLine(const Workbench &bench, const CoordGeom &geometry)
{
    MapPick pick{.kind = MapPick::Line,
        .origin = MapPick::Drawing,
        .path = pathOf(geometry),
        .name = geometry.parent() ? QString::fromUtf8(geometry.parent()->rawName()) : QString()};
    pick.segment = segmentNear(pick.path, bench.frame.tappedPlace());
    return pick;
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
    if (const auto failure
        = CreatePointsFromLinework(m_bench.project, m_bench.coding, pick.path, answer == CPrompt::Extra, stored))
        CPrompt(question.title()).ShowMessage(failure->text);
    else
        showStoredNotice(stored, answer == CPrompt::Extra);
}

} // namespace

void installLayerTools(Workbench &bench)
{
    auto &tools = bench.subjects.make<LayerTools>(bench);
    const auto show = [&tools] { tools.ShowPage(); };
    bench.menu.bind(MenuId::BackgroundLayers, show);
    for (const auto &[entry, type] :
        {std::pair{MenuId::ImportDxf, CBackGndMgrDlg::Dxf}, {MenuId::ImportLandXml, CBackGndMgrDlg::LandXml}})
        bench.menu.bindWithFollowUp(entry,
            [&tools, type] { return tools.ShowPage(type) ? MenuFollowUp::ClosesForTool : MenuFollowUp::StaysOnPage; });
    bench.keys.bindWhenIdle(KeyId::MapLayers, show);
    bench.viewBar.offer(CViewControlDlg::BackgroundLayers);
    QObject::connect(&bench.viewBar, &CViewControlDlg::commandGiven, &tools, [show](int command) {
        if (command == CViewControlDlg::BackgroundLayers)
            show();
    });

    bench.frame.addPickReader([&bench](Object *object, scene::Key item) {
        const auto layer = dynamic_cast<const DXFObjectQM *>(object);
        return layer ? readDrawing(bench, *layer, item) : std::nullopt;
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
