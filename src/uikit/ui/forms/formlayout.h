#pragma once

#include <QLayout>

/// Places widgets below each other over the full width. From a width of 600 pixels, successive widgets of half the
/// width share a row. Positions and heights are multiples of 4 pixels.
class FormLayout : public QLayout {
public:
    explicit FormLayout(QWidget *parent);
    ~FormLayout() override;

    static constexpr int twoColumnsFrom = 600;

    void add(QWidget *widget, bool isHalf);

    void addItem(QLayoutItem *item) override { m_items.append({item, false}); }
    int count() const override { return int(m_items.size()); }
    QLayoutItem *itemAt(int index) const override;
    QLayoutItem *takeAt(int index) override;
    Qt::Orientations expandingDirections() const override { return {}; }
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override { return place(width, nullptr); }
    QSize sizeHint() const override;
    QSize minimumSize() const override;
    void setGeometry(const QRect &rect) override;

private:
    struct Item {
        QLayoutItem *item;
        bool isHalf;
    };
    /// Returns the height that is needed for `width`. With `origin`, also positions the items.
    int place(int width, const QPoint *origin) const;

    QList<Item> m_items;
};
