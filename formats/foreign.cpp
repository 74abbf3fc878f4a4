/*
 * Lets code that handles images row by row use formats whose functions read and write whole
 * pictures at once. Reading a header loads the complete picture into memory, and the rows are then
 * copied out of it. Writing goes the other way: the header allocates the planes, each row fills
 * its place in them, and the call that completes the count of rows writes the file. The header
 * therefore has to come before any row.
 */
#include <string.h>

#include <string>
#include <vector>

#include "core/picture/foreign_picture.h"
#include "core/picture/image.h"
#include "core/picture/picture.h"

// Makes the foreign formats of core/picture/foreign_picture.h available as image formats.

namespace
{
// The whole picture is read with its header, and written with its last row.
class ForeignFile final : public VN_ImageFile
{
  public:
    explicit ForeignFile(const VN_ForeignPicture &kind) : format(kind) {}
    ~ForeignFile() override { close(); }

    int setPhotoMetric(int n) override
    {
        return (n == VN_PHOTO_RGB || n == VN_PHOTO_RGBA) && VN_ImageFile::setPhotoMetric(n);
    }
    int setBitsPerSample(int n) override { return n == 8 && VN_ImageFile::setBitsPerSample(n); }
    int setBytesPerSample(int n) override { return n == 1 && VN_ImageFile::setBytesPerSample(n); }

    // Not supported: the detection of the format has read the start of the stream.
    int openStream(FILE *, const char *) override { return 0; }

    int openFile(const char *name, const char *) override
    {
        // Nothing is opened yet, so a missing file is first noticed by readHeader(), or by the
        // last writeRow().
        setFileName(name);
        return 1;
    }

    void close() override { VN_pictureDispose(&picture); }

    int readHeader() override
    {
        // The picture of an earlier call has to go before its planes are replaced.
        close();
        if (!format.read(fileName, &picture))
            return 0;

        width = picture.width;
        height = picture.height;
        samplesPerPixel = picture.alpha ? 4 : 3;
        photoMetric = picture.alpha ? VN_PHOTO_RGBA : VN_PHOTO_RGB;
        return 1;
    }

    int writeHeader() override
    {
        if (width < 1 || width > INT16_MAX || height < 1 || height > INT16_MAX)
            return 0;

        // One plane for each channel: 640x480 pixels without alpha take 3 * 307200 = 921600 bytes.
        bytes.assign(size_t(width) * height * samples(), 0);
        return 1;
    }

    int readRow(VN_ImageMem *image, int y) override
    {
        if (!picture.red)
            return 0;

        // Image rows count from the bottom and picture rows from the top: with a height of 480, y
        // = 0 is row 479.
        const VN_Picture row = VN_pictureFromRow(picture, height - 1 - y);
        for (int x = 0; x < width; ++x)
            image->setPixel(x, y, row.red[x], row.green[x], row.blue[x],
                            row.alpha ? row.alpha[x] : uint8_t{255});
        return 1;
    }

    int writeRow(VN_ImageMem *image, int y) override
    {
        // Fails if writeHeader() hasn't succeeded, or if size or kind have changed since. A switch
        // to RGBA after it would otherwise put the alpha plane beyond the end of the bytes.
        const size_t plane = size_t(width) * height;
        if (bytes.size() != plane * samples())
            return 0;

        uint8_t *const first = bytes.data();
        // Hides the member of the same name. It owns nothing: its planes are parts of `bytes`, so
        // getPixel() below stores straight into the buffer.
        VN_Picture picture = {int16_t(width),
                              int16_t(height),
                              /*ratio=*/1,
                              VN_FIELD_BOTH,
                              /*renderMark=*/0,
                              first,
                              first + plane,
                              first + 2 * plane,
                              photoMetric == VN_PHOTO_RGBA ? first + 3 * plane : nullptr};
        const VN_Picture row = VN_pictureFromRow(picture, height - 1 - y);
        for (int x = 0; x < width; ++x)
            image->getPixel(x, y, row.red + x, row.green + x, row.blue + x,
                            row.alpha ? row.alpha + x : nullptr);

        // Counts the calls and doesn't look at y. The result of the last call is that of the whole
        // file.
        const bool last = ++rowsWritten == height;
        return !last || format.write(fileName, &picture);
    }

  private:
    size_t samples() const { return photoMetric == VN_PHOTO_RGBA ? 4 : 3; }

    const VN_ForeignPicture &format;
    VN_Picture picture{};       // the picture that was read
    std::vector<uint8_t> bytes; // to be written, one channel after the other
    int rowsWritten = 0;
};

class ForeignFormat final : public VN_ImageFileFormat
{
  public:
    ForeignFormat(const VN_ForeignPicture &kind, const std::string &suffix)
        : VN_ImageFileFormat(kind.name, suffix.c_str()), format(kind)
    {
    }

    VN_ImageFile *createImage() override { return new ForeignFile(format); }
    // Has to be asked before checkSignature(), which calls the function without testing for null.
    int haveSignature() override { return format.recognises != nullptr; }
    int checkSignature(uint8_t *header) override { return format.recognises(header); }

  private:
    const VN_ForeignPicture &format;
};
} // namespace

// The formats are registered until the process ends.
extern "C" void VN_Foreignregister()
{
    for (int i = 0; const VN_ForeignPicture *format = VN_foreignPicture(i); ++i) {
        // The first suffix goes to the constructor and the rest, if any, to addExtension() in one
        // string: "abc abd" gives "abc" and "abd".
        const std::string suffixes = format->suffixes;
        const size_t blank = suffixes.find(' ');
        auto *const added = new ForeignFormat(*format, suffixes.substr(0, blank));
        if (blank != std::string::npos)
            added->addExtension(suffixes.c_str() + blank + 1);
    }
}
