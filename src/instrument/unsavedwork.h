#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QJsonArray>
#include <QJsonObject>

#include <optional>

/// The unstored measurements of a measuring mode, on their way into a file or back. One function serves both:
///     void exchange(UnsavedWork &work, Room &room)
///     {
///         work.field("height", room.instrumentHeight);
///         work.field("origin", room.toOrigin);
///     }
/// A type within another needs such a function of its own. A value that the file lacks stays as it is, except that a
/// missing number becomes undefined.
class UnsavedWork {
public:
    UnsavedWork() = default;
    /// Creates an object that reads from `kept`.
    explicit UnsavedWork(const QJsonObject &kept) : m_object(kept), m_isReading(true) { }

    bool isReading() const { return m_isReading; }
    const QJsonObject &object() const { return m_object; }

    // An undefined number is not written, and a missing one is read as undefined.
    void field(const char *name, double &value);
    void field(const char *name, int &value);
    void field(const char *name, bool &value);
    void field(const char *name, QString &value);

    template <class T> void field(const char *name, std::optional<T> &value)
    {
        if (m_isReading)
            value = m_object.contains(key(name)) ? std::optional(T()) : std::nullopt;
        if (value)
            field(name, *value);
    }

    /// For a list, or for a record with an exchange() of its own.
    template <class T> void field(const char *name, T &value)
    {
        if constexpr (requires { value.begin(); })
            list(name, value);
        else if (m_isReading)
            read(m_object[key(name)], value);
        else
            m_object[key(name)] = written(value);
    }

private:
    template <class T> static void read(const QJsonValue &kept, T &value)
    {
        UnsavedWork part(kept.toObject());
        exchange(part, value);
    }
    template <class T> static QJsonObject written(T &value)
    {
        UnsavedWork part;
        exchange(part, value);
        return part.object();
    }
    template <class List> void list(const char *name, List &items)
    {
        QJsonArray kept = m_object[key(name)].toArray();
        if constexpr (requires { items.resize(0); }) {
            if (m_isReading)
                items.resize(std::size_t(kept.size()));
        }
        for (auto item = items.begin(); item != items.end(); ++item) {
            if (m_isReading)
                read(kept.at(item - items.begin()), *item);
            else
                kept.append(written(*item));
        }
        if (!m_isReading)
            m_object[key(name)] = kept;
    }

    static QLatin1StringView key(const char *name) { return QLatin1StringView(name); }

    QJsonObject m_object;
    bool m_isReading = false;
};

void exchange(UnsavedWork &work, PntXYZ &place);
void exchange(UnsavedWork &work, Pnt &point);
void exchange(UnsavedWork &work, Shot &shot);

class COrientate;
/// When reading, `orientation` must already have its source of points.
void exchange(UnsavedWork &work, COrientate &orientation);
