#pragma once

#include <QStringList>

#include <vector>

/// By line: the shots to points that no other record and no comment is about. Nothing rests on these, and they follow
/// their set-up, so nobody has to compute them to know that. Most of a large job is such shots.
std::vector<bool> findShotsAlone(const QStringList &lines);
