/*
 * Opens a picture file through the format library, converts one of its images to packed 32-bit
 * pixels, and words the message for files of unknown format. vn_loadPicture builds on
 * vn_openImage, whose pointer closes the file on every way out.
 */
#include "core/picture/load_picture.h"

#include <set>
#include <utility>

#include "core/picture/image_modules.h"
#include "core/picture/picture.h"

vn_ImageFilePtr vn_openImage(const std::string &path, int image)
{
    vn_ImageFilePtr file(VN_ImageOpenFile(path.c_str(), /*format=*/nullptr));
    // Image 0 is current without being selected. Another one must be selected before the header is
    // read.
    const bool isThere = file && (image == 0 || file->setCurrentImage(image)) && file->readHeader();
    return isThere ? std::move(file) : nullptr;
}

VN_PictureRGBA *vn_loadPicture(const std::string &path, int number)
{
    const vn_ImageFilePtr file = vn_openImage(path, number);
    if (!file || file->width < 1 || file->height < 1)
        return nullptr;
    VN_ImageABGR image(file->width, file->height);
    VN_PictureRGBA *picture = VN_PictureRGBAAllocate(file->width, file->height);
    if (!picture || !file->readImage(&image)) {
        VN_pictureDisposeRGBA(&picture);
        return nullptr;
    }
    for (int y = 0; y < file->height; ++y)
        for (int x = 0; x < file->width; ++x) {
            uint8_t r, g, b, a;
            image.getPixel(x, y, &r, &g, &b, &a);
            // Red is lowest: 1, 2, 3, 4 become 0x04030201. The index is computed in 64 bits, as a
            // product of two sides may be large.
            picture->pixels[int64_t(y) * file->width + x] =
                uint32_t(r) | uint32_t(g) << 8 | uint32_t(b) << 16 | uint32_t(a) << 24;
        }
    return picture;
}

std::string VN_whyUnknownPicture(const std::string &path, bool listsKnown)
{
    const std::string reason = " has no format that is known here";
    // Without a slash, rfind gives npos, and adding 1 wraps to 0: the whole path.
    if (!listsKnown)
        return path.substr(path.rfind('/') + 1) + reason + "." + VN_lostImageModules();

    // The set sorts the endings and drops duplicates.
    std::set<std::string> endings;
    for (int i = 0; const VN_ImageFileFormat *format = VN_ImageFileFormat::findByIndex(i); i++)
        endings.insert(format->extensions[0]);

    std::string list;
    for (const std::string &ending : endings)
        list += (list.empty() ? "" : ", ") + ending;
    return "The picture " + path + reason + ": " + list + "." + VN_lostImageModules();
}
