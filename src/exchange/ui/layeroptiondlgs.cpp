#include "exchange/ui/layeroptiondlgs.h"

#include "exchange/backgrounds/rectree.h"
#include "text_exchange.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "units/surveyutility.h"

static void setUp(CXGDialog &dialog, int title, const RecTree &layer)
{
    dialog.SetTitle(CLoadStr(title));
    dialog.SetHelpPage(QStringLiteral("DXF_Layer_Manager.htm"));
    dialog.SetOkButton(CLoadStr(text::LayerUseButton));
    dialog.form()->addNote(layer.name);
}

CBackGndDXFDlg::CBackGndDXFDlg(RecTree &layer, QWidget *parent) : CXGDialog(parent), m_layer(layer)
{
    setUp(*this, text::LayerDxfTitle, layer);
    m_texts = form()->addSwitch(CLoadStr(text::LayerShowTexts), layer.textOn);
}

void CBackGndDXFDlg::OnOK()
{
    m_layer.textOn = m_texts->isChecked();
    CXGDialog::OnOK();
}

CBackGndImageDlg::CBackGndImageDlg(RecTree &layer, const CSurveyUtility &units, QWidget *parent)
    : CXGDialog(parent),
      m_layer(layer)
{
    setUp(*this, text::LayerPictureTitle, layer);
    m_percent = form()->addNumber(CLoadStr(text::PictureStrength), QString::number(layer.percent), QStringLiteral("%"));
    const auto coordinate = [&](int label, double value) {
        return ValueCard::Row{CLoadStr(label), units.FormatDistance(value)};
    };
    form()->addValues({{CLoadStr(text::PicturePixels),
                           u"%1 x %2"_qs.arg(layer.pixels.width()).arg(layer.pixels.height())},
        coordinate(text::PictureTopNorthing, layer.topLeft.y), coordinate(text::PictureLeftEasting, layer.topLeft.x),
        coordinate(text::PictureBottomNorthing, layer.bottomRight.y),
        coordinate(text::PictureRightEasting, layer.bottomRight.x)});
}

void CBackGndImageDlg::OnOK()
{
    bool isNumber = false;
    const int percent = m_percent->text().toInt(&isNumber);
    if (!isNumber || percent < 0 || percent > 100) {
        CPrompt(title()).ShowMessage(CLoadStr(text::PictureStrengthWrong));
        form()->refuse(m_percent);
        return;
    }
    m_layer.percent = percent;
    CXGDialog::OnOK();
}
