#include "uikit/ui/lists/gridview.h"

#include "uikit/rowmodel.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/lists/celleditor.h"
#include "uikit/ui/lists/focusring.h"
#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QEvent>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMetaMethod>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTextBoundaryFinder>
#include <QTimer>

namespace {

constexpr int margin = 16;
constexpr int narrowMargin = 4;
constexpr int barWidth = 6; // width of the bar that marks the selected row
constexpr int iconSize = 28;
constexpr int boxSize = 28;
constexpr int rowsMeasured = 100; // the first rows are enough to choose the widths of the columns

/// Returns the side on which a column is aligned. Unless the model decides, the last column is on the right and the
/// others on the left. In rows of two lines, columns between the first and the last of a line are centred.
Qt::Alignment sideOf(const GridView &grid, const QModelIndex &index)
{
    const TwoLines &lines = grid.twoLines();
    const int column = index.column();
    if (const QVariant aligned = index.data(Qt::TextAlignmentRole); aligned.isValid())
        return Qt::Alignment(aligned.toInt()) & Qt::AlignHorizontal_Mask;
    if (lines.isUsed() && lines.holds(column))
        return lines.isFirstOfLine(column) ? Qt::AlignLeft
            : lines.isLastOfLine(column)   ? Qt::AlignRight
                                           : Qt::AlignHCenter;
    return column > 0 && column == index.model()->columnCount() - 1 ? Qt::AlignRight : Qt::AlignLeft;
}

/// Returns the colour of an icon. The warning sign for a value outside its limit is red, as elsewhere.
Tone toneOf(const QString &icon) { return icon == u"exclamation-triangle-fill" ? Tone::Bad : Tone::Text; }

QString textOf(const QModelIndex &index) { return withSpacedUnits(index.data().toString()); }

/// Returns the caption with a line break at the best place, if that makes it narrower.
QString inTwoLines(const QString &caption, const QFontMetrics &metrics)
{
    QString narrowest = caption;
    QTextBoundaryFinder breaks(QTextBoundaryFinder::Line, caption);
    for (int at = int(breaks.toNextBoundary()); at > 0 && at < caption.size(); at = int(breaks.toNextBoundary())) {
        const QString broken = caption.left(at).trimmed() + u'\n' + caption.mid(at);
        if (metrics.size(0, broken).width() < metrics.size(0, narrowest).width())
            narrowest = broken;
    }
    return narrowest;
}

class Cells : public QStyledItemDelegate {
public:
    explicit Cells(GridView *grid) : QStyledItemDelegate(grid), m_grid(*grid) { }

    static QFont fontOf(bool isMain, bool isSelected)
    {
        const Theme &theme = Theme::current();
        return isMain ? theme.font(20, isSelected ? 700 : 500) : theme.font(18, isSelected ? 500 : 400);
    }

    static int textWidthOf(const QModelIndex &index, bool isMain)
    {
        return QFontMetrics(fontOf(isMain, true)).horizontalAdvance(textOf(index)) + 2;
    }

    /// Returns the width of the icon and check box before the text.
    static int leadOf(const QModelIndex &index)
    {
        int width = 0;
        if (!index.data(RowModel::IconRole).toString().isEmpty() || index.data(Qt::DecorationRole).isValid())
            width += iconSize + 12;
        if (index.data(Qt::CheckStateRole).isValid())
            width += boxSize + (index.data().toString().isEmpty() ? 0 : 12);
        return width;
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const Theme &theme = Theme::current();
        const bool isSelected = option.state & QStyle::State_Selected;
        const qreal ratio = painter->device()->devicePixelRatio();
        QRect cell = option.rect;
        const Tone ground = option.features & QStyleOptionViewItem::Alternate ? Tone::Ground : Tone::Surface;
        painter->fillRect(cell, theme.colour(isSelected ? Tone::AccentSoft : ground));
        painter->fillRect(cell.x(), cell.bottom(), cell.width(), 1, theme.colour(Tone::Divider));
        if (isSelected && index.column() == 0)
            painter->fillRect(cell.x(), cell.y(), barWidth, cell.height() - 1, theme.colour(Tone::Accent));
        cell = m_grid.insideOf(cell, index.column());

        if (const QVariant check = index.data(Qt::CheckStateRole); check.isValid()) {
            const QRect box(cell.x(), cell.center().y() - boxSize / 2, boxSize, boxSize);
            paintBox(*painter, box, check.toInt() == Qt::Checked, ratio);
            cell.setLeft(box.right() + 12);
        }
        // The model provides the name of an icon, or a picture of the same size.
        const QString icon = index.data(RowModel::IconRole).toString();
        const QPixmap picture = icon.isEmpty() ? index.data(Qt::DecorationRole).value<QPixmap>()
                                               : icons::pixmap(icon, iconSize, theme.colour(toneOf(icon)), ratio);
        if (!icon.isEmpty() || !picture.isNull()) {
            painter->drawPixmap(cell.x(), cell.center().y() - iconSize / 2, picture);
            cell.setLeft(cell.x() + iconSize + 12);
        }
        const TwoLines &lines = m_grid.twoLines();
        if (!lines.carries(index.column()))
            return paintValue(*painter, cell, index, isSelected, option.textElideMode);
        for (const int column : lines.columns())
            paintValue(*painter, lines.placeOf(column, option.rect), index.siblingAtColumn(column), isSelected,
                option.textElideMode);
    }

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const override
    {
        auto *edit = new CEditEx(parent);
        edit->Init(CEditEx::FromKeyPad);
        if (parent->inputMethodHints() & Qt::ImhPreferNumbers)
            edit->setTyping(CEditEx::Numbers);
        edit->setFrame(false);
        edit->setAccessibleName(index.model()->headerData(index.column(), Qt::Horizontal).toString());
        return edit;
    }

    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override
    {
        CEditEx::finishTyping(editor);
        QStyledItemDelegate::setModelData(editor, model, index);
    }

    // Switches a check box after a tap anywhere in its cell, or with the space bar.
    bool editorEvent(
        QEvent *event, QAbstractItemModel *model, const QStyleOptionViewItem &, const QModelIndex &index) override
    {
        if (!(index.flags() & Qt::ItemIsUserCheckable))
            return false;
        const bool isTap = event->type() == QEvent::MouseButtonRelease;
        const bool isKey = event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Space;
        if (!isTap && !isKey)
            return false;
        const bool isOn = index.data(Qt::CheckStateRole).toInt() == Qt::Checked;
        return model->setData(index, isOn ? Qt::Unchecked : Qt::Checked, Qt::CheckStateRole);
    }

protected:
    // Keeps the editor open while its value is fetched in another dialog.
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        return !isFetchingElsewhere(watched, event) && QStyledItemDelegate::eventFilter(watched, event);
    }

private:
    void paintValue(
        QPainter &painter, const QRect &cell, const QModelIndex &index, bool isSelected, Qt::TextElideMode elide) const
    {
        const TwoLines &lines = m_grid.twoLines();
        const int column = index.column();
        const bool isInLines = lines.isUsed() && lines.holds(column);
        const bool isMain = column == m_grid.mainColumn() || (isInLines && lines.isUpper(column));
        const QString text = textOf(index);
        painter.setFont(isMain && isInLines ? fontOfName(text, cell.width()) : fontOf(isMain, isSelected));
        painter.setPen(Theme::current().colour(isMain || isSelected || isInLines ? Tone::Text : Tone::Soft));
        const bool isOpenEnded = text.endsWith(u'…'); // the model has shortened it already, so keep its beginning
        paintText(painter, cell, int(sideOf(m_grid, index) | Qt::AlignVCenter),
            painter.fontMetrics().elidedText(text, isOpenEnded ? Qt::ElideRight : elide, cell.width()));
    }

    // Returns a smaller font for a long name, such as that of a file, so that less of the name is cut.
    static QFont fontOfName(const QString &name, int room)
    {
        constexpr int smallest = 15;
        QFont font = fontOf(true, true);
        for (int size = 19; size >= smallest && QFontMetrics(font).horizontalAdvance(name) > room; --size)
            font = Theme::current().font(size, 700);
        return font;
    }

    // Paints a text. Where the edge of the grid cuts it, an ellipsis shows that, since half a number could be read as
    // another one.
    void paintText(QPainter &painter, const QRect &cell, int alignment, const QString &text) const
    {
        const QFontMetrics metrics = painter.fontMetrics();
        const QRect whole = metrics.boundingRect(cell, alignment, text);
        const int left = qMax(whole.left(), 0), right = qMin(whole.right(), m_grid.viewport()->width() - 1);
        if (left == whole.left() && right == whole.right()) {
            painter.drawText(cell, alignment, text);
        } else if (left < right) {
            const QRect seen(left, cell.y(), right - left + 1, cell.height());
            const bool lacksStart = whole.left() < 0;
            painter.drawText(seen, Qt::AlignVCenter | (lacksStart ? Qt::AlignRight : Qt::AlignLeft),
                metrics.elidedText(text, lacksStart ? Qt::ElideLeft : Qt::ElideRight, seen.width()));
        }
    }

    static void paintBox(QPainter &painter, const QRect &box, bool isOn, qreal ratio)
    {
        const Theme &theme = Theme::current();
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(theme.colour(isOn ? Tone::Accent : Tone::Line), 2));
        painter.setBrush(theme.colour(isOn ? Tone::Accent : Tone::Surface));
        painter.drawRoundedRect(QRectF(box).adjusted(1, 1, -1, -1), 6, 6);
        if (isOn)
            painter.drawPixmap(box.x() + 4, box.y() + 4,
                icons::pixmap(QStringLiteral("check-lg"), boxSize - 8, theme.colour(Tone::OnAccent), ratio));
        painter.restore();
    }

    const GridView &m_grid;
};

class Headings : public QHeaderView {
public:
    explicit Headings(GridView *grid) : QHeaderView(Qt::Horizontal, grid), m_grid(*grid) { }

protected:
    QSize sizeHint() const override
    {
        const int more = m_grid.twoLines().isUsed() ? 8 : m_grid.isCrowded() ? 0 : -8;
        return {0, Theme::current().rowHeight() + more};
    }

    void paintSection(QPainter *painter, const QRect &rect, int section) const override
    {
        const Theme &theme = Theme::current();
        painter->fillRect(rect, theme.colour(Tone::Surface));
        painter->fillRect(rect.x(), rect.bottom(), rect.width(), 1, theme.colour(Tone::Divider));
        const TwoLines &lines = m_grid.twoLines();
        if (!lines.carries(section))
            return paintCaption(*painter, m_grid.insideOf(rect, section), section);
        for (const int column : lines.columns())
            paintCaption(*painter, lines.placeOf(column, rect), column);
    }

    // Sorts by the tapped caption where one section contains the captions of several columns.
    void mousePressEvent(QMouseEvent *event) override
    {
        m_pressed = captionAt(event->position().toPoint());
        if (m_pressed < 0)
            QHeaderView::mousePressEvent(event);
    }

    void mouseReleaseEvent(QMouseEvent *event) override
    {
        if (m_pressed < 0)
            return QHeaderView::mouseReleaseEvent(event);
        const int column = std::exchange(m_pressed, -1);
        if (!isSortIndicatorShown() || captionAt(event->position().toPoint()) != column)
            return;
        const bool isTurned = sortIndicatorSection() == column && sortIndicatorOrder() == Qt::AscendingOrder;
        setSortIndicator(column, isTurned ? Qt::DescendingOrder : Qt::AscendingOrder);
        viewport()->update();
    }

private:
    void paintCaption(QPainter &painter, const QRect &place, int section) const
    {
        constexpr int arrowSize = 20, besideArrow = 6;
        const Theme &theme = Theme::current();
        const bool isSorted = isSortIndicatorShown() && sortIndicatorSection() == section;
        painter.setFont(theme.font(18, isSorted ? 700 : 400));
        painter.setPen(theme.colour(isSorted ? Tone::Text : Tone::Soft));
        const int arrowRoom = isSorted ? arrowSize + besideArrow : 0;
        QStringList lines = m_grid.captionOf(section).split(u'\n');
        for (QString &line : lines)
            line = painter.fontMetrics().elidedText(line, Qt::ElideRight, place.width() - arrowRoom);
        const QString caption = lines.join(u'\n');
        const int width = painter.fontMetrics().size(0, caption).width() + 1;
        const auto side = model()->rowCount() ? sideOf(m_grid, model()->index(0, section)) : Qt::AlignLeft;
        const QRect text
            = QStyle::alignedRect(Qt::LeftToRight, side | Qt::AlignVCenter, {width + arrowRoom, place.height()}, place);
        painter.drawText(text.adjusted(0, 0, -arrowRoom, 0), int(Qt::AlignVCenter | side), caption);
        if (!isSorted)
            return;
        const QString arrow = QLatin1String(sortIndicatorOrder() == Qt::AscendingOrder ? "arrow-up" : "arrow-down");
        painter.drawPixmap(text.right() + 1 - arrowSize, text.center().y() - arrowSize / 2,
            icons::pixmap(arrow, arrowSize, theme.colour(Tone::Text), painter.device()->devicePixelRatio()));
    }

    /// Returns the column whose caption is at this point of a section with several captions; -1 in other sections.
    int captionAt(const QPoint &at) const
    {
        const TwoLines &lines = m_grid.twoLines();
        const int section = logicalIndexAt(at);
        if (!lines.carries(section))
            return -1;
        const QRect cell(sectionViewportPosition(section), 0, sectionSize(section), height());
        return lines.columnAt(at, cell);
    }

    const GridView &m_grid;
    int m_pressed = -1;
};

} // namespace

GridView::GridView(QAbstractItemModel *model, QWidget *parent) : QTableView(parent), m_fitTimer(new QTimer(this))
{
    setItemDelegate(new Cells(this));
    setHorizontalHeader(new Headings(this));
    horizontalHeader()->setSectionsClickable(true);
    horizontalHeader()->setMinimumSectionSize(margin); // so that only fitColumns() decides how wide the columns are
    horizontalHeader()->setSortIndicatorShown(false);
    verticalHeader()->hide();
    // All rows have the same fixed height. Otherwise a list of 100,000 rows would have to ask each of them to know its
    // length.
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    setShowGrid(false);
    setFrameShape(NoFrame);
    new FocusRing(*this);
    setWordWrap(false);
    setTextElideMode(Qt::ElideMiddle); // keeps both ends of a name, in which names usually differ
    setCornerButtonEnabled(false);
    setTabKeyNavigation(false);
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollMode(ScrollPerPixel);
    setEditTriggers(DoubleClicked | EditKeyPressed);
    scrollByDragging(*this);
    connect(this, &QTableView::doubleClicked, this, [this](const QModelIndex &index) {
        if (!(index.flags() & Qt::ItemIsEditable))
            emit chosen(index.row());
        else // the editor of the cell is about to open
            QTimer::singleShot(0, this, [this] { KeyPadSheet::openFor(indexWidget(currentIndex())); });
    });
    // Repaints the texts that the edge cuts.
    connect(horizontalScrollBar(), &QScrollBar::valueChanged, viewport(), qOverload<>(&QWidget::update));
    m_fitTimer->setSingleShot(true);
    connect(m_fitTimer, &QTimer::timeout, this, &GridView::fitColumns);
    connect(
        // The arrow of the sorted column needs room.
        horizontalHeader(), &QHeaderView::sortIndicatorChanged, this, &GridView::fitColumns);
    connect(&Theme::current(), &Theme::changed, this, &GridView::applyTheme);
    applyTheme();
    if (model)
        setModel(model);
}

void GridView::applyTheme()
{
    applyTwoLines();
    fitColumns();
    viewport()->update();
}

void GridView::setModel(QAbstractItemModel *model)
{
    QTableView::setModel(model);
    // Waits, so that the columns are measured only once after many changes in a row.
    const auto fitSoon = [this] { m_fitTimer->start(0); };
    if (model) {
        connect(model, &QAbstractItemModel::modelReset, this, fitSoon);
        connect(model, &QAbstractItemModel::rowsInserted, this, fitSoon);
        connect(model, &QAbstractItemModel::dataChanged, this, fitSoon);
    }
    fitColumns();
}

void GridView::setWideColumn(int column)
{
    m_wideColumn = column;
    fitColumns();
}

void GridView::setMainColumn(int column)
{
    m_mainColumn = column;
    fitColumns();
}

void GridView::setTwoLines(const QList<int> &upper, const QList<int> &lower, const QList<int> &beside)
{
    m_lines = TwoLines(upper, lower);
    m_besideLines = beside;
    fitColumns();
}

void GridView::setSortable(bool isSortable)
{
    horizontalHeader()->setSortIndicatorShown(isSortable);
    setSortingEnabled(isSortable);
}

void GridView::setEmptyText(const QString &text)
{
    m_emptyText = text;
    viewport()->update();
}

int GridView::selectedRow() const
{
    const QItemSelection selection = selectionModel() ? selectionModel()->selection() : QItemSelection();
    return selection.isEmpty() ? -1 : selection.first().top();
}

void GridView::selectRow(int row)
{
    if (row < 0 || !model() || row >= model()->rowCount()) {
        clearSelection();
        return;
    }
    setCurrentIndex(model()->index(row, 0));
    QTableView::selectRow(row);
    scrollTo(model()->index(row, 0));
}

/// Returns the widths that the columns need for their captions and their first rows.
QList<GridView::Width> GridView::widthsOfColumns() const
{
    const bool isSortable = horizontalHeader()->isSortIndicatorShown();
    const QFontMetrics heading(Theme::current().font(18, isSortable ? 700 : 400));
    QList<Width> widths(model()->columnCount());
    for (int column = 0; column < widths.size(); ++column) {
        Width &width = widths[column];
        width.text = horizontalHeader()->isHidden() ? 0 : heading.size(0, captionOf(column)).width();
        if (isSortable && column == horizontalHeader()->sortIndicatorSection())
            width.text += 26;
        width.cell = width.text;
        const bool isMain = column == m_mainColumn || m_lines.isUpper(column);
        for (int row = 0; row < qMin(rowsMeasured, model()->rowCount()); ++row) {
            const QModelIndex cell = model()->index(row, column);
            const int text = Cells::textWidthOf(cell, isMain), lead = Cells::leadOf(cell);
            width.text = qMax(width.text, text);
            width.lead = qMax(width.lead, lead);
            width.cell = qMax(width.cell, lead + text);
        }
        width.cell += marginBefore(column) + m_cellMargin + 2;
    }
    return widths;
}

void GridView::fitColumns()
{
    if (!model() || !model()->columnCount())
        return;
    const bool wasCrowded = std::exchange(m_isCrowded, false);
    m_cellMargin = margin;
    const QList<Width> widths = widthsOfColumns();
    if (!fitLines(widths) && !fitSideBySide(widths))
        narrowMargins();
    if (m_isCrowded != wasCrowded)
        updateGeometries(); // the height of the headings has changed
}

void GridView::narrowMargins()
{
    m_isCrowded = true;
    const QList<Width> widths = widthsOfColumns();
    const int spare = spareRoom(widths) / int(2 * widths.size()) - 1;
    m_cellMargin = qBound(narrowMargin, margin + spare, margin);
    fitSideBySide(widthsOfColumns());
    // If the edge would cut a column, widens the column before it, so that the cut column starts beyond the edge.
    int column = 0, room = viewport()->width();
    while (column < model()->columnCount() && columnWidth(column) <= room)
        room -= columnWidth(column++);
    if (column > 0 && column < model()->columnCount())
        setColumnWidth(column - 1, columnWidth(column - 1) + room);
}

/// Returns the width that the columns leave free; below 0 if they do not fit.
int GridView::spareRoom(const QList<Width> &widths) const
{
    int room = viewport()->width();
    for (const Width &width : widths)
        room -= width.cell;
    return room;
}

/// Arranges the columns in rows of two lines if necessary. Returns false if they are not used.
bool GridView::fitLines(const QList<Width> &widths)
{
    QList<int> texts;
    for (const Width &width : widths)
        texts.append(width.text);
    int room = viewport()->width();
    for (const int column : m_besideLines)
        room -= widths[column].cell;
    m_lines.fit(texts, widths.first().lead, 2 * margin, room);
    applyTwoLines();
    if (!m_lines.isUsed())
        return false;
    for (int column = 0; column < widths.size(); ++column)
        setColumnWidth(column, m_lines.carries(column) ? room : widths[column].cell);
    return true;
}

/// Arranges the columns side by side. Returns false if the grid has to scroll sideways.
bool GridView::fitSideBySide(const QList<Width> &widths)
{
    const int wide = qBound(0, m_wideColumn, int(widths.size()) - 1);
    // If necessary, the wide column shrinks to a third of the grid's width.
    const int least = qMin(widths[wide].cell, viewport()->width() / 3);
    const int wanted = widths[wide].cell + spareRoom(widths);
    for (int column = 0; column < widths.size(); ++column)
        setColumnWidth(column, column == wide ? qMax(least, wanted) : widths[column].cell);
    return wanted >= least;
}

int GridView::marginBefore(int column) const { return column == 0 ? qMax(m_cellMargin, barWidth + 2) : m_cellMargin; }

QRect GridView::insideOf(const QRect &cell, int column) const
{
    return cell.adjusted(marginBefore(column), 0, -m_cellMargin, 0);
}

QString GridView::captionOf(int column) const
{
    const QString caption = model()->headerData(column, Qt::Horizontal).toString();
    return m_isCrowded ? inTwoLines(caption, QFontMetrics(Theme::current().font(18, 700))) : caption;
}

void GridView::applyTwoLines()
{
    const bool areUsed = m_lines.isUsed();
    for (const int column : m_lines.columns()) {
        if (isColumnHidden(column) != (areUsed && !m_lines.carries(column)))
            setColumnHidden(column, !isColumnHidden(column));
    }
    const int height = areUsed ? Theme::current().textSize(72) : Theme::current().rowHeight();
    if (verticalHeader()->defaultSectionSize() == height)
        return;
    { // without signals, which half a million rows would emit one by one
        const QSignalBlocker quiet(verticalHeader());
        // If the minimum were above the current default, the rows would be enlarged one by one, which takes minutes.
        verticalHeader()->setMinimumSectionSize(std::min(height, verticalHeader()->minimumSectionSize()));
        verticalHeader()->setDefaultSectionSize(height);
        verticalHeader()->setMinimumSectionSize(height);
    }
    updateGeometries(); // the height of the headings has changed, too
    viewport()->update();
}

// Returns where a cell is painted, also if its column is painted in the cell of another one.
QRect GridView::visualRect(const QModelIndex &index) const
{
    if (!m_lines.isUsed() || !m_lines.holds(index.column()) || m_lines.carries(index.column()))
        return QTableView::visualRect(index);
    return m_lines.placeOf(index.column(), QTableView::visualRect(index.siblingAtColumn(m_lines.columns().first())));
}

void GridView::scrollTo(const QModelIndex &index, ScrollHint hint)
{
    const bool isCarried = m_lines.isUsed() && m_lines.holds(index.column());
    QTableView::scrollTo(isCarried ? index.siblingAtColumn(m_lines.columns().first()) : index, hint);
}

void GridView::resizeEvent(QResizeEvent *event)
{
    const QModelIndex chosen = currentIndex();
    const bool wasSeen = chosen.isValid() && QRect(QPoint(), event->oldSize()).intersects(visualRect(chosen));
    QTableView::resizeEvent(event);
    fitColumns();
    if (wasSeen) // keeps the current row visible, also above a key pad or after the screen was rotated
        scrollTo(chosen);
}

void GridView::paintEvent(QPaintEvent *event)
{
    const Theme &theme = Theme::current();
    {
        QPainter painter(viewport());
        painter.fillRect(event->rect(), theme.colour(Tone::Surface));
        if (!m_emptyText.isEmpty() && (!model() || model()->rowCount() == 0)) {
            painter.setFont(theme.font(18));
            painter.setPen(theme.colour(Tone::Soft));
            painter.drawText(viewport()->rect().adjusted(margin, margin, -margin, -margin),
                Qt::AlignTop | Qt::AlignHCenter | Qt::TextWordWrap, m_emptyText);
        }
    }
    QTableView::paintEvent(event);
}

void GridView::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        if (state() == EditingState)
            return; // Enter has ended the editing of a cell
        // Enter moves the focus on as in every dialog, unless the owner of the list has connected chosen().
        static const QMetaMethod chosenSignal = QMetaMethod::fromSignal(&GridView::chosen);
        if (isSignalConnected(chosenSignal) && selectedRow() >= 0)
            emit chosen(selectedRow());
        else
            event->ignore();
        return;
    }
    // Without a selection, the Down key selects the first row. Qt would start with the second.
    if (event->key() == Qt::Key_Down && selectedRow() < 0) {
        selectRow(0);
        return;
    }
    // Home and End select the first and the last row. Qt would move along the row and scroll its name out of view.
    if (const bool isEnd = event->key() == Qt::Key_End; (isEnd || event->key() == Qt::Key_Home)
        && selectionMode() == SingleSelection && event->modifiers() == Qt::NoModifier && model()) {
        selectRow(isEnd ? model()->rowCount() - 1 : 0);
        return;
    }
    QTableView::keyPressEvent(event);
}

void GridView::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTableView::selectionChanged(selected, deselected);
    emit rowSelected(selectedRow());
}
