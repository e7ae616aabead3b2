#include "uikit/ui/forms/panes.h"

#include "uikit/ui/theme/theme.h"

#include <QLayout>

namespace {

class PanesLayout : public QLayout {
public:
    explicit PanesLayout(QWidget *page) : QLayout(page) { setContentsMargins(0, 0, 0, 0); }
    ~PanesLayout() override
    {
        for (const Piece &piece : std::as_const(m_pieces))
            delete piece.item;
    }

    void add(QWidget *widget, int column, int share, bool isBelow = false)
    {
        addWidget(widget);
        m_pieces.last() = {m_pieces.last().item, column, share, isBelow};
    }

    void addItem(QLayoutItem *item) override { m_pieces.append({item}); }
    int count() const override { return int(m_pieces.size()); }
    QLayoutItem *itemAt(int index) const override
    {
        return index >= 0 && index < m_pieces.size() ? m_pieces[index].item : nullptr;
    }
    QLayoutItem *takeAt(int index) override
    {
        return index >= 0 && index < m_pieces.size() ? m_pieces.takeAt(index).item : nullptr;
    }
    Qt::Orientations expandingDirections() const override { return {}; }
    QSize sizeHint() const override { return {464, heightForWidth(464)}; }
    QSize minimumSize() const override { return {0, 0}; }
    bool hasHeightForWidth() const override { return true; }

    int heightForWidth(int width) const override { return isWide(width) ? qMax(needed(0), needed(1)) : needed(-1); }

    void setGeometry(const QRect &rect) override
    {
        QLayout::setGeometry(rect);
        if (!isWide(rect.width())) {
            place(rect, -1, 0);
            return;
        }
        const int half = (rect.width() - Theme::gap) / 2;
        place({rect.x(), rect.y(), half, rect.height()}, 0, rect.height() - needed(0));
        place({rect.right() + 1 - half, rect.y(), half, rect.height()}, 1, rect.height() - needed(1));
    }

private:
    struct Piece {
        QLayoutItem *item;
        int column = 0;
        int share = 0;
        bool isBelow = false; // where there is one column
    };

    static bool isWide(int width) { return width >= 700; }

    static int heightOf(const Piece &piece) { return (piece.item->sizeHint().height() + 3) / 4 * 4; }

    /// Column -1 takes both, the left one first.
    template <class Use> void each(int column, Use use) const
    {
        const auto rankOf = [column](const Piece &piece) { return piece.isBelow && column < 0 ? 2 : piece.column; };
        for (const int rank : column < 0 ? QList<int>{0, 1, 2} : QList<int>{column})
            for (const Piece &piece : m_pieces)
                if (rankOf(piece) == rank && !piece.item->isEmpty())
                    use(piece);
    }

    int needed(int column) const
    {
        int height = 0;
        each(column, [&](const Piece &piece) { height += heightOf(piece) + Theme::gap; });
        return qMax(0, height - Theme::gap);
    }

    void place(const QRect &room, int column, int spare) const
    {
        int shares = 0;
        each(column, [&](const Piece &piece) { shares += piece.share; });
        int y = room.y();
        each(column, [&](const Piece &piece) {
            const int extra = shares && spare > 0 ? spare * piece.share / shares / 4 * 4 : 0;
            const int height = heightOf(piece) + extra;
            piece.item->setGeometry({room.x(), y, room.width(), height});
            y += height + Theme::gap;
        });
    }

    QList<Piece> m_pieces;
};

} // namespace

Panes::Panes(QWidget *parent) : TouchScroll(parent)
{
    auto *page = new QWidget;
    new PanesLayout(page);
    setPage(page);
}

void Panes::addLeft(QWidget *piece, int share) { static_cast<PanesLayout *>(widget()->layout())->add(piece, 0, share); }
void Panes::addLeftOrBelow(QWidget *piece) { static_cast<PanesLayout *>(widget()->layout())->add(piece, 0, 0, true); }
void Panes::addRight(QWidget *piece, int share)
{
    static_cast<PanesLayout *>(widget()->layout())->add(piece, 1, share);
}
