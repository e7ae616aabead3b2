#pragma once

#include <QWidget>

class CBtn;
class CStaticEx;
class QComboBox;

/// A field of a form: its label on the left, the value on the right, then the unit or a button that fetches a value.
/// Its border tells that it can be changed, has the focus or holds a wrong entry.
class FormField : public QWidget {
    Q_OBJECT
public:
    FormField(const QString &label, QWidget *editor, const QString &unit = {}, QWidget *parent = nullptr);

    QWidget *editor() const { return m_editor; }
    /// The field around an editor, if it stands in one.
    static FormField *of(const QWidget *editor);
    static bool isFetchButton(const QWidget *widget);

    void setLabel(const QString &label);
    void setUnit(const QString &unit);
    /// For bars, where several fields share a row: the label stands small above the value, which gets the whole width.
    void setStacked();
    bool isStacked() const { return m_isStacked; }
    /// The least width of a stacked field, which does not change with its value.
    int stackedWidth() const;
    /// Marks a refused entry until it is changed.
    void setError(bool isWrong);
    bool hasError() const { return m_hasError; }

    QSize sizeHint() const override;
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override { arrange(); }
    void showEvent(QShowEvent *) override { arrange(); }
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void arrange();
    void arrangeStacked();
    int widestChoice(const QComboBox &combo) const;
    int valueWidth() const;
    /// How much of the width is left for label and value together.
    int sharedWidth(int width) const;
    int labelWidth(int width) const;
    bool isLabelAbove(int width) const;

    CStaticEx *m_label;
    QWidget *m_editor;
    CStaticEx *m_unit;
    CBtn *m_fetch = nullptr;
    QPoint m_pressedAt;
    bool m_hasError = false;
    bool m_isStacked = false;
    mutable int m_widestChoice = -1; ///< measured when needed
};
