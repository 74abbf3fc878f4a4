#include <png.h>
#include <setjmp.h>
#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "core/picture/image.h"
#include "core/picture/png.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/status.h"

// PNG as an image format: files of any depth and kind are read as 8-bit colours with alpha or, with up to 256 colours,
// with a palette

namespace
{
[[noreturn]] void stop(png_structp png, png_const_charp reason)
{
    *static_cast<std::string *>(png_get_error_ptr(png)) = reason;
    png_longjmp(png, 1);
}

void ignore(png_structp, png_const_charp) {}

// Reads all rows as bytes of red, green, blue and alpha. png_image_finish_read can't be used for 16-bit files: it mixes
// up the rows of interlaced ones.
bool readRows(FILE *stream, png_bytepp rows, std::string *reason)
{
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, reason, stop, ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    if (!info || setjmp(png_jmpbuf(png))) {
        png_destroy_read_struct(&png, &info, nullptr);
        return false;
    }
    png_init_io(png, stream);
    png_read_info(png, info);
    png_set_alpha_mode(png, PNG_ALPHA_PNG, PNG_DEFAULT_sRGB);
    png_set_expand(png);
    png_set_scale_16(png);
    png_set_gray_to_rgb(png);
    png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
    png_read_image(png, rows);
    png_destroy_read_struct(&png, &info, nullptr);
    return true;
}

class PngFile final : public VN_ImageFile
{
  public:
    // Image rows count from the bottom, but the file starts at the top.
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
        return *mode == 'w' || openStream(vn_openToRead(name), mode);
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
        start = ftell(stream);
        if (!png_image_begin_read_from_stdio(&png, stream))
            return fail(png.message);
        if (png.width > INT16_MAX || png.height > INT16_MAX) // the limits of pictures in the system
            return fail("it has more than 32767 pixels a side");

        width = static_cast<int32_t>(png.width);
        height = static_cast<int32_t>(png.height);
        const bool alpha = png.format & PNG_FORMAT_FLAG_ALPHA,
                   hasPalette = png.format & PNG_FORMAT_FLAG_COLORMAP && !alpha;
        samplesPerPixel = hasPalette ? 1 : alpha ? 4 : 3;
        photoMetric = hasPalette ? VN_PHOTO_MAPPED : alpha ? VN_PHOTO_RGBA : VN_PHOTO_RGB;
        isDeep = png.format & PNG_FORMAT_FLAG_LINEAR;
        png.format = hasPalette ? PNG_FORMAT_RGB_COLORMAP : PNG_FORMAT_RGBA;
        pixels.clear();

        return 1;
    }

    int writeHeader() override
    {
        if (width < 1 || width > INT16_MAX || height < 1 || height > INT16_MAX)
            return 0;
        written.resize(colours.empty() ? size_t(width) * size_t(height) : 0);
        pixels.resize(colours.empty() ? 0 : size_t(width) * size_t(height));
        return 1;
    }

    // ---- The palette, read or to be written. Images with too many colours have none

    int getIndexMaxValue() override { return stream && !decode() ? -1 : int(colours.size() / 3) - 1; }
    void setIndexMaxValue(int n) override { colours.resize(n < 0 || n > 255 ? 0 : 3 * size_t(n + 1)); }
    void getColorIndexValue(int index, uint8_t *r, uint8_t *g, uint8_t *b) override
    {
        const uint8_t *colour = &colours[3 * size_t(index)];
        for (uint8_t *const channel : {r, g, b}) {
            if (channel)
                *channel = *colour;
            ++colour;
        }
    }
    void setColorIndexValue(int index, uint8_t r, uint8_t g, uint8_t b) override
    {
        if (3 * size_t(index) < colours.size())
            std::ranges::copy(std::array{r, g, b}, &colours[3 * size_t(index)]);
    }

    // ---- Rows

    // The bottom row is written last, and completes the file.
    int writeRow(VN_ImageMem *image, int y) override
    {
        if (!colours.empty()) {
            for (int x = 0; x < width; ++x)
                pixels[size_t(y) * size_t(width) + size_t(x)] = uint8_t(image->getCPixel(x, y));
            return y > 0 || writeWithPalette();
        }
        uint32_t *pixel = written.data() + size_t(y) * size_t(width);
        for (int x = 0; x < width; ++x) {
            uint8_t r, g, b, a;
            image->getPixel(x, y, &r, &g, &b, &a);
            *pixel++ = uint32_t(r) | uint32_t(g) << 8 | uint32_t(b) << 16 | uint32_t(a) << 24;
        }
        return y > 0 || writePng(fileName, width, height, written.data());
    }

    int readRow(VN_ImageMem *image, int y) override
    {
        if (!decode())
            return 0;
        const uint8_t *pixel = pixels.data() + stride() * static_cast<size_t>(y);
        if (photoMetric != VN_PHOTO_MAPPED) {
            for (int x = 0; x < width; ++x, pixel += 4)
                image->setPixel(x, y, pixel[0], pixel[1], pixel[2], pixel[3]);
            return 1;
        }
        for (int x = 0; x < width; ++x, ++pixel) {
            if (image->photoMetric == VN_PHOTO_MAPPED) { // it has the palette of this file
                image->setCPixel(x, y, *pixel);
                continue;
            }
            uint8_t r, g, b;
            getColorIndexValue(*pixel, &r, &g, &b);
            image->setPixel(x, y, r, g, b, uint8_t(255));
        }
        return 1;
    }

  private:
    size_t stride() const
    {
        return (photoMetric == VN_PHOTO_MAPPED ? size_t{1} : size_t{4}) * static_cast<size_t>(width);
    }

    // Decodes the whole picture, as interlaced files have no complete row before their end.
    bool decode()
    {
        if (!pixels.empty())
            return true;
        pixels.resize(stride() * static_cast<size_t>(height));
        colours.resize(photoMetric == VN_PHOTO_MAPPED ? 3 * png.colormap_entries : 0);
        if (isDeep)
            return decodeDeep();
        if (png_image_finish_read(&png, nullptr, pixels.data(), -static_cast<png_int_32>(stride()),
                                  colours.data()))
            return true;
        pixels.clear();
        return fail(png.message);
    }

    bool decodeDeep()
    {
        std::vector<png_bytep> rows;
        for (int y = height - 1; y >= 0; --y)
            rows.push_back(pixels.data() + stride() * static_cast<size_t>(y));
        std::string reason = "there is no memory";
        if (fseek(stream, start, SEEK_SET) == 0 && readRows(stream, rows.data(), &reason))
            return true;
        pixels.clear();
        return fail(reason.c_str());
    }

    bool writeWithPalette()
    {
        png = {};
        png.version = PNG_IMAGE_VERSION;
        png.width = png_uint_32(width);
        png.height = png_uint_32(height);
        png.format = PNG_FORMAT_RGB_COLORMAP;
        png.colormap_entries = png_uint_32(colours.size() / 3);
        NewFile target(fileName);
        return target.file() &&
               png_image_write_to_stdio(&png, target.file(), 0, pixels.data(), -png_int_32(width),
                                        colours.data()) &&
               target.keep();
    }

    bool fail(const char *reason) const
    {
        const std::string name = fileName ? fileName : "The picture";
        VN_displayStatusError((name + " can't be read: " + reason).c_str());
        return false;
    }

    FILE *stream = nullptr;
    long start = 0; // position of the file in the stream
    png_image png{};
    bool isDeep = false;           // 16 bits a channel
    std::vector<uint8_t> pixels;   // all rows, the lowest first: colours, or palette indexes
    std::vector<uint8_t> colours;  // palette: red, green and blue of each entry
    std::vector<uint32_t> written; // pixels to be written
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
    static PngFormat *const format = new PngFormat; // registered until the process ends
    (void)format;
}
