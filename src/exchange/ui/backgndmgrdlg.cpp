#include "exchange/ui/backgndmgrdlg.h"

#include "exchange/backgrounds/backgroundlayers.h"
#include "exchange/fileunit.h"
#include "exchange/ui/exchangerun.h"
#include "exchange/ui/layeroptiondlgs.h"
#include "text_exchange.h"
#include "text_shell.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"
#include "units/surveyutility.h"

#include <QFileInfo>
#include <QKeyEvent>
#include <QScrollBar>
#include <QVBoxLayout>

namespace {

enum Command { DeleteCommand = 1157, PropertiesCommand = 1151 };
enum Column { EyeColumn, NameColumn };

bool isFile(const RecTree *node) { return node && !node->file.isEmpty() && node->kind != RecTree::Database; }

bool hasProperties(const RecTree *node)
{
    return isFile(node) && node->kind != RecTree::LandXmlFile && !node->unreadState;
}

RowModel::Row rowOf(const RecTree &node, const QString &prefix)
{
    constexpr const char *eyes[] = {"eye-slash", "eye", "circle-half"}; // the indices are those of RecTree::Shown
    return {.texts = {QString(), prefix + node.title()}, .icon = QLatin1String(eyes[node.shown()])};
}

} // namespace

QVariant CBackGndMgrDlg::Rows::data(const QModelIndex &index, int role) const
{
    return role == Qt::TextAlignmentRole ? int(Qt::AlignLeft | Qt::AlignVCenter) : RowModel::data(index, role);
}

CBackGndMgrDlg::CBackGndMgrDlg(
    BackgroundLayers &layers, const CSurveyUtility &units, QString &lastFolder, QWidget *parent)
    : CXGDialog(parent),
      m_layers(layers),
      m_units(units),
      m_lastFolder(lastFolder),
      m_rows({QString(), CLoadStr(text::LayersTitle)}),
      m_list(new GridView(&m_rows)),
      m_unit(new CComboEx),
      m_unitField(new FormField(CLoadStr(text::FileUnit), m_unit))
{
    SetTitle(CLoadStr(text::LayersTitle));
    SetHelpPage(QStringLiteral("DXF_Layer_Manager.htm"));
    SetOkButton(CLoadStr(text::LayerAddButton), QStringLiteral("plus-lg"));
    addButton(CLoadStr(text::LayerDeleteButton), QStringLiteral("trash"), DeleteCommand);
    addButton(CLoadStr(text::LayerPropertiesButton), QStringLiteral("sliders"), PropertiesCommand);
    SetDoneButton();
    m_list->setHeadingsShown(false);
    m_list->setWideColumn(NameColumn);
    auto *page = new QWidget;
    auto *column = new QVBoxLayout(page);
    column->setContentsMargins({});
    column->setSpacing(Theme::gap);
    column->addWidget(m_list, 1);
    column->addWidget(m_unitField);
    setContent(page);
    setFirstField(m_list);
    for (const auto &[length, name] : unitsOfDrawings())
        m_unit->AddItem(name, length);
    connect(m_unit, &QComboBox::activated, this, &CBackGndMgrDlg::changeUnit);
    connect(m_list, &GridView::rowSelected, this, &CBackGndMgrDlg::showUnit);
    connect(m_list, &GridView::clicked, this, &CBackGndMgrDlg::tapped);
    connect(m_list, &GridView::chosen, this, [this] {
        if (m_list->currentIndex().column() == NameColumn && hasProperties(selectedNode()))
            showProperties();
    });
}

void CBackGndMgrDlg::OnInitDialog()
{
    m_layers.RefreshLayers();
    fill(&m_layers.layers().back());
}

void CBackGndMgrDlg::fill(const RecTree *selected)
{
    QList<RowModel::Row> rows;
    m_nodes.clear();
    for (RecTree &layer : m_layers.layers()) {
        const bool isUnfolded = &layer == m_unfolded;
        rows << rowOf(layer, layer.children.empty() ? QString() : isUnfolded ? u"−  "_qs : u"+  "_qs);
        m_nodes.push_back(&layer);
        for (RecTree &child : std::span(layer.children).first(isUnfolded ? layer.children.size() : 0)) {
            rows << rowOf(child, u"\u2003\u2003"_qs);
            m_nodes.push_back(&child);
        }
    }
    const int scrolled = m_list->verticalScrollBar()->value();
    m_rows.setRows(rows);
    m_list->doItemsLayout();
    m_list->verticalScrollBar()->setValue(scrolled);
    if (const auto row = std::ranges::find(m_nodes, selected); row != m_nodes.end())
        m_list->setCurrentIndex(m_rows.index(int(row - m_nodes.begin()), NameColumn));
    showUnit();
    // If the points are the only layer, the next step is to add a file; otherwise it is to return to the map.
    setPrimaryButton(m_layers.layers().size() == 1 ? okButton() : cancelButton());
}

RecTree *CBackGndMgrDlg::selectedNode() const
{
    return m_list->selectedRow() < 0 ? nullptr : m_nodes[std::size_t(m_list->selectedRow())];
}

RecTree *CBackGndMgrDlg::selectedDrawing() const
{
    const RecTree *node = selectedNode();
    const auto holds = [node](const RecTree &layer) {
        return &layer == node
            || std::ranges::any_of(layer.children, [node](const RecTree &part) { return &part == node; });
    };
    const auto layer = std::ranges::find_if(m_layers.layers(), holds);
    const bool isDrawing = layer != m_layers.layers().end() && layer->kind == RecTree::DxfFile && !layer->unreadState;
    return isDrawing ? &*layer : nullptr;
}

void CBackGndMgrDlg::showUnit()
{
    const RecTree *drawing = selectedDrawing();
    m_unitField->setVisible(drawing);
    if (drawing)
        m_unit->SelectData(drawing->lengthUnit == unit::Display
                ? CSurveyUtility::GetUnitCode(m_units.GetDistanceUnits())
                : drawing->lengthUnit);
}

void CBackGndMgrDlg::changeUnit()
{
    RecTree *drawing = selectedDrawing();
    const auto change = [&](const PercentCallback &progress) {
        ExchangeOutcome outcome = m_layers.changeUnit(*drawing, m_unit->GetSelectedData(), progress);
        if (outcome.isDone())
            outcome.remarks.clear(); // the surveyor has read them when the drawing was added
        return outcome;
    };
    if (runExchange(title(), drawing->file, 0, change).isDone())
        emit layerAdded(m_layers.LayerExtents(*drawing));
    fill(drawing);
}

void CBackGndMgrDlg::tapped(const QModelIndex &cell)
{
    RecTree &node = *m_nodes[std::size_t(cell.row())];
    cell.column() == EyeColumn ? toggle(node) : unfold(node);
}

bool CBackGndMgrDlg::PreTranslateMessage(QKeyEvent *key)
{
    RecTree *node = m_list->hasFocus() ? selectedNode() : nullptr;
    if (node && key->key() == Qt::Key_Space)
        toggle(*node);
    else if (node && (key->key() == Qt::Key_Left || key->key() == Qt::Key_Right))
        unfold(*node);
    else
        return CXGDialog::PreTranslateMessage(key);
    return true;
}

void CBackGndMgrDlg::toggle(RecTree &node)
{
    node.show(node.shown() == RecTree::Hidden);
    m_layers.apply();
    fill(&node);
}

void CBackGndMgrDlg::unfold(RecTree &node)
{
    if (node.children.empty())
        return;
    m_unfolded = m_unfolded == &node ? nullptr : &node;
    fill(&node);
}

bool CBackGndMgrDlg::addLayer(AddType type)
{
    constexpr const char *patterns[] = {"*.dxf,*.xml,*.jpg,*.tif", "*.dxf", "*.xml"};
    constexpr int titles[] = {text::LayerChooseFile, text::MenuImportDxf, text::MenuImportLandXml};
    const QString path = askForFile({CLoadStr(titles[type]), helpPage(), QLatin1String(patterns[type]), m_lastFolder});
    if (path.isEmpty())
        return false;
    m_lastFolder = QFileInfo(path).path();
    const auto add = [&](const PercentCallback &progress) { return m_layers.add(path, progress); };
    if (!runExchange(type == AnyType ? title() : CLoadStr(titles[type]), path, 0, add).isDone())
        return false;
    m_unfolded = &m_layers.layers().back();
    fill(m_unfolded);
    emit layerAdded(m_layers.LayerExtents(*m_unfolded));
    return true;
}

void CBackGndMgrDlg::OnCommand(int command) { command == DeleteCommand ? deleteLayer() : showProperties(); }

void CBackGndMgrDlg::deleteLayer()
{
    const RecTree *node = selectedNode();
    if (!isFile(node)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::LayerNotDeletable));
    } else if (node->kind == RecTree::LandXmlFile && PageStack::of(this).hasHiddenPages()) {
        CPrompt(title()).ShowMessage(CLoadStr(text::LayerInUse)); // such as the editor of one of its roads
    } else if (m_layers.remove(*node)) {
        m_unfolded = nullptr;
        fill(nullptr);
    }
}

void CBackGndMgrDlg::showProperties()
{
    RecTree *node = selectedNode();
    if (!hasProperties(node))
        return CPrompt(title()).ShowMessage(CLoadStr(text::LayerHasNoProperties));
    const int result
        = node->kind == RecTree::DxfFile ? CBackGndDXFDlg(*node).DoModal() : CBackGndImageDlg(*node, m_units).DoModal();
    if (result == Ok)
        m_layers.apply();
}
