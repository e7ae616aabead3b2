#include "foundation/hidpi.h"

#include "foundation/baseapp.h"

#include <cstdlib>

static int scaled(int size, int dpi, double displayScale)
{
    if (dpi == 0)
        return size;
    const int pixels = static_cast<int>((static_cast<long long>(dpi) * std::abs(size) + 48) / 96 * displayScale);
    return size < 0 ? -pixels : pixels;
}

void CHiDpi::InitScaling(int horizontalDpi, int verticalDpi)
{
    if (m_horizontalDpi != 0)
        return;
    m_horizontalDpi = horizontalDpi * m_horizontalMultiplier;
    m_verticalDpi = verticalDpi * m_verticalMultiplier;
}

int CHiDpi::ScaleX(int size) const { return scaled(size, m_horizontalDpi, m_app.GetDisplayScale()); }

int CHiDpi::ScaleY(int size) const { return scaled(size, m_verticalDpi, m_app.GetDisplayScale()); }

double CHiDpi::ScaleX(double size) const
{
    return m_horizontalDpi == 0 ? size : m_horizontalDpi * size / 96 * m_app.GetDisplayScale();
}

double CHiDpi::ScaleY(double size) const
{
    if (m_verticalDpi == 0)
        return size;
    const double pixels = (m_verticalDpi * std::abs(size) + 48) / 96 * m_app.GetDisplayScale();
    return size < 0 ? -pixels : pixels;
}

int CHiDpi::ScaleX2(int size) const
{
    return static_cast<int>(size * m_horizontalMultiplier * m_app.GetDisplayScale());
}

int CHiDpi::ScaleY2(int size) const { return static_cast<int>(size * m_verticalMultiplier * m_app.GetDisplayScale()); }
