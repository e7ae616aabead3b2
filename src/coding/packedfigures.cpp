#include "coding/packedfigures.h"

#include "coding/figures.h"

#include <QDataStream>

#include <algorithm>

static constexpr auto streamVersion = QDataStream::Qt_6_0;

/// The stream tells an empty text from none; the table doesn't.
static QString text(const QString &text) { return text.isEmpty() ? QStringLiteral("") : text; }

QByteArray packed(std::vector<const figure_rec *> figures)
{
    std::erase_if(figures, [](const figure_rec *figure) { return figure->vertices.empty(); }); // the table has none
    std::sort(figures.begin(), figures.end(), [](const figure_rec *a, const figure_rec *b) { return a->id < b->id; });
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(streamVersion);
    for (const figure_rec *figure : figures) {
        out << figure->id << figure->index << figure->type << figure->status << text(figure->code) << text(figure->name)
            << quint32(figure->vertices.size());
        for (const PathVertex &vertex : figure->vertices)
            out << vertex.point.name << vertex.kind;
    }
    return bytes;
}

std::vector<std::unique_ptr<figure_rec>> unpacked(const QByteArray &bytes)
{
    std::vector<std::unique_ptr<figure_rec>> figures;
    QDataStream in(bytes);
    in.setVersion(streamVersion);
    while (!in.atEnd() && in.status() == QDataStream::Ok) {
        auto figure = CFigures::AllocFigure();
        quint32 count = 0;
        in >> figure->id >> figure->index >> figure->type >> figure->status >> figure->code >> figure->name >> count;
        for (; count > 0 && in.status() == QDataStream::Ok; --count) {
            Pnt point;
            int kind = Straight;
            in >> point.name >> kind;
            CFigures::NewVertex(*figure, point, kind);
        }
        figures.push_back(std::move(figure));
    }
    return in.status() == QDataStream::Ok ? std::move(figures) : std::vector<std::unique_ptr<figure_rec>>();
}
