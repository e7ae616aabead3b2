#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CEditEx;

/// Crew, instrument, weather and notes of the job.
class CPageProjJob : public CXGDialog {
    Q_OBJECT

public:
    using Texts = std::array<QString, 8>;
    /// Whoever measures in feet reads the weather in degrees Fahrenheit and inches of mercury.
    explicit CPageProjJob(const Texts &texts, bool isInFeet = false, QWidget *parent = nullptr);
    Texts texts() const;

private:
    std::array<CEditEx *, 8> m_fields;
};
