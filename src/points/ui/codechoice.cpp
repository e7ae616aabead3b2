#include "points/ui/codechoice.h"

#include "coding/ui/automaplistdlg.h"
#include "datamodel/samecode.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoding.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QKeyEvent>

namespace {
constexpr int hideAfterMs = 250;
}

CodeChoice::CodeChoice(CEditEx *edit, QWidget *page)
    : QObject(edit),
      m_edit(edit),
      m_page(page),
      m_codes({QString(), QString()}),
      m_list(new GridView(&m_codes, page))
{
    m_list->setHeadingsShown(false);
    m_list->setFocusPolicy(Qt::NoFocus);
    m_list->hide();
    m_hideTimer.setSingleShot(true);
    m_hideTimer.setInterval(hideAfterMs);
    connect(&m_hideTimer, &QTimer::timeout, this, &CodeChoice::hideList);
    connect(edit, &QLineEdit::textEdited, this, &CodeChoice::complete);
    connect(m_list, &QAbstractItemView::clicked, this, [this](const QModelIndex &index) {
        choose(index.row());
        hideList();
    });
    edit->installEventFilter(this);
}

void CodeChoice::setCodes(const QStringList &codes)
{
    QList<RowModel::Row> rows;
    for (const QString &entry : codes)
        rows.append({{entry.section(u',', 0, 0), entry.section(u',', 1)}});
    m_codes.setRows(rows);
    hideList();
}

bool CodeChoice::isListShown() const { return m_list && m_list->isVisible(); }

void CodeChoice::hideList()
{
    if (m_list)
        m_list->hide();
}

void CodeChoice::showList()
{
    const QWidget *field = FormField::of(m_edit);
    const QPoint below = (field ? field : m_edit)->mapTo(m_page, QPoint(0, (field ? field : m_edit)->height()));
    const int width = (field ? field : m_edit)->width(), row = Theme::current().rowHeight();
    const int room = qMax(m_page->height() - below.y(), 2 * row);
    // a short list hides fewer fields
    m_list->setGeometry(below.x(), below.y(), width, qMin(room, m_codes.rowCount() * row));
    m_list->show();
    m_list->raise();
}

void CodeChoice::complete(const QString &typed)
{
    const qsizetype note = typed.indexOf(u':'); // a note behind a colon stays as it is typed
    const QString text = note < 0 ? inCapitals(typed) : inCapitals(typed.left(note)) + typed.mid(note);
    int row = -1, found = 0;
    for (int i = 0; m_completes && !text.isEmpty() && i < m_codes.rowCount(); ++i) {
        const QString code = m_codes.text(i, 0);
        if (code.startsWith(typed, Qt::CaseInsensitive) && (++found == 1 || code.size() == typed.size()))
            row = i; // a code that is typed in full goes before longer ones
    }
    const int cursor = m_edit->cursorPosition();
    const QString shown = row < 0 ? (m_completes ? text : typed) : m_codes.text(row, 0);
    if (shown != typed)
        m_edit->setText(shown);
    m_edit->setModified(true);
    if (row < 0) {
        m_edit->setCursorPosition(cursor);
        hideList(); // it covers the next fields
    } else {
        m_edit->setSelection(int(shown.size()), -int(shown.size() - text.size()));
        if (shown.size() == text.size() && found == 1)
            hideList(); // there is nothing left to choose
        else
            showList();
        m_list->selectRow(row);
        m_list->scrollTo(m_codes.index(row, 0), QAbstractItemView::PositionAtTop);
    }
    emit changed(shown);
}

void CodeChoice::choose(int row)
{
    if (row < 0 || row >= m_codes.rowCount())
        return;
    m_list->selectRow(row);
    m_edit->setText(m_codes.text(row, 0));
    emit changed(m_edit->text());
}

bool CodeChoice::take(QKeyEvent *key)
{
    m_completes = key->key() != Qt::Key_Backspace && key->key() != Qt::Key_Delete;
    if (!isListShown())
        return false;
    const int row = m_list->selectedRow();
    switch (key->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
        if (row >= 0)
            choose(qBound(0, row + (key->key() == Qt::Key_Up ? -1 : 1), m_codes.rowCount() - 1));
        return row >= 0;
    case Qt::Key_Tab:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        hideList();
        return false;
    default:
        return false;
    }
}

bool CodeChoice::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::FocusOut)
        m_hideTimer.start(); // delayed, so that a tap into the list still reaches it
    return QObject::eventFilter(watched, event);
}

QStringList proposedCodes(const CEdFcfDoc &codes) { return codes.codes().mid(1); }
