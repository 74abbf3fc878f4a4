/*
 * Makes icons of at most 75 pixels a side and keeps them at the end of files, where a trailer
 * tells the offset of the icon. The rows of a picture file go one by one through vn_IconMaker,
 * which copies just the pixels it needs, so reading takes memory for one row and the icon. The
 * result becomes a picture with four planes, to be written into the file or packed into 32-bit
 * pixels. VN_getVantIcon and VN_dbFileIconGet look for a stored icon first; a .pic file without
 * one gets it added, so asking for an icon can change the file.
 */
#include "core/picture/file_icon.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <map>
#include <memory>
#include <string>

#include "core/picture/picture.h"
#include "core/system/alloc.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/vector.h"

// ---- Reducing the size by leaving out pixels

namespace
{

struct Size {
    int width, height;
};

// The longer side becomes 75 pixels. The shorter side of a very thin picture becomes 0.
Size iconSize(int width, int height)
{
    constexpr int maxSide = 75;
    if (std::max(width, height) <= maxSide)
        return {width, height};

    const auto otherSide = [](int shorter, int longer) {
        // 640 x 480 gives 480 / 640 * 75 = 56.25, so the icon is 75 x 56. 1000 x 10 gives 0.75,
        // which is cut to 0: such an icon has no pixels.
        return int(float(shorter) / float(longer) * maxSide);
    };
    return width > height ? Size{maxSide, otherSide(height, width)} : Size{otherSide(width, height), maxSide};
}

// The source pixel, of `size` pixels, for a place in the icon
int sourceOf(int pixel, int iconSize, int size)
{
    // The + 1 keeps the result below `size`: for 640 pixels, the last of 75 places takes int(640 *
    // 74 / 76) = 623. In a picture that keeps its size, neighbours can share a source: with 50
    // pixels, places 0 and 1 both take pixel 0, since 50 * 1 / 51 = 0.98.
    return int(float(size) * (float(pixel) / float(iconSize + 1)));
}

// The struct itself comes from VN_calloc, so it is freed apart from its planes. After release()
// the caller has to do both.
struct FreePicture {
    void operator()(VN_Picture *picture) const
    {
        VN_pictureDispose(picture);
        free(picture);
    }
};
using NewPicture = std::unique_ptr<VN_Picture, FreePicture>;

// Black, with all four planes. Null: out of memory
NewPicture makePicture(const VN_Picture &header)
{
    NewPicture made(static_cast<VN_Picture *>(VN_calloc(1, sizeof(VN_Picture))));
    if (!made)
        return nullptr;
    *made = header;
    // The copied header may point to planes of someone else, such as those of a vn_IconMaker. They
    // are cleared before the first allocation, so that a failure below doesn't dispose of them.
    made->red = made->green = made->blue = made->alpha = nullptr;
    const size_t pixels = size_t(header.width) * size_t(header.height);
    // At least one byte each, since calloc may answer null for a size of 0, which would look like
    // a lack of memory.
    for (uint8_t **plane : {&made->red, &made->green, &made->blue, &made->alpha}) {
        *plane = static_cast<uint8_t *>(VN_calloc(std::max<size_t>(pixels, 1), 1));
        if (!*plane)
            return nullptr;
    }
    return made;
}

// Red goes to the lowest byte and alpha to the highest. Without alpha that byte is 0. The caller
// owns the result.
VN_PictureRGBA *pack(const VN_Picture &picture, bool withAlpha)
{
    VN_PictureRGBA *packed = VN_PictureRGBAAllocate(picture.width, picture.height);
    if (!packed)
        return nullptr;
    packed->ratio = picture.ratio;
    packed->fields = picture.fields;
    for (int y = 0; y < picture.height; ++y) {
        const VN_Picture row = VN_pictureFromRow(picture, y);
        // Turns the order of the rows round: the planes begin with the top row, the packed pixels
        // with the bottom one. Of 56 rows, row 0 goes to place 55.
        uint32_t *pixels = packed->pixels + int64_t{picture.height - 1 - y} * picture.width;
        for (int x = 0; x < picture.width; ++x)
            pixels[x] = row.red[x] | row.green[x] << 8 | row.blue[x] << 16 |
                        uint32_t(withAlpha ? row.alpha[x] : 0) << 24;
    }
    return packed;
}

} // namespace

vn_IconMaker::vn_IconMaker(const VN_Picture &header, bool countsFromBelow)
    : icon(header), width(header.width), height(header.height), countsFromBelow(countsFromBelow)
{
    const Size size = iconSize(width, height);
    icon.width = int16_t(size.width);
    icon.height = int16_t(size.height);
    const size_t pixels = size_t(size.width) * size_t(size.height);
    // One block for all four planes, one after the other. The pointers in `icon` lead into it, so
    // they are valid only while the maker exists.
    planes.resize(4 * pixels);
    uint8_t **channels[] = {&icon.red, &icon.green, &icon.blue, &icon.alpha};
    for (size_t k = 0; k < 4; ++k)
        *channels[k] = planes.data() + k * pixels;
}

// Which row of the picture, from the top, an icon row takes. For 480 rows and 56 in the icon, row
// 0 takes 0 and row 55 takes 463; counted from below they take 16 and 479. Either way the result
// doesn't decrease from one icon row to the next, on which addRow relies.
int vn_IconMaker::sourceRow(int row) const
{
    return countsFromBelow ? height - 1 - sourceOf(icon.height - 1 - row, icon.height, height)
                           : sourceOf(row, icon.height, height);
}

// Has to get every row of the picture in order from the top, also those that the icon leaves out,
// because nbSeen is the number of the current one. A null channel leaves its plane as it is.
void vn_IconMaker::addRow(const uint8_t *red, const uint8_t *green, const uint8_t *blue, const uint8_t *alpha)
{
    const uint8_t *const from[] = {red, green, blue, alpha};
    // A loop, as one source row can fill several icon rows; for most rows of a large picture it
    // does nothing.
    for (; !isDone() && sourceRow(next) == nbSeen; ++next) {
        const VN_Picture row = VN_pictureFromRow(icon, next);
        uint8_t *const to[] = {row.red, row.green, row.blue, row.alpha};
        for (int k = 0; k < 4; ++k)
            for (int x = 0; from[k] && x < icon.width; ++x)
                to[k][x] = from[k][sourceOf(x, icon.width, width)];
    }
    ++nbSeen;
}

// ---- In the file: header and rows of a picture, the offset where they begin, then "ICON"

static constexpr int64_t trailerSize = 8;

// Answers where the icon begins, or -1. Moves the position in the file, so callers have to seek
// afterwards.
int64_t VN_fileIconExists(FILE *file)
{
    char mark[4];
    if (!file || fseeko(file, -trailerSize, SEEK_END) != 0)
        return -1;
    const int64_t end = ftello(file);
    const uint32_t start = BinaryReader{file}.next<uint32_t>();
    // The mark follows the offset directly, so the offset must be read before it. The header has
    // to fit between the offset and the trailer; the sum has 64 bits and can't wrap round.
    const bool isThere = fread(mark, 1, 4, file) == 4 && memcmp(mark, "ICON", 4) == 0 &&
                         start + int64_t(sizeof(VN_PictChunk)) <= end;
    return isThere ? int64_t{start} : -1;
}

static bool writeTrailer(FILE *file, int64_t start)
{
    BinaryWriter out{file};
    out.write<uint32_t>(uint32_t(start));
    out.write("ICON", 4);
    return out.isComplete();
}

// Writes at the current position, which becomes the offset in the trailer.
static bool writeBlock(FILE *file, const VN_Picture &icon)
{
    const int64_t start = ftello(file);
    // The trailer has 32 bits for the offset, so an icon can't begin beyond 4 GB.
    if (start < 0 || start > UINT32_MAX)
        return false;

    const VN_PictChunk size = {uint16_t(icon.width), uint16_t(icon.height), icon.ratio, uint16_t(icon.fields),
                               uint16_t(icon.renderMark)};
    VN_PictChunk_fwrite(&size, sizeof size, 1, file);
    // A row of zeros that stands in for each plane that is null.
    const std::vector<uint8_t> absent(size_t(std::max<int>(icon.width, 0)));
    const auto orAbsent = [&](const uint8_t *plane) { return plane ? plane : absent.data(); };
    for (int y = 0; y < icon.height && icon.width > 0; ++y) {
        const VN_Picture row = VN_pictureFromRow(icon, y);
        VN_channelWriteMixed(file, icon.width, /*count=*/3, orAbsent(row.red), orAbsent(row.green),
                             orAbsent(row.blue), nullptr);
        // Alpha is a run of its own after the three colours; readBlock has to read in the same
        // order.
        VN_channelWriteMixed(file, icon.width, /*count=*/1, orAbsent(row.alpha), nullptr, nullptr, nullptr);
    }
    return writeTrailer(file, start);
}

// If the new icon is shorter, the end of the former one stays in the file, so the offset at the end is written again.
int VN_fileIconWrite(const char *path, VN_Picture *icon)
{
    FILE *file = path && icon ? fopen(path, "rb+") : nullptr;
    if (!file)
        return 0;
    const int64_t older = VN_fileIconExists(file);
    fseeko(file, 0, SEEK_END);
    const int64_t end = ftello(file), start = older >= 0 ? older : end;
    bool isWritten = fseeko(file, start, SEEK_SET) == 0 && writeBlock(file, *icon);
    // If the old icon took bytes 1000 to 5000 and the new one ends at 4000, the trailer is at 3992
    // and again at 4992, both with offset 1000. Readers look only at the last eight bytes.
    if (isWritten && ftello(file) < end)
        isWritten = fseeko(file, end - trailerSize, SEEK_SET) == 0 && writeTrailer(file, start);
    // fclose comes first, so the file is closed even after a failure, and an error in writing the
    // last buffered bytes counts, too.
    return fclose(file) == 0 && isWritten;
}

static NewPicture readBlock(FILE *file)
{
    const int64_t start = VN_fileIconExists(file);
    VN_PictChunk size;
    // The file has unsigned sizes, VN_Picture signed ones of 16 bits: above 32767 they would
    // become negative.
    if (start < 0 || fseeko(file, start, SEEK_SET) != 0 || !VN_PictChunk_fread(&size, sizeof size, 1, file) ||
        std::max(size.width, size.height) > INT16_MAX)
        return nullptr;

    NewPicture icon =
        makePicture({int16_t(size.width), int16_t(size.height), size.ratio, int16_t(size.fields),
                     int16_t(size.pad), nullptr, nullptr, nullptr, nullptr});
    if (!icon)
        return nullptr;
    uint8_t *planes[] = {icon->red, icon->green, icon->blue, icon->alpha}; // advanced with each row
    // If the data end early, the icon is still returned, with the remaining rows black.
    for (int y = 0; y < icon->height; ++y)
        if (!vn_channelReadMixed(file, icon->width, /*count=*/3, planes) ||
            !vn_channelReadMixed(file, icon->width, /*count=*/1, planes + 3))
            break;
    return icon;
}

static NewPicture readIcon(const char *path)
{
    FILE *file = path ? vn_openToRead(path) : nullptr;
    if (!file)
        return nullptr;
    NewPicture icon = readBlock(file);
    fclose(file);
    return icon;
}

VN_Picture *VN_fileIconRead(const char *path)
{
    return readIcon(path).release();
}

// ---- Icons of picture files

// isWhole: all rows were there
static NewPicture readSmaller(const char *path, bool countsFromBelow, bool *isWhole = nullptr)
{
    FILE *file;
    VN_Picture row;
    float version;
    char comment[81];
    chanals *packets;
    if (!path || !VN_pictureOpenFile(path, &file, &row, &version, comment, &packets))
        return nullptr;

    // Needs the sizes from the header, so it comes after opening. `row` then gets planes for a
    // single row, which each read overwrites.
    vn_IconMaker maker(row, countsFromBelow);
    const size_t width = size_t(row.width);
    std::vector<uint8_t> bytes(4 * width);
    row.red = bytes.data();
    row.green = row.red + width;
    row.blue = row.green + width;
    row.alpha = row.blue + width;
    // Stops as soon as the icon is full; rows of the picture below the last one needed aren't
    // read.
    while (!maker.isDone() && VN_scanlineRead(file, packets, &row))
        maker.addRow(row.red, row.green, row.blue, row.alpha);
    VN_pictureClose(file, packets);
    if (isWhole)
        *isWhole = maker.isDone() && row.renderMark != VN_PICTURE_UNFINISHED;

    // The maker's planes end with this function, so the pixels are copied into a picture that the
    // caller can keep.
    NewPicture icon = makePicture(maker.icon);
    const size_t pixels = size_t(maker.icon.width) * size_t(maker.icon.height);
    if (icon && pixels > 0) {
        memcpy(icon->red, maker.icon.red, pixels);
        memcpy(icon->green, maker.icon.green, pixels);
        memcpy(icon->blue, maker.icon.blue, pixels);
        memcpy(icon->alpha, maker.icon.alpha, pixels);
    }
    return icon;
}

VN_Picture *VN_pictReadAsIcon(const char *path)
{
    return readSmaller(path, /*countsFromBelow=*/false).release();
}

// Refuses a picture that is still being rendered, since rows will be written where the icon would be.
int VN_addIconToPic(const char *path)
{
    bool isWhole = false;
    const NewPicture icon = readSmaller(path, /*countsFromBelow=*/false, &isWhole);
    if (!icon || !isWhole) {
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot read file : %s", path ? path : "");
        return 0;
    }
    if (!VN_fileIconWrite(path, icon.get())) {
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot write icon to : %s", path);
        return 0;
    }
    return 1;
}

// Keeps the order of the rows and leaves the given picture unchanged. The caller owns the result.
VN_PictureRGBA *VN_iconLoadFromPicRGBA(VN_PictureRGBA *picture)
{
    if (!picture || !picture->pixels)
        return nullptr;

    Size size = iconSize(picture->width, picture->height);
    // Here a very thin picture still gets an icon: 1000 x 10 becomes 75 x 1.
    size = {std::max(size.width, 1), std::max(size.height, 1)};
    VN_PictureRGBA *icon = VN_PictureRGBAAllocate(size.width, size.height);
    if (!icon)
        return nullptr;
    icon->ratio = picture->ratio;
    icon->fields = picture->fields;
    icon->alpha = picture->alpha;
    for (int y = 0; y < size.height; ++y) {
        const uint32_t *from =
            picture->pixels + int64_t{sourceOf(y, size.height, picture->height)} * picture->width;
        for (int x = 0; x < size.width; ++x)
            icon->pixels[y * size.width + x] = from[sourceOf(x, size.width, picture->width)];
    }
    return icon;
}

// ---- Icons of any file

static bool endsIn(const char *path, const char *suffix)
{
    // Upper and lower case differ: ".PIC" isn't ".pic".
    return std::string_view(path).ends_with(suffix);
}

// Any type of file can carry an icon, but only a .pic file gets one added. If that fails, for
// instance because the file can't be written, the answer is null and the callers go on with
// smallerPicture.
static VN_PictureRGBA *readOrAddIcon(const char *path)
{
    NewPicture icon = readIcon(path);
    if (!icon && endsIn(path, ".pic") && VN_addIconToPic(path))
        icon = readIcon(path);
    return icon ? pack(*icon, /*withAlpha=*/true) : nullptr;
}

// Counted from below, this picks the same rows as VN_iconLoadFromPicRGBA does from a picture that
// has its bottom row first.
static VN_PictureRGBA *smallerPicture(const char *path)
{
    const NewPicture icon = readSmaller(path, /*countsFromBelow=*/true);
    return icon ? pack(*icon, /*withAlpha=*/false) : nullptr;
}

VN_PictureRGBA *VN_dbChapterIconGet(const char *name)
{
    if (!name)
        return nullptr;
    const std::string path = std::string(VN_resdir ? VN_resdir : ".") + "/" + name;
    VN_PictureRGBA *picture = VN_PictureRGBAAllocate(0, 0);
    // A missing picture is no error here. Afterwards the display is switched on, whatever it was
    // before.
    VN_pictDisplayError(/*on=*/0);
    if (picture && !VN_pictureReadRGBA(path.c_str(), picture))
        VN_pictureDisposeRGBA(&picture);
    VN_pictDisplayError(/*on=*/1);
    return picture;
}

// Keeps each picture in memory, since a directory may have thousands of files of one type.
static VN_PictureRGBA *iconOfKind(const char *name)
{
    struct FreePacked {
        void operator()(VN_PictureRGBA *picture) const { VN_pictureDisposeRGBA(&picture); }
    };
    // One map for each thread, so no lock is needed. The directory is part of the key. A picture
    // that couldn't be read stays null and is tried again at the next call.
    thread_local std::map<std::string, std::unique_ptr<VN_PictureRGBA, FreePacked>> known;
    auto &picture = known[std::string(VN_resdir ? VN_resdir : ".") + "/" + name];
    if (!picture)
        picture.reset(VN_dbChapterIconGet(name));
    // The bounds are inclusive, so this is the whole picture. The map keeps its own one until the
    // thread ends.
    return picture ? VN_cropPic(picture.get(), {0, picture->width - 1, 0, picture->height - 1}) : nullptr;
}

// From the most specific to the most general: the icon in the file, a reduced .pic, then a picture
// for the type. Null for other types.
VN_PictureRGBA *VN_getVantIcon(const char *path)
{
    if (!path)
        return nullptr;
    if (VN_PictureRGBA *icon = readOrAddIcon(path))
        return icon;
    if (endsIn(path, ".pic"))
        return smallerPicture(path);

    static constexpr struct {
        const char *suffix, *icon;
    } kinds[] = {{".hrc", "hrcIcon"}, {".scn", "scnIcon"}, {".dsc", "scnIcon"}, {".txt", "txtIcon"},
                 {".t3D", "t3DIcon"}, {".spl", "splIcon"}, {".mtr", "mtrIcon"}, {".pal", "palIcon"}};
    for (const auto &kind : kinds)
        if (endsIn(path, kind.suffix))
            return iconOfKind(kind.icon);
    return nullptr;
}

// Unlike VN_getVantIcon, it also reduces .icn files, and has no pictures for types: the answer is
// null if the file itself gives no icon.
VN_PictureRGBA *VN_dbFileIconGet(const char *path)
{
    if (!path)
        return nullptr;

    VN_pictDisplayError(/*on=*/0);
    VN_PictureRGBA *icon = readOrAddIcon(path);
    if (!icon && (endsIn(path, ".pic") || endsIn(path, ".icn")))
        icon = smallerPicture(path);
    VN_pictDisplayError(/*on=*/1);
    return icon;
}
