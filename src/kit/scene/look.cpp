#include "kit/scene/segment.h"

namespace scene {

template <class T> static void take(T &value, const std::optional<T> &own)
{
    if (own)
        value = *own;
}

static void apply(Look &look, const Attributes &own, bool mayColour)
{
    look.visible = (look.visible & ~own.visibleSet) | (own.visibleOn & own.visibleSet);
    look.selectable = (look.selectable & ~own.selectableSet) | (own.selectableOn & own.selectableSet);
    if (mayColour) {
        take(look.face, own.faceColour);
        take(look.edge, own.edgeColour);
        take(look.line, own.lineColour);
        take(look.marker, own.markerColour);
        take(look.text, own.textColour);
    }
    take(look.linePattern, own.linePattern);
    take(look.lineWeight, own.lineWeight);
    take(look.markerSymbol, own.markerSymbol);
    take(look.markerSize, own.markerSize);
    take(look.alignment, own.alignment);
    take(look.arrow, own.arrow);
    take(look.facePattern, own.facePattern);
    if (own.font)
        look.font = &*own.font;
}

static void applyStyles(Look &look, const Scene &scene, Key style, bool mayColour, int depth)
{
    const Segment *from = style ? scene.data(style) : nullptr;
    if (!from || depth > 8) // ends the search if two styles refer to each other
        return;
    applyStyles(look, scene, from->style, mayColour, depth + 1);
    if (from->attributes)
        apply(look, *from->attributes, mayColour);
}

bool Look::descend(const Scene &scene, const Segment &segment)
{
    const bool mayColour = !locksColour;
    applyStyles(*this, scene, segment.style, mayColour, 0);
    if (!segment.attributes)
        return true;
    apply(*this, *segment.attributes, mayColour);
    locksColour = locksColour || segment.attributes->locksColour;
    return !segment.attributes->isHidden;
}

} // namespace scene
