#include "btn.h"
#include "comboex.h"
#include "editex.h"
#include "form.h"
#include "prompt.h"
#include "screencheck.h"
#include "switchbtn.h"

#include <gtest/gtest.h>

namespace {

void openForm()
{
    CXGDialog dialog;
    dialog.SetTitle("Store point");
    dialog.SetHelpPage("Keypad.htm");
    dialog.SetOkButton("Store");
    CForm *form = dialog.form();
    form->addText("Name", "1042");
    CEditEx *code = form->addPointName("Code", "CURB");
    form->addValues({{"Northing", "48213.764", "m"}, {"Easting", "21987.310", "m"}, {"Elevation", "12.482", "m"}});
    form->addNumber("Antenna height", "2.000", "m");
    form->addButtons({{"Line", "slash-lg"}, {"Smooth", "bezier"}, {"Arc", "curve"}}).first()->setCheckable(true);
    form->addButtons({{"Add note", "chat-left-text"}, {"Attributes", "tags"}});
    form->addButtons({{"Advanced", "sliders"}, {"Quality", "info-circle"}});
    dialog.setFirstField(code);
    dialog.DoModal();
}

void askAboutPoint()
{
    CPrompt box("Point 1042 exists");
    box.SetOkButton("Replace");
    box.SetExtraButton("Store as 1043");
    box.PromptWithExtraButton("Replace the stored point, or keep it and store the new one as 1043?", 1);
}

} // namespace

TEST(Screens, AreReadableAtEverySize)
{
    EXPECT_EQ(screencheck::run("form", openForm).join('\n').toStdString(), "");
    EXPECT_EQ(screencheck::run("prompt", askAboutPoint).join('\n').toStdString(), "");
}
