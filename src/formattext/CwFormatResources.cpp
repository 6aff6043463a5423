#include "formattext/CwFormatResources.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "drawing/CuButtonBitmaps.h"
#include "drawing/CuIconSpec.h"
#include "files/CuPath.h"
#include "platform/ui/imageFile.h"
#include "script/engine/CwScript.h"
#include "script/value/CwSGraphic.h"

const platform::TextMeasure& CwFormatResources::GetFont (Font font)
{
    font.face = CuStrLowerCopy (font.face);
    const auto known = fonts_.find (font);
    if (known != fonts_.end ())
        return known->second;
    const platform::FontSpec spec {font.face, font.height, font.isBold, font.isItalic, font.isUnderlined};
    return fonts_.emplace (std::move (font), platform::fontFrom (spec)).first->second;
}

const QIcon& CwFormatResources::GetIcon (std::string_view specification)
{
    const auto known = icons_.find (specification);
    return known != icons_.end ()
               ? known->second
               : icons_.emplace (std::string (specification), LoadIconFromSpec (specification)).first->second;
}

const QImage& CwFormatResources::GetFileBitmap (std::string_view file)
{
    const auto known = files_.find (file);
    if (known != files_.end ())
        return known->second;
    const CuMsgSuppress quiet;
    return files_.emplace (std::string (file), CuStuff::LoadBitmap (CuPath::FromHostForm (file))).first->second;
}

const QImage* CwFormatResources::GetGraphicBitmap (std::string_view dataGlobal, CwScript* engine)
{
    const CwSValue* const value = engine ? engine->Host ().GetDataGlobal (dataGlobal) : nullptr;
    if (!value)
    {
        CuFail (17815,
                {"Die globale Data-Variable \"[*]\" wurde nicht gefunden.",
                 "Could not find the global data variable \"[*]\"."},
                dataGlobal);
        return nullptr;
    }
    if (value->GetEffectiveType () != CwSType::Graphic)
    {
        CuFail (17815,
                {"Die globale Data-Variable \"[*]\" enthält keine Grafik.",
                 "The global data variablen \"[*]\" does not contain a graphic."},
                dataGlobal);
        return nullptr;
    }
    // The script may have drawn into it since it was last shown.
    QImage image;
    const platform::Picture* const picture = value->Get<CwSGraphic> ().Picture ();
    if (const auto file = picture ? picture->encode ("bmp") : std::nullopt)
        image = platform::imageFromFile (*file);
    return &(graphics_[std::string (dataGlobal)] = std::move (image));
}
