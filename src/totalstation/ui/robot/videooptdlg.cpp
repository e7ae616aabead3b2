#include "totalstation/ui/robot/videooptdlg.h"

#include "foundation/text.h"
#include "text_answers.h"
#include "text_robot.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/theme/theme.h"

#include <QSlider>

CVideoOptDlg::CVideoOptDlg()
    : m_camera(
        form()->addCombo(CLoadStr(text::VideoCamera), {CLoadStr(text::VideoOverview), CLoadStr(text::VideoOnAxis)})),
      m_frameRate(form()->addCombo(CLoadStr(text::VideoFrameRate))),
      m_quality(new QSlider(Qt::Horizontal))
{
    SetTitle(CLoadStr(text::VideoTitle));
    SetHelpPage(QStringLiteral("video_options.htm"));
    SetOkButton(CLoadStr(text::AnswerUse));
    for (const int rate : {3, 5, 10})
        m_frameRate->AddItem(QString::number(rate), rate);
    m_quality->setRange(CVideoOpt::minQuality, CVideoOpt::maxQuality);
    m_quality->setMinimumHeight(Theme::smallestTarget);
    form()->addHeading(CLoadStr(text::VideoQuality));
    form()->addWidget(m_quality);
}

void CVideoOptDlg::OnInitDialog()
{
    m_camera->setCurrentIndex(options.camera);
    m_frameRate->SelectData(options.frameRate);
    m_quality->setValue(options.quality);
}

void CVideoOptDlg::OnOK()
{
    options = {CVideoOpt::Camera(m_camera->currentIndex()), m_frameRate->GetSelectedData(), m_quality->value()};
    CXGDialog::OnOK();
}
