#include "exchange/backgrounds/worldfile.h"

#include "foundation/files/filetext.h"
#include "foundation/undefined.h"

#include <QStringList>

std::optional<WorldFile> WorldFile::parse(const QByteArray &text)
{
    const QStringList words = textFromFile(text).simplified().split(u' ');
    WorldFile world;
    double *const numbers[] = {&world.alongRow.x, &world.alongRow.y, &world.downColumn.x, &world.downColumn.y,
        &world.firstPixel.x, &world.firstPixel.y};
    for (qsizetype i = 0; i < qsizetype(std::size(numbers)); ++i) {
        bool isNumber = false;
        *numbers[i] = fromStored(words.value(i).toDouble(&isNumber));
        if (!isNumber || !isDefined(*numbers[i]))
            return std::nullopt;
    }
    return cross(world.alongRow, world.downColumn).z != 0 ? std::optional(world) : std::nullopt;
}

std::array<scene::Point, 4> WorldFile::corners(QSize pixels, double factor) const
{
    const auto at = [&](double column, double row) {
        const scene::Point place = (firstPixel + alongRow * (column - 0.5) + downColumn * (row - 0.5)) * factor;
        return scene::Point{place.x, place.y, undefined};
    };
    return {at(0, 0), at(pixels.width(), 0), at(pixels.width(), pixels.height()), at(0, pixels.height())};
}
