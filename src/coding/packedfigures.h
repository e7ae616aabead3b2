#pragma once

#include <QByteArray>

#include <memory>
#include <vector>

struct figure_rec;

/// Figures as they were at some time: by their ids, with the names of their points, but not their places. Equal bytes
/// mean equal figures.
QByteArray packed(std::vector<const figure_rec *> figures);
std::vector<std::unique_ptr<figure_rec>> unpacked(const QByteArray &bytes);
