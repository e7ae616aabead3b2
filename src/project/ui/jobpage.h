#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CEditEx;

/// Crew, instrument, weather and notes of the job.
class CPageProjJob : public CXGDialog {
    Q_OBJECT

public:
    using Texts = std::array<QString, 8>;
    explicit CPageProjJob(const Texts &texts, QWidget *parent = nullptr);
    Texts texts() const;

private:
    std::array<CEditEx *, 8> m_fields;
};
