#include <png.h>
#include <string.h>

#include <string>
#include <vector>

#include "core/picture/image.h"
#include "core/picture/png.h"
#include "core/system/status.h"

// PNG as an image format: of any depth and kind, as 8-bit colours with alpha

namespace
{
class PngFile final : public VN_ImageFile
{
  public:
    // Rows of images count from the bottom; the file begins at the top.
    PngFile() { rowOrder = 0; }
    ~PngFile() override { close(); }

    int openStream(FILE *file, const char *mode) override
    {
        stream = file;
        return stream && *mode == 'r';
    }

    int openFile(const char *name, const char *mode) override
    {
        setFileName(name);
        return *mode == 'w' || openStream(fopen(name, mode), mode);
    }

    void close() override
    {
        png_image_free(&png);
        if (stream)
            fclose(stream);
        stream = nullptr;
    }

    int readHeader() override
    {
        png = {};
        png.version = PNG_IMAGE_VERSION;
        if (!png_image_begin_read_from_stdio(&png, stream))
            return fail(png.message);
        if (png.width > INT16_MAX || png.height > INT16_MAX) // no more fits into the system's pictures
            return fail("it has more than 32767 pixels a side");

        width = static_cast<int32_t>(png.width);
        height = static_cast<int32_t>(png.height);
        const bool alpha = png.format & PNG_FORMAT_FLAG_ALPHA;
        samplesPerPixel = alpha ? 4 : 3;
        photoMetric = alpha ? 2 : 1;
        png.format = PNG_FORMAT_RGBA;
        png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB; // colours as in all other files, unless it says otherwise
        pixels.clear();

        return 1;
    }

    int writeHeader() override
    {
        if (width < 1 || width > INT16_MAX || height < 1 || height > INT16_MAX)
            return 0;
        written.resize(size_t(width) * size_t(height));
        return 1;
    }

    // The lowest row comes last.
    int writeRow(VN_ImageMem *image, int y) override
    {
        uint32_t *pixel = written.data() + size_t(y) * size_t(width);
        for (int x = 0; x < width; ++x) {
            uint8_t r, g, b, a;
            image->getPixel(x, y, &r, &g, &b, &a);
            *pixel++ = uint32_t(r) | uint32_t(g) << 8 | uint32_t(b) << 16 | uint32_t(a) << 24;
        }
        return y > 0 || writePng(fileName, width, height, written.data());
    }

    // Interlaced files have no whole row before the end.
    int readRow(VN_ImageMem *image, int y) override
    {
        const size_t stride = size_t{4} * static_cast<size_t>(width);
        if (pixels.empty()) {
            pixels.resize(stride * static_cast<size_t>(height));
            if (!png_image_finish_read(&png, nullptr, pixels.data(), -static_cast<png_int_32>(stride),
                                       nullptr))
                return fail(png.message);
        }

        const uint8_t *pixel = pixels.data() + stride * static_cast<size_t>(y);
        for (int x = 0; x < width; ++x, pixel += 4)
            image->setPixel(x, y, pixel[0], pixel[1], pixel[2], pixel[3]);
        return 1;
    }

  private:
    int fail(const char *reason) const
    {
        const std::string name = fileName ? fileName : "The picture";
        VN_displayStatusError((name + " can't be read: " + reason).c_str());
        return 0;
    }

    FILE *stream = nullptr;
    png_image png{};
    std::vector<uint8_t> pixels;   // of all rows, the lowest first
    std::vector<uint32_t> written; // the same, of a picture that is made
};

class PngFormat final : public VN_ImageFileFormat
{
  public:
    PngFormat() : VN_ImageFileFormat("png", "png") {}

    VN_ImageFile *createImage() override { return new PngFile; }
    int checkSignature(uint8_t *header) override { return memcmp(header, "\x89PNG\r\n\x1a\n", 8) == 0; }
};
} // namespace

extern "C" void VN_Pngregister()
{
    static PngFormat *const format = new PngFormat; // stays listed to the end of the process
    (void)format;
}
