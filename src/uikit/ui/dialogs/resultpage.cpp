#include "uikit/ui/dialogs/resultpage.h"

#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/limitslist.h"
#include "uikit/ui/theme/theme.h"

#include <QVBoxLayout>

ResultPage::ResultPage(const QString &title, const ResultSheet &sheet, QWidget *parent)
    : CXGDialog(parent),
      m_sheet(sheet)
{
    SetTitle(title);
    SetHelpPage(QStringLiteral("report_view.htm"));
    SetHeaderStyle(BackOnly);
    if (!sheet.figures.isEmpty())
        addFigures();
    for (const ResultSheet::Group &group : sheet.groups)
        addGroup(group);
}

void ResultPage::addFigures()
{
    constexpr LimitsList::State states[] = {LimitsList::Unlimited, LimitsList::Good, LimitsList::Bad};
    auto *figures = new LimitsList;
    figures->setLarge();
    for (const ResultSheet::Row &row : m_sheet.figures)
        figures->addRow({row.label, row.limit, row.value, states[row.verdict]});
    addBlock(figures);
}

/// Adds a card with its heading. The card gets only the height that it needs, also beside a higher one.
void ResultPage::addBlock(QWidget *card, const QString &heading)
{
    auto *block = new QWidget;
    auto *column = new QVBoxLayout(block);
    column->setContentsMargins({});
    column->setSpacing(4);
    if (!heading.isEmpty()) {
        auto *words = new CStaticEx(heading, 18, 700, Tone::Text);
        words->setWordWrap(true);
        words->setContentsMargins(8, 0, 8, 0);
        column->addWidget(words);
    }
    column->addWidget(card);
    column->addStretch();
    form()->addWidget(block, true);
}

/// Returns whether the value fits beside its label in half the width of a low screen. Longer values, such as lists of
/// names, get lines of their own.
static bool hasRoomFor(const ResultSheet::Row &row)
{
    constexpr int narrowest = 368;
    ValueCard card({{row.label, row.value}});
    card.resize(narrowest, card.sizeHint().height());
    return card.cutText().isEmpty();
}

void ResultPage::addGroup(const ResultSheet::Group &group)
{
    if (group.rows.isEmpty()) {
        if (!group.heading.isEmpty())
            form()->addNote(group.heading);
        return;
    }
    auto *card = new ValueCard;
    QStringList sentences;
    for (const ResultSheet::Row &row : group.rows) {
        if (hasRoomFor(row))
            card->addRow({row.label, row.value});
        else
            sentences << row.label + QStringLiteral(": ") + row.value;
    }
    addBlock(card, group.heading);
    card->setVisible(sentences.size() < group.rows.size());
    for (const QString &sentence : sentences)
        form()->addNote(sentence);
}
