#pragma once

#include <functional>

/// Says whether the map may redraw. Off until a project is open.
class MapRedrawSwitch {
public:
    bool isOn() const { return m_isOn; }
    void set(bool on) { m_isOn = on; }
    /// Called when a bulk change is over.
    std::function<void()> redraw;

private:
    bool m_isOn = false;
};

/// Holds redraws back while many things change; one follows at the end. Locks nest.
class NDCUpdateLock {
public:
    explicit NDCUpdateLock(MapRedrawSwitch &redraw) : m_switch(redraw), m_wasOn(redraw.isOn()) { m_switch.set(false); }
    ~NDCUpdateLock()
    {
        m_switch.set(m_wasOn);
        if (m_wasOn && !m_isCancelled && m_switch.redraw)
            m_switch.redraw();
    }
    NDCUpdateLock(const NDCUpdateLock &) = delete;
    NDCUpdateLock &operator=(const NDCUpdateLock &) = delete;
    /// No redraw at the end; the switch is restored all the same.
    void cancel() { m_isCancelled = true; }

private:
    MapRedrawSwitch &m_switch;
    bool m_wasOn;
    bool m_isCancelled = false;
};
