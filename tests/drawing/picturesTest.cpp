// Pictures in files: what is written can be read again, and files of strangers do no harm.
#include "platform/desktop/graphics.h"
#include "platform/error.h"
#include "platform/files/files.h"

#include <gtest/gtest.h>

#include <QImage>

#include <cstdlib>
#include <cstring>
#include <random>

extern "C" const platform::Pictures* velantisPictures ();

namespace
{
// Red is in the lowest byte here, while qRgb has it above green and blue, so the two kinds of
// value must not be mixed.
constexpr std::uint32_t red = 0x0000FF, blue = 0xFF0000, white = 0xFFFFFF;

QImage look (const platform::Picture& picture)
{
    return QImage::fromData (QByteArray::fromStdString (picture.encode ("png").value ()));
}

std::unique_ptr<platform::Picture> paint (int bits)
{
    auto picture = velantisPictures ()->create (61, 40, bits);
    picture->fill ({0, 0, 61, 40}, white, 255);
    picture->fill ({10, 10, 30, 30}, red, 255);
    // The rectangle reaches beyond the 61 by 40 pixels, so filling has to clip it. Blue at 128 of
    // 255 over white leaves 255 - 128 = 127 of red and green, which gives the (127, 127, 255)
    // expected in the last corner.
    picture->fill ({20, 20, 90, 90}, blue, 128);
    return picture;
}

// The file has the same name each time and no extension, so the format can only be told from the
// content. A null result means that it could not be loaded.
std::unique_ptr<platform::Picture> reload (std::string_view content)
{
    const std::string path = "C:\\picture";
    EXPECT_TRUE (platform::replaceFile ({path}, content));
    return velantisPictures ()->load (path);
}

TEST (Pictures, comeBackFromFilesOfEachFormat)
{
    for (const int bits : {1, 8, 16, 24, 32})
    {
        const auto picture = paint (bits);
        const QImage original = look (*picture);
        EXPECT_EQ (original.pixel (0, 0), qRgb (255, 255, 255));
        EXPECT_EQ (original.pixel (10, 29), qRgb (255, 0, 0));
        EXPECT_EQ (original.pixel (60, 39), qRgb (127, 127, 255)) << original.pixelColor (60, 39).red ();
        for (const char* const extension : {"png", "BMP", "gif", "tif", "jpeg"})
        {
            const auto again = reload (picture->encode (extension).value ());
            ASSERT_TRUE (again) << extension;
            // QImage finds two images equal only if their formats agree too, so both sides are
            // brought to RGB32. JPEG changes pixels, so for it only the size counts.
            const QImage image = look (*again).convertToFormat (QImage::Format_RGB32);
            EXPECT_EQ (image.size (), original.size ());
            EXPECT_TRUE (image == original.convertToFormat (QImage::Format_RGB32) ||
                         std::strcmp (extension, "jpeg") == 0)
                << extension << bits;
        }
    }
}

TEST (Pictures, keepSoftEdgesFromATableOfColours)
{
    QImage shadow (1, 1, QImage::Format_Indexed8);
    shadow.setColorTable ({qRgba (0, 0, 0, 100)});
    shadow.fill (0);
    ASSERT_TRUE (shadow.save (QString::fromStdString (platform::hostPath ({"C:\\shadow"}).value ()), "png"));
    EXPECT_EQ (qAlpha (look (*velantisPictures ()->load ("C:\\shadow")).pixel (0, 0)), 100);
}

// All codes of the packed numbers are used up several times.
TEST (Pictures, withManyColoursAndNoPatternStandInGifFiles)
{
    std::mt19937 random (1);
    const auto picture = velantisPictures ()->create (300, 200, 24);
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 300; ++x)
            picture->fill ({x, y, x + 1, y + 1}, random () % 250 * 0x010100, 255);
    const auto again = reload (picture->encode ("gif").value ());
    ASSERT_TRUE (again);
    EXPECT_EQ (look (*again).convertToFormat (QImage::Format_RGB32),
               look (*picture).convertToFormat (QImage::Format_RGB32));

    // Up to 300 random column colours can be more than a GIF table holds, so here the file need
    // only load, not match.
    for (int x = 0; x < 300; ++x)
        picture->fill ({x, 0, x + 1, 200}, random () & white, 255);
    EXPECT_TRUE (reload (picture->encode ("gif").value ()));
}

// In its pixels, however large a desktop shows everything. A screen in memory knows no windows of others.
TEST (Pictures, showTheScreen)
{
    setenv ("QT_QPA_PLATFORM", "offscreen", 1);
    // Qt reads both variables when its application object is created, so they must be set before
    // that. At a factor of 2 a screen of 800 pixels is 400 units wide to Qt, and the tests want
    // the 800.
    setenv ("QT_SCALE_FACTOR", "2", 1);
    const std::vector<platform::Monitor> monitors = velantisPictures ()->monitors ();
    ASSERT_EQ (monitors.size (), 1u);
    EXPECT_EQ (monitors[0].all.width (), 800);
    EXPECT_EQ (velantisPictures ()->capture (monitors[0].all)->width (), 800);
    EXPECT_FALSE (velantisPictures ()->activeWindow ());
}

TEST (Pictures, ofStrangersDoNoHarm)
{
    std::string huge = paint (24)->encode ("bmp").value ();
    // A BMP header has width and height at byte 18, four bytes each with the lowest first, so 00
    // 40 00 00 is 0x4000. The length 8 is passed because the text contains zero bytes. The file
    // stays small while its picture would need 1 GiB at four bytes a pixel.
    huge.replace (18, 8, std::string ("\0\x40\0\0\0\x40\0\0", 8)); // 16384 by 16384 pixels
    EXPECT_FALSE (reload (huge));
    EXPECT_EQ (platform::lastError (), platform::error::notEnoughMemory);

    for (const std::string_view text : {"", "GIF", "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>"})
    {
        EXPECT_FALSE (reload (text)) << text;
        EXPECT_EQ (platform::lastError (), 13u);
    }

    // The fixed seed repeats the same damage in each run, so a failure can be reproduced.
    std::mt19937 random (1);
    for (const char* const extension : {"png", "bmp", "gif", "tif", "jpg"})
    {
        const std::string content = paint (8)->encode (extension).value ();
        for (int i = 0; i < 100; ++i)
        {
            // Every fourth content is cut at a random length, which may be 0; the loop below then
            // stops at once, since a remainder by size 0 is undefined.
            std::string damaged = content.substr (0, i % 4 ? content.size () : random () % content.size ());
            for (int j = 0; j < 5 && !damaged.empty (); ++j)
                damaged[random () % damaged.size ()] = static_cast<char> (random ());
            // Damaged content may load or fail, so the result is ignored; the loader only has to
            // come back.
            reload (damaged);
        }
    }
}
}
