#include "shell/ui/viewcontrolbar.h"

#include "drawing/ndcmodel.h"
#include "mapview/ui/mapwidget.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/quillmarkview.h"
#include "uikit/ui/controls/btn.h"
#include "units/surveyutility.h"

#include <QSet>
#include <gtest/gtest.h>

TEST(ViewBar, ReachesEveryButtonAtFullSizeOnAnyScreen)
{
    NDCModel model;
    CSurveyUtility units;
    MapHost host;
    MapPicks picks;
    NDCView map(model, units, host, picks);
    MapWidget widget(map);
    CQuillmarkView view(map, widget);
    for (const QSize size : {QSize(56, 288), QSize(56, 352), QSize(64, 656), QSize(480, 56)}) {
        SCOPED_TRACE(size.height());
        CViewControlDlg bar(view);
        bar.offer(CViewControlDlg::ObservationBar);
        bar.resize(size);
        bar.show();
        QSet<QWidget *> seen;
        for (int page = 0; page < 4; ++page) {
            for (CBtn *button : bar.findChildren<CBtn *>()) {
                if (!button->isVisible())
                    continue;
                seen.insert(button);
                EXPECT_GE(std::min(button->width(), button->height()), 48);
                EXPECT_TRUE(bar.rect().contains(button->geometry()));
            }
            bar.button(CViewControlDlg::PageSwitch)->click();
        }
        EXPECT_TRUE(seen.contains(bar.button(CViewControlDlg::PreviousView)));
        EXPECT_TRUE(seen.contains(bar.button(CViewControlDlg::Help)));
        EXPECT_FALSE(seen.contains(bar.button(CViewControlDlg::Surfaces)));
    }
}
