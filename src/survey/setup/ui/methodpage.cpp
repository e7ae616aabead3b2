#include "survey/setup/ui/methodpage.h"

#include "instrument/instruments.h"
#include "survey/setup/ui/setupmanager.h"

void MethodPage::OnCancel()
{
    if (m_manager.instruments().confirmLeaveMode())
        CXGDialog::OnCancel();
}
