#pragma once

class Chain;
class QString;

/// The chain bends at this point from now on, whatever other lines do there.
void makeCurvePoint(Chain &chain, const QString &name);
