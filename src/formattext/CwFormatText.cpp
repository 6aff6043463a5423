#include "formattext/CwFormatText.h"

#include "formattext/CwFormatLayout.h"
#include "formattext/CwFormatReader.h"
#include "formattext/CwFormatResources.h"

#include <QColor>
#include <QPainter>

#include <algorithm>
#include <utility>

CwFormatText::CwFormatText (CwScript* engine) : engine_ (engine), resources_ (std::make_unique<CwFormatResources> ())
{
}

CwFormatText::~CwFormatText () = default;
CwFormatText::CwFormatText (CwFormatText&&) noexcept = default;
CwFormatText& CwFormatText::operator= (CwFormatText&&) noexcept = default;

void CwFormatText::Reset ()
{
    *this = CwFormatText (engine_);
}

bool CwFormatText::Parse (const Source& source)
{
    // The elements point into the document, so they go first.
    elements_.clear ();
    hot_.clear ();
    lines_.clear ();
    strips_.clear ();
    document_ = {};
    source_ = source;

    CwFormatReader reader (source_, *resources_, engine_);
    background_ = reader.DefaultStyle ();
    lineHeight_ = background_.font->lineHeight ();
    blankWidth_ = static_cast<int> (background_.font->width (" "));
    std::optional<CwFormatDocument> document = reader.Read ();
    if (document)
        document_ = std::move (*document);
    return document.has_value ();
}

QSize CwFormatText::Layout (int width)
{
    elements_.clear ();
    hot_.clear ();
    lines_.clear ();
    strips_.clear ();
    width_ = width;
    return size_ = CwFormatLayout (*this, width).Place ();
}

void CwFormatText::StretchToHeight (int height)
{
    const int bottom = size_.height ();
    for (CwFormatElement& element : elements_)
        if (element.kind == CwFormatElement::Kind::Rectangle && !element.isFixed && element.Bottom () == bottom)
            element.place.setHeight (height - element.place.y ());
    for (Line& line : lines_)
        line.bottom = line.bottom == bottom ? height : line.bottom;
    for (Strip& strip : strips_)
        strip.bottom = strip.bottom == bottom ? height : strip.bottom;
    size_.setHeight (height);
}

std::vector<const CwFormatElement*> CwFormatText::Fillers () const
{
    std::vector<const CwFormatElement*> fillers;
    for (const Strip& strip : strips_)
        if (strip.filler)
            fillers.push_back (&elements_[*strip.filler]);
    return fillers;
}

QColor CwFormatText::Background () const
{
    return QColor (background_.background);
}

void CwFormatText::Draw (QPainter& painter, const QRect& part) const
{
    const int top = part.y (), bottom = part.y () + part.height ();
    for (const Strip& strip : strips_)
    {
        if (strip.filler)
            if (const CwFormatElement& filler = elements_[*strip.filler]; filler.place.intersects (part))
                filler.Draw (painter);
        if (strip.bottom <= top || strip.top >= bottom)
            continue;
        const std::span<const Line> lines =
            std::span (lines_).subspan (strip.firstLine, strip.endLine - strip.firstLine);
        for (auto line = std::ranges::upper_bound (lines, top, {}, &Line::bottom);
             line != lines.end () && line->top < bottom; ++line)
            for (std::size_t at = line->firstElement; at < line->endElement; ++at)
                elements_[at].Draw (painter);
    }
}

std::optional<int> CwFormatText::HitTest (QPoint place) const
{
    const auto found =
        std::ranges::find_if (hot_, [&] (std::size_t at) { return elements_[at].place.contains (place); });
    return found == hot_.end () ? std::nullopt : std::optional (static_cast<int> (found - hot_.begin ()));
}

const CwFormatElement* CwFormatText::Hot (int number) const noexcept
{
    return number >= 0 && number < HotCount () ? &elements_[hot_[static_cast<std::size_t> (number)]] : nullptr;
}

void CwFormatText::DrawHot (QPainter& painter, int number) const
{
    if (const CwFormatElement* const element = Hot (number))
        element->Draw (painter, true);
}
