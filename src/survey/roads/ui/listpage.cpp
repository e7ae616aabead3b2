#include "survey/roads/ui/listpage.h"

#include "foundation/text.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QVBoxLayout>

ListPage::ListPage(Workbench &bench, const QString &title, const QString &helpPage)
    : RoadPage(bench, title, helpPage),
      m_list(new GridView(&m_rows))
{
    m_list->setAlternatingRowColors(true);
    auto *main = new QWidget;
    m_layout = new QVBoxLayout(main);
    m_layout->setContentsMargins({});
    m_layout->setSpacing(Theme::gap);
    m_layout->addWidget(m_list, 1);
    setMain(main);
    connect(m_list, &GridView::rowSelected, this, [this] {
        if (!m_isFilling && isModalRun())
            showSelection();
    });
    // Queued, because openSelected() refills the list, which must have handled the tap before.
    connect(
        m_list, &GridView::chosen, this,
        [this] {
            if (selectedRow() >= 0)
                openSelected();
        },
        Qt::QueuedConnection);
}

void ListPage::addControl(QWidget *control) { m_layout->insertWidget(m_layout->count() - 1, control); }

void ListPage::setEmptyText(int text) { m_list->setEmptyText(CLoadStr(text)); }

void ListPage::showRows(std::initializer_list<int> columns, const QList<RowModel::Row> &rows, int selected)
{
    QStringList headings;
    for (const int column : columns)
        headings << (column ? CLoadStr(column) : QString());
    m_isFilling = true;
    m_rows.setColumns(headings);
    m_rows.setRows(rows);
    m_list->setHeadingsShown(!headings.first().isEmpty());
    m_list->fitColumns();
    m_list->selectRow(selected);
    m_isFilling = false;
    showSelection();
    CBtn *add = m_actions.first();
    const bool isToFill = rows.isEmpty() && add->isEnabled();
    setPrimaryButton(isToFill ? add : okButton());
    setFirstField(isToFill ? add : nullptr);
}

int ListPage::selectedRow() const { return m_list->selectedRow(); }
