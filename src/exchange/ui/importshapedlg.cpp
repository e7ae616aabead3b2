#include "exchange/ui/importshapedlg.h"

#include "text_exchange.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/forms/form.h"

CImportShapeDlg::CImportShapeDlg(QWidget *parent) : CXGDialog(parent)
{
    SetTitle(CLoadStr(text::ShapeFieldTitle));
    SetHelpPage(QStringLiteral("shape_file_import.htm"));
    SetOkButton(CLoadStr(text::ShapeImportButton), QStringLiteral("download"));
}

void CImportShapeDlg::SetFields(const QStringList &fields, const QString &shapeType)
{
    form()->addNote(CLoadStr(text::ShapeFieldQuestion).arg(shapeType));
    m_field = form()->addCombo(CLoadStr(text::ShapeFieldLabel), QStringList{CLoadStr(text::ShapeNoField)} + fields);
}

int CImportShapeDlg::GetSelectedField() const { return m_field ? m_field->currentIndex() - 1 : -1; }
