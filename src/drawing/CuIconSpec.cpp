#include "drawing/CuIconSpec.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "files/CuProgramFile.h"
#include "platform/ui/icons.h"
#include "script/catalogue/CwSCatalogue.h"

#include <algorithm>

namespace
{
// The value of a constant that is a number.
std::optional<std::int64_t> constantValue (std::string_view name)
{
    const CwSConstDef* const constant = FindBuiltinConstant (name);
    if (!constant || constant->compute || constant->value.Type () != CwSType::Integer)
        return std::nullopt;
    return constant->value.Get ().GetInteger ();
}

std::optional<std::int64_t> numberIn (std::string_view specification)
{
    std::size_t used = 0;
    const std::int64_t number = CuStrToSInt64 (specification, &used);
    return used > 0 && used == specification.size () ? std::optional (number) : constantValue (specification);
}

std::string fullName (std::string_view file, std::string_view baseDirectory)
{
    const std::string name = CuPath::FromHostForm (file);
    return baseDirectory.empty () ? name : CuPath::MakeAbsolute (name, baseDirectory, true);
}

void setOverlay (const CuImageLists& lists, int number, int image)
{
    const auto place = static_cast<std::size_t> (number), from = static_cast<std::size_t> (image);
    if (!lists.overlays)
        return;
    if (lists.overlays->size () <= place)
        lists.overlays->resize (place + 1);
    (*lists.overlays)[place] = from < lists.images.size () ? lists.images[from] : QIcon ();
}
}

QIcon LoadIconFromSpec (std::string_view specification, std::string_view baseDirectory)
{
    if (specification.empty ())
        return {};
    const CuMsgSuppress quiet;
    if (specification.starts_with ("*."))
        return platform::fileIcon (specification);
    if (const auto number = numberIn (specification))
    {
        const int icon = static_cast<int> (*number);
        return icon == *number && platform::hasIcon (icon) ? platform::iconOf (icon) : QIcon ();
    }
    const std::vector<std::string> parts = CuSplit (specification, '|');
    const std::string file = fullName (parts[0], baseDirectory);
    const std::int64_t place = parts.size () == 2 ? CuStrToSInt64 (parts[1]) : 0;
    if (parts.size () > 2 || place < 0)
        return {};
    std::string data;
    if (parts.size () == 2)
        data = CuProgramFile ({file}).Icon (static_cast<std::size_t> (place));
    if (data.empty () && place == 0) // an icon file holds one icon
        data = platform::readFile ({file}).value_or ("");
    return platform::iconFromData (data);
}

int AddSpecIconToImageList (CuSpecIcons& known, std::string_view specification, int defaultImage,
                            const CuImageLists& lists, std::string_view baseDirectory, const CuImageLists* second,
                            int* overlay)
{
    if (overlay)
        *overlay = 0;
    if (specification.empty ())
        return defaultImage;

    auto found = std::ranges::find_if (known, [&] (const CuSpecIcon& icon)
                                       { return CuStrIEqual (icon.specification, specification); });
    if (found == known.end ())
    {
        int image = defaultImage;
        if (const QIcon icon = LoadIconFromSpec (specification, baseDirectory); !icon.isNull ())
        {
            image = static_cast<int> (lists.images.size ());
            lists.images.push_back (icon);
            if (second)
                second->images.push_back (icon);
        }
        found = known.insert (known.end (), {std::string (specification), image, 0});
    }
    if (!overlay)
        return found->image;
    if (found->overlay == 0)
    {
        found->overlay = std::ranges::max (known, {}, &CuSpecIcon::overlay).overlay + 1;
        setOverlay (lists, found->overlay, found->image);
        if (second)
            setOverlay (*second, found->overlay, found->image);
    }
    *overlay = found->overlay;
    return found->image;
}
