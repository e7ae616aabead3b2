#include "coding/ui/automapattrdlg.h"

#include "coding/automap.h"
#include "coding/ui/codeswatch.h"
#include "datamodel/tables/featurecodes.h"
#include "text_coding_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/lists/searchedlist.h"
#include "uikit/ui/theme/theme.h"

#include <QListWidget>
#include <QPainter>
#include <QStyledItemDelegate>

namespace {

constexpr int pictureSize = 36;
constexpr int cellSize = 60;
constexpr int colourCount = 255;
constexpr int maxTextLength = 50;
constexpr double maxSymbolSize = 9.99;
constexpr int captions[] = {text::CodeSymbol, text::CodePointColour, text::CodeLineColour}; // indexed by Picker

class PictureCells : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override { return {cellSize, cellSize}; }
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        if (option.state & QStyle::State_Selected) {
            painter->setPen(QPen(Theme::current().colour(Tone::Accent), 3));
            painter->drawRoundedRect(option.rect.adjusted(2, 2, -2, -2), Theme::radius, Theme::radius);
        }
        painter->drawPixmap(
            option.rect.topLeft() + QPoint(Theme::gap, Theme::gap), index.data(Qt::DecorationRole).value<QPixmap>());
    }
};

/// Shows pictures of which the surveyor taps one. Returns its index, or nullopt if the surveyor cancelled.
std::optional<int> choosePicture(const QString &title, const QList<QPixmap> &pictures, int present, QWidget *parent)
{
    CXGDialog dialog(parent);
    dialog.SetTitle(title);
    dialog.SetHelpPage(QStringLiteral("automap_library.htm"));
    dialog.SetHeaderStyle(CXGDialog::CancelOnly);
    auto *grid = new QListWidget;
    grid->setViewMode(QListView::IconMode);
    grid->setMovement(QListView::Static);
    grid->setResizeMode(QListView::Adjust);
    grid->setVerticalScrollMode(QListView::ScrollPerPixel);
    grid->setItemDelegate(new PictureCells(grid));
    scrollByDragging(*grid);
    for (const QPixmap &picture : pictures)
        (new QListWidgetItem(grid))->setData(Qt::DecorationRole, picture);
    grid->setCurrentRow(present);
    for (const auto signal : {&QListWidget::itemClicked, &QListWidget::itemActivated})
        QObject::connect(grid, signal, &dialog, [&] { dialog.EndDialog(CXGDialog::Ok); });
    dialog.setContent(grid);
    return dialog.DoModal() == CXGDialog::Ok ? std::optional(grid->currentRow()) : std::nullopt;
}

} // namespace

/// A button that shows the present choice beside its caption.
class PictureButton : public CBtn {
public:
    explicit PictureButton(const QString &caption) : CBtn(caption, {}) { }
    void setPicture(const QPixmap &picture)
    {
        m_picture = picture;
        update();
    }

protected:
    void paintEvent(QPaintEvent *event) override
    {
        CBtn::paintEvent(event);
        QPainter(this).drawPixmap(2 * Theme::gap, (height() - pictureSize) / 2, m_picture);
    }

private:
    QPixmap m_picture;
};

CDlgAutomapAttr::CDlgAutomapAttr(AutomapCollectionQM &list, QWidget *parent) : CXGDialog(parent), m_list(list)
{
    SetHelpPage(QStringLiteral("automap_library.htm"));
    SetOkButton(CLoadStr(text::CodeStyleSave));
    m_description = form()->addText(CLoadStr(text::CodeDescription));
    m_description->setMaxLength(maxTextLength);
    m_connect = form()->addSwitch(CLoadStr(text::CodeJoinsPoints));
    m_symbol = addPicker(Symbol);
    m_size = form()->addNumber(CLoadStr(text::CodeSymbolSize));
    m_pointColour = addPicker(PointColour);
    m_lineColour = addPicker(LineColour);
    m_layer = form()->addText(CLoadStr(text::CodeLayer));
    m_layer->setMaxLength(maxTextLength);
    auto *layers = new CBtn(CLoadStr(text::CodeLayers), QStringLiteral("layers"));
    form()->addWidget(layers, true);
    m_outOfSurfaces = form()->addSwitch(CLoadStr(text::CodeOutOfSurfaces));

    connect(layers, &CBtn::clicked, this, &CDlgAutomapAttr::chooseLayer);
    connect(m_connect, &SwitchBtn::clicked, this, [this](bool isOn) { showIfFailed(m_entry->SetConnect(isOn)); });
    connect(m_outOfSurfaces, &SwitchBtn::clicked, this,
        [this](bool isOn) { showIfFailed(m_entry->SetExcludeFromSurface(isOn)); });
}

PictureButton *CDlgAutomapAttr::addPicker(Picker picker)
{
    auto *button = new PictureButton(CLoadStr(captions[picker]));
    form()->addWidget(button, true);
    connect(button, &CBtn::clicked, this, [this, picker] { ShowPicker(picker); });
    return button;
}

int CDlgAutomapAttr::DoModalForCode(AutomapObjectQM &entry)
{
    m_entry = &entry;
    SetTitle(CLoadStr(text::CodeStyleTitle));
    SetSubtitle(entry.getName());
    LoadFields();
    return DoModal();
}

void CDlgAutomapAttr::LoadFields()
{
    const FEATURE_CONTROL &feature = m_entry->feature();
    m_description->setText(feature.description);
    m_size->setText(QString::number(feature.symbolSize, 'f', 2));
    m_layer->setText(feature.lineLayer);
    m_connect->setChecked(feature.isConnected());
    m_outOfSurfaces->setChecked(feature.staysOutOfSurfaces);
    showPictures();
}

void CDlgAutomapAttr::showPictures()
{
    const FEATURE_CONTROL &feature = m_entry->feature();
    m_symbol->setPicture(symbolPicture(m_list, feature.symbolNumber, feature.symbolColour, pictureSize));
    m_pointColour->setPicture(colourPicture(m_list, feature.symbolColour, pictureSize));
    m_lineColour->setPicture(colourPicture(m_list, feature.lineColour, pictureSize));
}

void CDlgAutomapAttr::ShowPicker(Picker picker)
{
    const FEATURE_CONTROL &feature = m_entry->feature();
    const int size = cellSize - 2 * Theme::gap;
    QList<QPixmap> pictures;
    for (int i = 0; i < (picker == Symbol ? AutomapObjectQM::markerSymbols : colourCount); ++i)
        pictures << (picker == Symbol ? symbolPicture(m_list, i, feature.symbolColour, size)
                                      : colourPicture(m_list, i, size));
    const int present[] = {feature.symbolNumber, feature.symbolColour, feature.lineColour};
    const auto chosen = choosePicture(CLoadStr(captions[picker]), pictures, present[picker], this);
    if (!chosen)
        return;
    showIfFailed(picker == Symbol   ? m_entry->SetMarkerSymbol(*chosen)
            : picker == PointColour ? m_entry->SetMarkerColour(*chosen)
                                    : m_entry->SetLineColour(*chosen));
    showPictures();
}

void CDlgAutomapAttr::chooseLayer()
{
    QStringList layers;
    for (const auto &entry : m_list)
        layers << entry->feature().lineLayer;
    layers.removeDuplicates();
    QList<RowModel::Row> rows;
    for (const QString &layer : layers)
        rows.append({.texts = {layer}, .data = layer});
    if (const auto chosen
        = chooseFromList(CLoadStr(text::CodeLayers), {CLoadStr(text::CodeLayer)}, rows, m_layer->text(), {}, this))
        m_layer->setText(chosen->toString());
}

bool CDlgAutomapAttr::showIfFailed(const std::optional<Failure> &failure)
{
    if (failure)
        CPrompt(title()).ShowMessage(failure->text);
    return !failure;
}

void CDlgAutomapAttr::OnOK()
{
    const double size = m_size->text().toDouble();
    if (m_size->isModified() && !(size > 0 && size <= maxSymbolSize)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::CodeSizeRefused));
        return form()->refuse(m_size);
    }
    if (showIfFailed(m_entry->SetDescText(m_description->text().trimmed()))
        && showIfFailed(m_entry->SetMarkerSize(size)) && showIfFailed(m_entry->SetLineLayer(m_layer->text().trimmed())))
        CXGDialog::OnOK();
}
