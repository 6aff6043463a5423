// Data-entry forms, as their examples define them.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "places.h"
#include "platform/drives.h"
#include "ui/windows/CuDataDialog.h"

namespace
{
GalleryPicture form (const char* name, const char* file, const CuText& title, int page = 0)
{
    return {name, [=] (const GalleryPicture::Shot& shot)
            {
                const UiDriver user;
                user.expect (CuPickText (title),
                             [&] (UiWindow& window)
                             {
                                 window.wait (50);
                                 for (int i = 0; i < page; ++i)
                                     window.key (Qt::Key_Tab, Qt::ControlModifier);
                                 shot (window);
                                 window.end (0);
                             });
                CuDataVarList values;
                values.Set ("Name", {.value = "srv01", .extended = {}});
                CuDataRequest request {
                    .values = values,
                    .file = platform::programPath (std::string (VELANTIS_TESTS "/forms/definition/") + file),
                    .section = "Data"};
                CuDataDialog::Run (request);
            }};
}

const GalleryPicture server = form ("data", "server.cfg", {"Serverdaten", "Server"});
const GalleryPicture layout = form ("data-layout", "layout.cfg", "Layout");
const GalleryPicture more = form ("data-more", "layout.cfg", "Layout", 1);
const GalleryPicture lists = form ("data-lists", "lists.cfg", "Lists");
}
