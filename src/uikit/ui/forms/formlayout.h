#pragma once

#include <QLayout>

/// Blocks below each other over the full width; two halves that follow each other share a row when there is room
/// for two columns. Tops and heights keep to a grid of 4 pixels.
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
    /// The height needed; with an origin the items are placed too.
    int place(int width, const QPoint *origin) const;

    QList<Item> m_items;
};
