#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CEditEx;

/// The page for crew, instrument, weather and notes of the job.
class CPageProjJob : public CXGDialog {
    Q_OBJECT

public:
    using Texts = std::array<QString, 8>;
    /// With `isInFeet`, the page shows degrees Fahrenheit and inches of mercury as the units of the weather.
    explicit CPageProjJob(const Texts &texts, bool isInFeet = false, QWidget *parent = nullptr);
    Texts texts() const;

private:
    std::array<CEditEx *, 8> m_fields;
};
