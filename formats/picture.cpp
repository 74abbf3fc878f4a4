/*
 * Streams picture files one row at a time through a buffer of a single row. The header, read or
 * written, sets up that buffer, so it has to come first. Rows are then read or written at the
 * current position of the stream, which means that they must be passed in the order of the file. A
 * named file is written through a NewFile, which is kept once the last row has been written.
 */
#include <stdlib.h>
#include <string.h>

#include <memory>
#include <string>
#include <vector>

#include "core/picture/image.h"
#include "core/picture/picture.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/status.h"

// Makes the system's own picture files available as an image format, for tools that work on any image.

namespace
{
class PictureFile final : public VN_ImageFile
{
  public:
    // Image rows count from the bottom, but the file starts at the top.
    PictureFile() { rowOrder = 0; }
    ~PictureFile() override { close(); }

    // Three or four samples in the order red, green, blue, alpha
    int setPhotoMetric(int n) override
    {
        // A refused value doesn't reach the base class, so the former one stays.
        return (n == VN_PHOTO_RGB || n == VN_PHOTO_RGBA) && VN_ImageFile::setPhotoMetric(n);
    }
    int setBitsPerSample(int n) override { return n == 8 && VN_ImageFile::setBitsPerSample(n); }
    int setBytesPerSample(int n) override { return n == 1 && VN_ImageFile::setBytesPerSample(n); }

    int openStream(FILE *file, const char *) override
    {
        stream = file;
        return stream != nullptr;
    }

    int openFile(const char *name, const char *mode) override
    {
        setFileName(name);
        // Every mode that doesn't start with w reads. If there is no file, openStream() gets null
        // and reports the failure.
        if (mode[0] != 'w')
            return openStream(vn_openToRead(name), mode);
        target = std::make_unique<NewFile>(name);
        return openStream(target->file(), mode);
    }

    void close() override
    {
        // The stream of a named file that is being written belongs to `target`, so it isn't passed
        // on here. The pointers are cleared because the destructor calls close() again.
        VN_pictureClose(target ? nullptr : stream, packets);
        target.reset();
        stream = nullptr;
        packets = nullptr;
    }

    int readHeader() override
    {
        VN_Picture picture;
        float version;
        char comment[81];
        // Hands over just the packets of an earlier header: without a stream as the first
        // argument, the open one can still be read below.
        VN_pictureClose(nullptr, packets);
        if (!VN_fdpictureOpenFile(stream, &picture, &version, comment, &packets))
            return 0;

        // Whether there is alpha is found in the packets: masks of 0xE0 and 0x10 give it, 0xE0
        // alone doesn't.
        bool alpha = false;
        for (const chanals *packet = packets; packet; packet = packet->next)
            alpha |= (packet->mask & 0x10) != 0; // the bit of the alpha channel
        setDescription(comment);
        makeRow(picture.width, picture.height, alpha);

        return 1;
    }

    int writeHeader() override
    {
        if (width < 1 || width > INT16_MAX || height < 1 || height > INT16_MAX)
            return 0;

        makeRow(width, height, photoMetric == VN_PHOTO_RGBA);
        // Starts the count again, so that one object can write several pictures.
        rowsWritten = 0;
        return VN_fdpictureWriteHeader(stream, &row, description);
    }

    int readRow(VN_ImageMem *image, int y) override
    {
        // Reads the next row of the stream, whichever y is asked for; y merely tells where it goes
        // in the image.
        if (!VN_scanlineRead(stream, packets, &row))
            return 0;

        for (int x = 0; x < width; ++x)
            image->setPixel(x, y, row.red[x], row.green[x], row.blue[x],
                            row.alpha ? row.alpha[x] : uint8_t{255});
        return 1;
    }

    int writeRow(VN_ImageMem *image, int y) override
    {
        for (int x = 0; x < width; ++x)
            image->getPixel(x, y, row.red + x, row.green + x, row.blue + x,
                            row.alpha ? row.alpha + x : nullptr);

        // The last row counts as written only if finish() succeeds too, so a caller has to check
        // its result to know that the file is complete.
        const bool last = ++rowsWritten == height;
        if (VN_channelWrite(stream, width, row.red, row.green, row.blue, row.alpha) && (!last || finish()))
            return 1;
        vn_tellUnfinished(fileName ? fileName : "-");
        return 0;
    }

  private:
    // A full disk is often only noticed here.
    bool finish() { return target ? target->keep() : fflush(stream) == 0; }

    // Sets size and kind of the image and the planes of `row` together, as the planes point into
    // `bytes` and become invalid when it is reallocated. `row` states the full height, which the
    // header needs, though its planes hold a single row.
    void makeRow(int columns, int rows, bool alpha)
    {
        width = columns;
        height = rows;
        samplesPerPixel = alpha ? 4 : 3;
        photoMetric = alpha ? VN_PHOTO_RGBA : VN_PHOTO_RGB;

        // There is room for alpha even if it isn't used. With 100 columns, the planes begin at 0,
        // 100, 200 and 300.
        bytes.assign(size_t(4) * columns, 0);
        uint8_t *first = bytes.data();
        row = {int16_t(columns),
               int16_t(rows),
               1,
               3,
               0,
               first,
               first + columns,
               first + 2 * columns,
               alpha ? first + 3 * columns : nullptr};
    }

    // Also null while reading.
    std::unique_ptr<NewFile> target; // null: writes to standard output
    FILE *stream = nullptr;
    chanals *packets = nullptr;
    VN_Picture row{}; // one row high
    std::vector<uint8_t> bytes;
    int rowsWritten = 0;
};

class PictureFormat final : public VN_ImageFileFormat
{
  public:
    PictureFormat() : VN_ImageFileFormat("vantor", "pic") {}

    VN_ImageFile *createImage() override { return new PictureFile; }
    int checkSignature(uint8_t *header) override
    {
        // Looks at bytes 0 to 3 and 88 to 91, so the caller has to supply at least 92 bytes.
        return memcmp(header, "\x53\x80\xF6\x34", 4) == 0 && memcmp(header + 88, "PICT", 4) == 0;
    }
};
} // namespace

extern "C" void VN_Pictureregister()
{
    // Being static, it is created by the first call; later calls don't add the format again.
    static PictureFormat *const format = new PictureFormat; // registered until the process ends
    (void)format;
}
