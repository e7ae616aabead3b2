#pragma once

class CQMBaseApp;

/// Scales sizes that are given for a screen of 96 dots per inch.
class CHiDpi {
public:
    explicit CHiDpi(const CQMBaseApp &app) : m_app(app) { }

    /// Sets the screen's dots per inch. Only the first call counts; before it, nothing is scaled.
    void InitScaling(int horizontalDpi, int verticalDpi);

    int ScaleX(int size) const;
    int ScaleY(int size) const;
    double ScaleX(double size) const;
    /// Returns half a pixel more than the exact size.
    double ScaleY(double size) const;
    /// For sizes that follow only the pixel multiplier, such as those of icons.
    int ScaleX2(int size) const;
    int ScaleY2(int size) const;

    int horizontalMultiplier() const { return m_horizontalMultiplier; }

private:
    const CQMBaseApp &m_app;
    int m_horizontalDpi = 0;
    int m_verticalDpi = 0;
    int m_horizontalMultiplier = 1;
    int m_verticalMultiplier = 1;
};
