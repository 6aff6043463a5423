// Takes pictures of every dialog and control, in both languages, at 96 and at 192 dpi, for people to look at.
//
//     gallery FOLDER [NAME...]
//
// Each picture is named after what it shows: `message-en-96.png`. With names, only those are taken.
#include "gallery/gallery.h"

#include "base/CuText.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <span>

namespace
{
// Renders every registered picture once per look, a look being a language together with a
// resolution. GalleryPicture constructors fill the list in pictures before main starts; main then
// forks one child per entry of looks and waits for it before the next. In the child, take prepares
// screen, scale and language, and only then opens windows and saves them as PNG files. Failures
// come back through the exit status of the child.
struct Look
{
    int language, dpi;
    const char* name;
};
constexpr Look looks[] = {
    {CuEnglish, 96, "en-96"}, {CuGerman, 96, "de-96"}, {CuEnglish, 192, "en-192"}, {CuGerman, 192, "de-192"}};

// A static inside the function exists as soon as the first constructor asks for it, whatever order
// the source files are initialized in.
std::vector<GalleryPicture>& pictures ()
{
    static std::vector<GalleryPicture> all;
    return all;
}

// The screen is chosen before the first window, so each look has a process of its own.
void take (const Look& look, const std::filesystem::path& folder, std::span<char*> names)
{
    const std::filesystem::path screen = folder / (std::string (look.name) + ".json");
    // At 192 dpi the screen has 2560 x 2048 pixels, which a scale factor of 2 turns back into 1280
    // x 1024 units. The temporary stream closes at the end of the statement, so the file is
    // complete before Qt reads it.
    std::ofstream (screen) << R"({"screens": [{"name": "gallery", "x": 0, "y": 0, "width": )" << 1280 * look.dpi / 96
                           << R"(, "height": )" << 1024 * look.dpi / 96
                           << R"(, "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 1}]})";
    setenv ("QT_QPA_PLATFORM", ("offscreen:configfile=" + screen.string ()).c_str (), 1);
    setenv ("QT_SCALE_FACTOR", look.dpi == 192 ? "2" : "1", 1);
    CuSetLanguage (look.language);

    const UiDriver user;
    for (const GalleryPicture& picture : pictures ())
        if (names.empty () || std::ranges::find (names, std::string_view (picture.name)) != names.end ())
            picture.take (
                [&] (const UiWindow& window)
                {
                    window.wait (50);
                    const std::string file = std::string (picture.name) + "-" + look.name + ".png";
                    if (!window.picture ().save (QString::fromStdString ((folder / file).string ())))
                        ADD_FAILURE () << file;
                });
    std::filesystem::remove (screen);
}
}

GalleryPicture::GalleryPicture (const char* name, Taker take) : name (name), take (std::move (take))
{
    // Stores a copy, and copying does not register again. The name is copied as a pointer, so it
    // has to be a literal or live equally long.
    pictures ().push_back (*this);
}

int main (int count, char** arguments)
{
    if (count < 2)
        return std::fputs ("usage: gallery FOLDER [NAME...]\n", stderr), 2;
    testing::InitGoogleTest ();
    const std::filesystem::path folder = std::filesystem::absolute (arguments[1]);
    std::filesystem::create_directories (folder / "home");
    setenv ("VELANTIS_HOME", (folder / "home").c_str (), 1);

    bool isComplete = true;
    for (const Look& look : looks)
    {
        const pid_t child = fork ();
        if (child == 0)
        {
            take (look, folder, {arguments + 2, static_cast<std::size_t> (count - 2)});
            // _exit does not flush the stdio buffers, so messages still held there would be lost.
            std::fflush (nullptr);
            _exit (testing::Test::HasFailure () ? 1 : 0);
        }
        int status = 0;
        waitpid (child, &status, 0);
        // A child killed by a signal also leaves a non-zero status.
        isComplete &= status == 0;
    }
    std::filesystem::remove_all (folder / "home");
    return isComplete ? 0 : 1;
}
