#include "kit/scene/attributes.h"

namespace scene {

LinePattern linePattern(QStringView text)
{
    const bool hasDot = text.contains(u'.'), hasDash = text.contains(u'-'), hasGap = text.contains(u' ');
    if (hasDot)
        return hasDash ? LinePattern::DashDot : LinePattern::Dotted;
    return hasDash && hasGap ? LinePattern::Dashed : LinePattern::Solid;
}

static MarkerSymbol::Inside insideOf(QStringView text)
{
    if (text.isEmpty())
        return MarkerSymbol::Empty;
    if (text.startsWith(u'('))
        return MarkerSymbol::Ring;
    switch (text.front().toLower().unicode()) {
    case '*':
        return MarkerSymbol::Filled;
    case '+':
        return MarkerSymbol::Plus;
    case 'x':
        return MarkerSymbol::Cross;
    default:
        return MarkerSymbol::Dot;
    }
}

MarkerSymbol markerSymbol(QStringView text)
{
    static const struct {
        QStringView open, close;
        MarkerSymbol::Outline outline;
    } outlines[] = {
        {u"(", u")", MarkerSymbol::Circle},
        {u"[", u"]", MarkerSymbol::Square},
        {u"<", u">", MarkerSymbol::Diamond},
        {u"/", u"\\", MarkerSymbol::Up},
        {u"\\", u"/", MarkerSymbol::Down},
        {u"|", u">", MarkerSymbol::Right},
        {u"<", u"|", MarkerSymbol::Left},
    };
    for (const auto &row : outlines)
        if (text.size() >= 2 && text.startsWith(row.open) && text.endsWith(row.close))
            return {row.outline, insideOf(text.mid(1, text.size() - 2))};
    if (text == u"*")
        return {MarkerSymbol::None, MarkerSymbol::Star};
    return {MarkerSymbol::None, text.isEmpty() ? MarkerSymbol::Dot : insideOf(text)};
}

Alignment alignment(QStringView text)
{
    Alignment result;
    if (text.size() > 0)
        result.horizontal = text[0] == u'>' ? Alignment::End : text[0] == u'*' ? Alignment::Middle : Alignment::Start;
    if (text.size() > 1)
        result.vertical = text[1] == u'^' ? Alignment::Top : text[1] == u'*' ? Alignment::Centre : Alignment::Bottom;
    return result;
}

static void setBits(Kinds &set, Kinds &on, Kinds kinds, bool value)
{
    set |= kinds;
    on = value ? on | kinds : on & ~kinds;
}

void Attributes::show(Kinds kinds, bool on) { setBits(visibleSet, visibleOn, kinds, on); }
void Attributes::setSelectable(Kinds kinds, bool on) { setBits(selectableSet, selectableOn, kinds, on); }

void Attributes::colour(Kinds kinds, Colour colour)
{
    if (kinds & Faces)
        faceColour = colour;
    if (kinds & Edges)
        edgeColour = colour;
    if (kinds & Lines)
        lineColour = colour;
    if (kinds & Markers)
        markerColour = colour;
    if (kinds & Texts)
        textColour = colour;
}

} // namespace scene
