/*
 * Loads and saves pictures and palettes through the image library, and asks the user for a file or
 * for one of the images in it. Palettes are tried in their own format first and otherwise taken
 * from the colour map of an image, by the same helper that serves indexed pictures. Saving a
 * palette under another suffix than .pal reuses the indexed picture code with an empty picture.
 */
#include "editor/palette/picture_files.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/picture/image.h"
#include "core/picture/picture.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/textlist.h"
#include "dialogs/image_choice.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/file_view.h"
#include "editor/ui/text_rows.h"

using File = vn_ImageFilePtr;

enum : int { WITH_ALPHA = 2, COLOUR_MAPPED = 5 }; // VN_Image::photoMetric

std::string vn_askPicturePath(const char *start, const char *title, bool writes)
{
    VN_Textlist *files = VN_dialogGetMultiIconFileNamePath(/*suffix=*/nullptr, start,
                                                           "Picture:", vn_currentDirectory().c_str(),
                                                           /*multiple=*/0, /*unused=*/0, writes, title);
    // Copied before the list with the text is disposed of. No list gives an empty path, which
    // callers must take as no choice.
    const std::string path = files ? files->entries[0].text : "";
    VN_textListDispose(&files);
    return path;
}

// Returns the number of the chosen image, counted from 0. A file that can't be opened as an image
// or has fewer than two gives 0 without a dialog; -1 means that the user cancelled or the dialog
// didn't open.
int vn_askImage(const std::string &path)
{
    const File file(VN_ImageOpenFile(path.c_str(), /*format=*/nullptr));
    if (!file || file->numberOfImages < 2)
        return 0;
    std::vector<std::string> titles;
    for (int i = 0; i < file->numberOfImages; ++i) {
        // The image must be current and its header read before its description is looked at. An
        // image that fails here still gets a title, so that row numbers remain image numbers.
        const bool isNamed =
            file->setCurrentImage(i) && file->readHeader() && file->description && *file->description;
        titles.push_back(isNamed ? file->description : "Untitled");
    }

    using enum dialogs::image_choice::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return -1;
    int chosen = -1;
    {
        // The inner block destroys `rows` before the dialog it refers to is closed.
        vn_TextRows rows(dialog, IMAGES);
        rows.set(titles);
        rows.mark([](int row) { return row == 0; });
        VN_dialogDraw(dialog);
        for (int item = 0; item != OK && item != CANCEL;) {
            const VN_Event *event = VN_dialogHandleEvent(dialog);
            item = event->type == VN_EVENT_DIALOG_NONE ? 0 : event->code;
            // A double click on a row chooses it and ends the loop as OK does.
            if (item == IMAGES && event->type == VN_EVENT_DIALOG_DOUBLE)
                item = OK;
            if (item == OK)
                chosen = rows.chosen();
        }
    }
    VN_dialogClose(dialog);
    return chosen;
}

// Judges by the suffix alone and doesn't touch the file, so writing can still fail later. The user
// has already been told when this returns false.
bool vn_canSave(const std::string &path)
{
    VN_ImageInit();
    VN_ImageFileFormat *format = VN_ImageFileFormat::findByExtension(path.c_str());
    if (format && format->writeEnabled())
        return true;
    VN_dialogRequest("Error: Image file not written", path.c_str(), "Its suffix must name a format", "Ok");
    return false;
}

static bool write(const File &file, VN_ImageMem &image, int width, int height, const char *description)
{
    file->setWidth(width);
    file->setHeight(height);
    file->setDescription(description);
    return file->writeHeader() && file->writeImage(&image);
}

bool vn_savePicture(const std::string &path, const VN_PictureRGBA &picture)
{
    const File file(VN_ImageCreateFile(path.c_str(), /*format=*/nullptr));
    if (!file)
        return false;
    VN_ImageABGR image(picture.width, picture.height);
    const uint32_t *pixel = picture.pixels;
    // The pointer runs on from row to row, so the pixels must lie row after row without gaps. Each
    // is split from its lowest byte upwards.
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x, ++pixel)
            image.setPixel(x, y, uint8_t(*pixel), uint8_t(*pixel >> 8), uint8_t(*pixel >> 16),
                           uint8_t(*pixel >> 24));
    // Four samples for the four bytes of a pixel; both settings must precede write(), which writes
    // the header.
    file->setSamplesPerPixel(4);
    file->setPhotoMetric(WITH_ALPHA);
    return write(file, image, picture.width, picture.height, "Painted");
}

// Formats without palettes store the colours of the pixels.
bool vn_saveIndexedPicture(const std::string &path, const vn_IndexedPicture &picture,
                           const vn_Palette &palette)
{
    const File file(VN_ImageCreateFile(path.c_str(), /*format=*/nullptr));
    if (!file)
        return false;
    VN_ImageCMAP image(palette.size(), picture.width, picture.height);
    file->setIndexMaxValue(palette.size() - 1);
    for (int i = 0; i < palette.size(); ++i) {
        const uint32_t colour = palette.shown(i);
        // Red is in the lowest byte: 0xFF8040 gives r = 64, g = 128 and b = 255.
        const auto r = uint8_t(colour), g = uint8_t(colour >> 8), b = uint8_t(colour >> 16);
        image.setColorIndexValue(i, r, g, b);
        file->setColorIndexValue(i, r, g, b);
    }
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x)
            image.setCPixel(x, y, picture.pixels[size_t(y) * size_t(picture.width) + size_t(x)]);
    return write(file, image, picture.width, picture.height, "Color Reduced");
}

// Refuses images without a colour map before *palette is changed.
static bool copyPalette(VN_ImageFile &file, vn_Palette *palette)
{
    if (file.photoMetric != COLOUR_MAPPED || file.getIndexMaxValue() < 0)
        return false;
    *palette = {};
    for (int i = 0; i <= file.getIndexMaxValue(); ++i) {
        // The colour map supplies three channels, so alpha stays 255.
        vn_Channels channels = {0, 0, 0, 255};
        file.getColorIndexValue(i, &channels[0], &channels[1], &channels[2]);
        palette->entries.push_back({channels});
    }
    // Entry 1, or 0 if there is just one entry.
    palette->background = std::min(palette->size() - 1, 1);
    return true;
}

bool vn_loadPalette(const std::string &path, int image, vn_Palette *palette)
{
    if (vn_readPalette(path, palette))
        return true;
    const File file = vn_openImage(path, image);
    return file && copyPalette(*file, palette);
}

// The palette is filled before the pixels are read, so after a failure *palette may have changed,
// while *picture has not.
bool vn_loadIndexedPicture(const std::string &path, int number, vn_IndexedPicture *picture,
                           vn_Palette *palette)
{
    const File file = vn_openImage(path, number);
    if (!file || file->width < 1 || file->height < 1 || !copyPalette(*file, palette))
        return false;
    VN_ImageCMAP image(palette->size(), file->width, file->height);
    if (!file->readImage(&image))
        return false;
    *picture = {file->width, file->height, {}};
    for (int y = 0; y < file->height; ++y)
        for (int x = 0; x < file->width; ++x)
            picture->pixels.push_back(uint16_t(std::min(image.getCPixel(x, y), palette->size() - 1)));
    return true;
}

bool vn_savePalette(const std::string &path, const vn_Palette &palette)
{
    // The comparison is case-sensitive, so "a.PAL" is written as a picture.
    return path.ends_with(".pal") ? vn_writePalette(path, palette) : vn_saveIndexedPicture(path, {}, palette);
}

// Puts the frame number before the suffix, in place of a number already there: for frame 12,
// "shots/run.0007.png" and "shots/run.png" both give "shots/run.12.png". Without a suffix it goes
// at the end, and a dot in a directory doesn't count: "a.b/run" gives "a.b/run.12".
std::string vn_framePath(const std::string &path, int frame)
{
    const size_t start = path.rfind('/') + 1, ending = path.rfind('.'); // start is 0 if there is no slash
    const std::string number = "." + std::to_string(frame);
    if (ending == path.npos || ending < start)
        return path + number;
    std::string stem = path.substr(0, ending);
    const size_t dot = stem.rfind('.');
    // Only digits between two dots are dropped. The dot must lie after the start of the name, so
    // ".12.png" keeps its 12, and "run..png" has no digits to remove.
    if (dot != stem.npos && dot > start && dot + 1 < ending &&
        stem.find_first_not_of("0123456789", dot + 1) == stem.npos)
        stem.resize(dot);
    return stem + number + path.substr(ending);
}
