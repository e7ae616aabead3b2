#include "uikit/ui/dialogs/textdlg.h"

#include "text_uikit.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/theme/theme.h"

#include <QPlainTextEdit>

CTextDlg::CTextDlg(QWidget *parent)
    : TextPage({}, {}, parent),
      m_text(qobject_cast<QPlainTextEdit *>(content())),
      m_check(new SwitchBtn({}, false, this))
{
    m_check->hide();
    SetHeaderStyle(OkOnly);
    wrapLines();
}

int CTextDlg::DoModal(const QString &title, const QString &text, bool hasNoCancel, const QString &checkBox)
{
    SetTitle(title);
    m_text->setPlainText(text);
    m_check->setText(checkBox);
    m_check->setVisible(!checkBox.isEmpty());
    if (!hasNoCancel) {
        SetHeaderStyle(CancelOnly);
        SetCancelButton(CLoadStr(text::Done));
    }
    return TextPage::DoModal();
}

bool CTextDlg::isChecked() const { return m_check->isChecked(); }

void CTextDlg::arrange()
{
    TextPage::arrange();
    if (!content() || m_check->isHidden())
        return;
    QRect room = content()->geometry();
    const int height = Theme::current().rowHeight();
    m_check->setGeometry(room.x(), room.bottom() + 1 - height, room.width(), height);
    room.setBottom(room.bottom() - height - Theme::gap);
    content()->setGeometry(room);
}
