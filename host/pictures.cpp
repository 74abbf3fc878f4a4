/*
 * Reads, converts and writes pictures, and finds the picture that belongs to a frame. Pixels come
 * in through openPicture and readPixels, and go out as PNG through savePng or in another format
 * through writeFile. Much of the code is about alpha: rendered colours are multiplied by it, PNG
 * files hold them undivided, and a second division or multiplication would spoil them. Names with
 * # are filled in by numbered, which numbersOf also uses to recognise existing files. PictureFiles
 * hands its PNG files to other threads and keeps their futures in a queue; finish has to be called
 * at the end, so that a late failure reaches the caller.
 */
#include "host/pictures.h"

#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <filesystem>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "core/picture/image.h"
#include "core/picture/load_picture.h"
#include "core/picture/picture.h"
#include "core/picture/png.h"
#include "core/system/read_file.h"
#include "host/job.h"

static void checkAccess(const std::string &path)
{
    if (access(path.c_str(), R_OK) != 0)
        throw Failure("The picture " + path + " can't be read: " + strerror(errno) + ".");
}

// Access is checked first, so that a missing or forbidden file is reported with the system's
// reason and not as an unknown format. The header of the returned file has been read, so its
// width, height and photoMetric can be used at once.
static std::unique_ptr<VN_ImageFile> openPicture(const std::string &path)
{
    VN_ImageInit();
    checkAccess(path);
    if (!VN_ImageFileFormat::whichFormat(path.c_str(), nullptr))
        throw Failure(VN_whyUnknownPicture(path));

    std::unique_ptr<VN_ImageFile> file(VN_ImageOpenFile(path.c_str(), nullptr));
    if (!file || !file->readHeader())
        throw Failure("The picture " + path + " can't be read.");
    return file;
}

// `pixels` must already have the width and height from the file's header.
static void readPixels(VN_ImageFile &file, const std::string &path, VN_ImageABGR &pixels)
{
    if (!file.readImage(&pixels))
        throw Failure("The picture " + path + " is damaged.");
}

DK_Image readPicture(const std::string &path)
{
    const std::unique_ptr<VN_ImageFile> file = openPicture(path);
    VN_ImageABGR pixels(file->width, file->height);
    readPixels(*file, path, pixels);

    DK_Image image({{0, 0}, {file->width, file->height}});
    for (int y = 0; y < file->height; y++) {
        uint32_t *line = image.getLine(y);
        for (int x = 0; x < file->width; x++) {
            uint8_t red, green, blue, alpha;
            pixels.getPixel(x, y, &red, &green, &blue, &alpha);
            // Red is the lowest byte: red 1, green 2, blue 3 and alpha 255 give 0xFF030201. Alpha
            // is made unsigned before the shift, because 255 << 24 doesn't fit into an int.
            line[x] = red | green << 8 | blue << 16 | uint32_t{alpha} << 24;
        }
    }
    return image;
}

static void savePng(const DK_Image &image, const std::string &path, bool onAllCores)
{
    const DK_IRect2 &rect = image.getRect();
    if (!writePng(path.c_str(), rect.width(), rect.height(), image.getDataPtr(), onAllCores))
        throw Failure(path + " can't be written: " + strerror(errno) + ".");
}

// The first pixel with an alpha below 255 settles the answer. A picture without pixels counts as
// opaque.
static bool isOpaque(VN_ImageABGR &pixels, int width, int height)
{
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            uint8_t alpha = 255;
            pixels.getPixel(x, y, nullptr, nullptr, nullptr, &alpha);
            if (alpha != 255)
                return false;
        }
    return true;
}

// Rendered colours are premultiplied by alpha, but PNG files need them undivided: otherwise edges would get a dark rim.
static void divideByAlpha(DK_Image &image)
{
    for (int y = 0; y < image.getRect().height(); y++)
        for (uint32_t &pixel : std::span(image.getLine(y), image.getRect().width())) {
            // Alpha 0 can't be a divisor, and alpha 255 would give the same colour again.
            const uint32_t alpha = pixel >> 24;
            if (alpha == 0 || alpha == 255)
                continue;
            uint32_t divided = alpha << 24;
            // Adding alpha / 2 rounds to the nearest value: colour 64 with alpha 128 gives (16320
            // + 64) / 128 = 128. A colour above alpha would exceed 255 and spill into the next
            // byte, so it is capped: 200 with alpha 100 gives 510, which becomes 255.
            for (int shift = 0; shift < 24; shift += 8)
                divided |= std::min(((pixel >> shift & 255) * 255 + alpha / 2) / alpha, 255u) << shift;
            pixel = divided;
        }
}

// Expects colours that are multiplied by alpha. Pictures with undivided colours go straight to
// savePng, as convertPicture does it.
void writePicture(DK_Image image, const std::string &path, bool onAllCores)
{
    divideByAlpha(image);
    savePng(image, path, onAllCores);
}

static bool isRendered(const std::string &path)
{
    FILE *file = vn_openToRead(path.c_str());
    if (!file)
        return false;
    VN_Picture picture;
    float version;
    char comment[81];
    chanals *packets;
    const bool isPicture = VN_fdpictureOpenFile(file, &picture, &version, comment, &packets);
    VN_pictureClose(file, packets);

    // The mark is looked at only if the header could be read, as `picture` isn't filled otherwise.
    return isPicture &&
           (picture.renderMark == VN_PICTURE_COMPLETE || picture.renderMark == VN_PICTURE_UNFINISHED);
}

// Returns whether the colours are premultiplied by alpha. Rendered frames are marked as such; with glass, their colours
// can exceed alpha. In other files, a colour above alpha shows that they aren't premultiplied.
static bool isMultiplied(const std::string &path, const DK_Image &image)
{
    if (isRendered(path))
        return true;

    const size_t count = size_t(image.getRect().width()) * size_t(image.getRect().height());
    const std::span pixels(image.getDataPtr(), count);
    // Red 150 with alpha 100 is enough for a "no". An opaque picture passes as multiplied, which
    // does no harm, as divideByAlpha skips alpha 255.
    return std::none_of(pixels.begin(), pixels.end(), [](uint32_t pixel) {
        const uint32_t alpha = pixel >> 24;
        return (pixel & 255) > alpha || (pixel >> 8 & 255) > alpha || (pixel >> 16 & 255) > alpha;
    });
}

static bool isPng(const std::string &path)
{
    return strcasecmp(std::filesystem::path(path).extension().c_str(), ".png") == 0;
}

void checkEnding(const std::string &path)
{
    static const std::set<std::string, std::less<>> others = {
        ".avi", ".bmp", ".dpx", ".exr", ".gif", ".hdr", ".jpeg", ".jpg",  ".mkv", ".mov", ".mp4",
        ".pic", ".psd", ".rgb", ".rla", ".sgi", ".tga", ".tif",  ".tiff", ".webm", ".webp"};
    std::string ending = std::filesystem::path(path).extension();
    // tolower is undefined for negative values, hence the unsigned char. "noon.JPG" is refused as
    // ".jpg", while an ending that isn't listed, such as ".0001", passes.
    std::ranges::transform(ending, ending.begin(), [](unsigned char c) { return tolower(c); });
    if (others.contains(ending))
        throw Failure("Frames are written as PNG pictures, not as " + ending +
                          ": `lumahost --convert` converts them, and other programs make films.",
                      WRONG_ARGUMENTS);
}

// Shows the picture on a black background.
static void multiplyByAlpha(VN_ImageABGR &pixels, int width, int height)
{
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            uint8_t red, green, blue, alpha;
            pixels.getPixel(x, y, &red, &green, &blue, &alpha);
            // Adding 127 rounds to the nearest value: 200 with alpha 128 gives (25600 + 127) / 255
            // = 100. Alpha 255 keeps the colour, and alpha 0 makes it black.
            const auto multiplied = [alpha](uint8_t colour) { return uint8_t((colour * alpha + 127) / 255); };
            pixels.setPixel(x, y, multiplied(red), multiplied(green), multiplied(blue), alpha);
        }
}

static void writeFile(const std::string &path, VN_ImageABGR &pixels, int width, int height, bool alpha)
{
    const std::unique_ptr<VN_ImageFile> file(VN_ImageCreateFile(path.c_str(), nullptr));
    if (!file) {
        // The reason is copied at once, as the calls below could change errno.
        const std::string reason = strerror(errno);
        VN_ImageFileFormat *format = VN_ImageFileFormat::findByExtension(path.c_str());
        throw Failure(
            path + " can't be written: " +
            (format && format->writeEnabled() ? reason : "its ending names no format that is written here") +
            ".");
    }
    file->setWidth(width);
    file->setHeight(height);
    // The kind of colours and the number of samples have to agree, and both must be set before the
    // header is written.
    file->setPhotoMetric(alpha ? VN_PHOTO_RGBA : VN_PHOTO_RGB);
    file->setSamplesPerPixel(alpha ? 4 : 3);
    if (!file->writeHeader() || !file->writeImage(&pixels))
        throw Failure(path + " can't be written.");
    file->close();
}

bool isAboutPictures(const std::string &from, const std::string &to)
{
    VN_ImageInit();
    return VN_ImageFileFormat::whichFormat(from.c_str(), nullptr) ||
           VN_ImageFileFormat::findByExtension(to.c_str());
}

void convertPicture(const std::string &from, const std::string &to)
{
    if (isPng(to)) {
        DK_Image image = readPicture(from);
        // A PNG source is undivided already; dividing it again would make its soft edges too
        // bright.
        if (!isPng(from) && isMultiplied(from, image))
            divideByAlpha(image);
        return savePng(image, to, /*onAllCores=*/true);
    }

    const std::unique_ptr<VN_ImageFile> file = openPicture(from);
    VN_ImageABGR pixels(file->width, file->height);
    readPixels(*file, from, pixels);

    const bool alpha = file->photoMetric == VN_PHOTO_RGBA;
    writeFile(to, pixels, file->width, file->height, alpha);
    // The new file is opened again only if the picture has transparent parts. Its header then
    // tells whether the format has kept alpha.
    if (!alpha || isOpaque(pixels, file->width, file->height) ||
        openPicture(to)->photoMetric == VN_PHOTO_RGBA)
        return;

    // Without alpha, soft edges would become hard, so the colours are multiplied by it.
    fprintf(stderr, "lumahost: %s is written without alpha: Lumacast can't write it in this format.\n",
            to.c_str());
    // Multiplied colours already look right on black, so the first file stays. Others are
    // multiplied here and written over it as plain RGB.
    if (isPng(from) || !isMultiplied(from, readPicture(from))) {
        multiplyByAlpha(pixels, file->width, file->height);
        writeFile(to, pixels, file->width, file->height, /*alpha=*/false);
    }
}

// Replaces the last group of # by the number.
static std::string numbered(std::string names, int frame)
{
    // "shot.####" has its group at 5 with width 4, so frame 7 gives "shot.0007" and frame -7 gives
    // "shot.-007". A longer number such as 12345 isn't cut but makes the name longer. If the name
    // starts with #, `before` is npos and `start` wraps to 0. There must be at least one # in the
    // name.
    const size_t last = names.rfind('#'), before = names.find_last_not_of('#', last), start = before + 1;
    std::string number = std::to_string(std::abs(frame));
    const size_t width = last + 1 - start, length = number.size() + (frame < 0);
    number.insert(0, (frame < 0 ? "-" : "") + std::string(width - std::min(width, length), '0'));
    return names.replace(start, width, number);
}

bool isSequence(const std::string &path)
{
    // Only the file name counts, so a # in a folder's name makes no sequence. Without a slash,
    // npos + 1 is 0 and the whole path is searched.
    return path.find('#', path.rfind('/') + 1) != std::string::npos && access(path.c_str(), F_OK) != 0;
}

namespace
{
// Both ends are included, and numbers between them can be missing.
struct Numbers {
    int first, last;
};
} // namespace

// Returns the lowest and the highest number of the existing files.
static std::optional<Numbers> numbersOf(const std::string &sequence)
{
    const size_t start = sequence.rfind('/') + 1;
    const std::string folder = start > 0 ? sequence.substr(0, start) : ".", names = sequence.substr(start);
    const size_t last = names.rfind('#'), first = names.find_last_not_of('#', last) + 1;
    std::optional<Numbers> result;
    std::error_code unreadable;
    // A folder that can't be read yields no files instead of an exception, so the result is empty.
    for (const auto &file : std::filesystem::directory_iterator(folder, unreadable)) {
        const std::string name = file.path().filename();
        int number;
        // The limit keeps the pointer inside names that are shorter than the part before the #.
        const char *const digits = name.data() + std::min(first, name.size());
        // Writing the number back must give the same name. For "shot.####.png", "shot.0007.png"
        // passes, but "shot.7.png" and "other.0007.png" don't.
        if (std::from_chars(digits, name.data() + name.size(), number).ec != std::errc() ||
            numbered(names, number) != name)
            continue;
        result = result ? Numbers{std::min(result->first, number), std::max(result->last, number)}
                        : Numbers{number, number};
    }
    return result;
}

std::string pictureOfFrame(const std::string &path, int frame)
{
    if (!isSequence(path))
        return path;
    const std::string exactPath = numbered(path, frame);
    // The folder is listed only if the frame has no picture of its own. With pictures 10 to 20,
    // frame 25 gets 20. A gap at 15 isn't filled: the path of the missing picture is returned, and
    // reading it fails.
    const auto numbers = access(exactPath.c_str(), F_OK) == 0 ? std::nullopt : numbersOf(path);
    return numbers ? numbered(path, std::clamp(frame, numbers->first, numbers->last)) : exactPath;
}

std::string warningOfMissingFrames(const std::string &path, int firstFrame, int lastFrame)
{
    const auto numbers = isSequence(path) ? numbersOf(path) : std::nullopt;
    // Only the two ends are compared: pictures 10 to 20 give a warning for frames 5 to 15, but a
    // gap between them gives none.
    if (!numbers || (numbers->first <= firstFrame && lastFrame <= numbers->last))
        return "";
    return path + " has pictures " + std::to_string(numbers->first) + " to " + std::to_string(numbers->last) +
           ": other frames show the nearest one.";
}

void checkPictures(const std::string &path, int first, int last, int step)
{
    // The first picture is decoded completely and then dropped, as only a Failure matters here.
    // The others are just tested for access, which is much quicker.
    readPicture(pictureOfFrame(path, first));
    const auto numbers = isSequence(path) ? numbersOf(path) : std::nullopt;
    // `step` must be above 0, or the loop wouldn't end. For a single picture `numbers` is empty
    // and the loop doesn't run.
    for (int frame = first; numbers && frame <= last; frame += step)
        checkAccess(numbered(path, std::clamp(frame, numbers->first, numbers->last)));
}

std::string PictureFiles::nameOf(int frame) const
{
    return numbered(names, frame);
}

void PictureFiles::checkReplaceable(int first, int last, int step) const
{
    std::vector<std::string> suffixes = {".png"};
    if (alsoPic)
        suffixes.push_back(".pic");
    for (int frame = first; frame <= last; frame += step)
        for (const std::string &suffix : suffixes) {
            const std::string path = nameOf(frame) + suffix;
            const bool isFree = access(path.c_str(), F_OK) != 0;
            // A folder can pass the test for writing but can't be replaced by a file, so it is
            // tested separately.
            if (!isFree && (std::filesystem::is_directory(path) || access(path.c_str(), W_OK) != 0))
                throw Failure(path + " is there, and can't be replaced.");
        }
}

// Waiting for no time only asks for the state. Work that is deferred doesn't count as ready.
static bool isReady(const std::shared_future<void> &work)
{
    return work.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

void PictureFiles::write(int frame, DK_Image image, bool isLast)
{
    const std::string name = nameOf(frame);
    const std::string pic = name + ".pic";
    // This file is written before the function returns and gets the colours as rendered, since the
    // division for the PNG file comes later. It is marked only if writing has succeeded.
    if (alsoPic && !(image.write(pic.c_str(), "vantor") && vn_markRendered(pic.c_str())))
        throw Failure(pic + " can't be written.");

    constexpr int64_t mostPixels = 1 << 24; // limits the memory: each pixel takes 12 bytes
    const int64_t size = int64_t{image.getRect().width()} * image.getRect().height();
    // Assumes that the waiting pictures are as large as this one. At 1920 x 1080, eight pictures
    // have 16588800 pixels and fit below 16777216, so with eight waiting, the first must be
    // finished before a ninth is added.
    const auto isTooMuch = [&] { return int64_t(pendingWrites.size() + 1) * size > mostPixels; };
    // Finished writes are collected here, too, so a failure stops the render early. A picture
    // above the limit is still accepted once the queue is empty.
    while (!pendingWrites.empty() && (isTooMuch() || isReady(pendingWrites.front())))
        finishFirst();
    std::shared_future<void> previousWrite =
        pendingWrites.empty() ? std::shared_future<void>() : pendingWrites.back();
    // The copies of `work` share this one picture, so its pixels aren't duplicated with them.
    const auto kept = std::make_shared<DK_Image>(std::move(image));
    // Compression comes before the wait for the previous picture, so several pictures are
    // compressed at once and only onWritten keeps the order. The exchange lets go of the previous
    // future, which would otherwise be held as long as this one.
    auto work = [=, this, path = name + ".png"]() mutable {
        writePicture(std::move(*kept), path, isLast);
        // If an earlier picture has failed, this throws, so later ones don't count.
        if (previousWrite.valid())
            std::exchange(previousWrite, {}).get();
        onWritten(frame);
    };
    // `work` is copied: if no thread can be started, a moved one would be lost
    pendingWrites.push_back(std::async(work));
    // std::async may put the work off until someone asks for the result. It is then done right
    // here, together with all earlier writes.
    if (pendingWrites.back().wait_for(std::chrono::seconds(0)) == std::future_status::deferred)
        finish();
}

void PictureFiles::finishFirst()
{
    // The future leaves the queue before get, which can throw, so a failure isn't met again at the
    // front. The queue must not be empty.
    const std::shared_future<void> first = pendingWrites.front();
    pendingWrites.pop_front();
    first.get();
}

void PictureFiles::finish()
{
    while (!pendingWrites.empty())
        finishFirst();
}
