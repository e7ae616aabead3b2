#pragma once

#include <QComboBox>

/// A choice whose items carry a number. Inside a form use CForm::addCombo.
class CComboEx : public QComboBox {
    Q_OBJECT
public:
    explicit CComboEx(QWidget *parent = nullptr);

    void AddItem(const QString &text, int value) { addItem(text, value); }
    /// Selects the item with the value, else (unless exact) the one nearest to it. A single item is always selected.
    void SelectByData(int value, bool isExact = false);
    /// Selects the first item with the value, else the first item.
    void SelectData(int value);
    bool HasData(int value) const { return findData(value) >= 0; }
    /// The number of the selected item, -1 without a selection.
    int GetSelectedData() const;

    /// Draws no border of its own, for use inside a field.
    void setBare(bool bare);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent *) override;
    void showPopup() override;
    void wheelEvent(QWheelEvent *event) override;

private:
    bool m_isBare = false;
    bool m_isSingleReported = false;
};
