#pragma once

#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/forms/valuecard.h"
#include "uikit/ui/theme/theme.h"

class CBtn;
class CComboEx;
class CEditEx;
class FormLayout;
class QLabel;
class SwitchBtn;

/// Fields, values and buttons below each other; from a width of 600 pixels, fields stand in two columns. The form
/// scrolls if it is higher than its area. The add functions add one piece at the end, and most of them return it.
///     CForm *form = dialog.form();
///     CEditEx *name = form->addText(CLoadStr(text::PointName), next);
///     CEditEx *height = form->addNumber(CLoadStr(text::AntennaHeight), "2.000", "m");
///     form->addValues({{CLoadStr(text::Elevation), "12.482", "m"}});
class CForm : public TouchScroll {
    Q_OBJECT
public:
    explicit CForm(QWidget *parent = nullptr);

    CEditEx *addText(const QString &label, const QString &value = {});
    CEditEx *addNumber(const QString &label, const QString &value = {}, const QString &unit = {}, int modes = 0);
    CEditEx *addPassword(const QString &label);
    CComboEx *addCombo(const QString &label, const QStringList &items = {}, int selected = 0);
    SwitchBtn *addSwitch(const QString &label, bool isOn = false);
    ValueCard *addValues(const QVector<ValueCard::Row> &rows);
    /// Adds buttons side by side, each given as {caption, icon}.
    QList<CBtn *> addButtons(const QList<std::pair<QString, QString>> &buttons);
    QLabel *addHeading(const QString &text);
    QLabel *addNote(const QString &text);
    /// Adds any other widget. With `isHalf` it takes only one column where there are two.
    void addWidget(QWidget *widget, bool isHalf = false);

    /// Shows or hides a piece together with its label. The pieces below it close the gap.
    void setShown(QWidget *piece, bool isShown);
    /// Marks an entry as wrong and gives it the focus. The mark disappears with the next change.
    void refuse(QWidget *editor);

    /// Makes the form exactly as high as its pieces. The rest of the page is left to a list.
    void fitHeight();

    QSize sizeHint() const override;
    int heightForWidth(int width) const override;

private:
    static QWidget *blockOf(QWidget *piece);
    template <class Editor> Editor *addField(Editor *editor, const QString &label, const QString &unit = {});

    FormLayout *m_layout;
};
