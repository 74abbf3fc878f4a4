#include <stdio.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "core/picture/image.h"
#include "core/picture/palette.h"
#include "core/system/binary_file.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"

// DGT as an image format: pictures of digitizers with a palette of 5 bits a channel. A file can contain several images;
// an image without pixels is only a palette.

namespace
{
constexpr uint32_t fileHeaderSize = 256, imageHeaderSize = 32;
constexpr int mostColours = 32752; // the file stores the count as a signed 16-bit number, a multiple of 16

// The upper four bits of red, green and blue are stored first, then the lowest bit of each.
uint16_t wordOf(uint8_t red, uint8_t green, uint8_t blue)
{
    int word = 0;
    for (int bit = 0; const uint8_t channel : {red, green, blue}) {
        const int level = vn_rescaled(channel, /*fromBits=*/8, /*toBits=*/5);
        word |= level >> 1 << 4 * bit | (level & 1) << (12 + bit);
        ++bit;
    }
    return uint16_t(word);
}

uint8_t channelOf(uint16_t word, int bit)
{
    return uint8_t(
        vn_rescaled((word >> 4 * bit & 15) << 1 | (word >> (12 + bit) & 1), /*fromBits=*/5, /*toBits=*/8));
}

class DgtFile final : public VN_ImageFile
{
  public:
    DgtFile()
    {
        rowOrder = 0; // image rows count from the bottom, but files start at the top
        photoMetric = VN_PHOTO_MAPPED; // pixels are indexes of the palette
        samplesPerPixel = 1;
    }

    int openStream(FILE *, const char *) override { return 0; } // findImages() needs the whole file

    int openFile(const char *name, const char *mode) override
    {
        setFileName(name);
        if (*mode == 'w')
            return 1;
        input.reset(vn_openToRead(name));
        return input && findImages();
    }

    void close() override { input.reset(); }

    int setCurrentImage(int n) override
    {
        return n >= 0 && n < numberOfImages && VN_ImageFile::setCurrentImage(n);
    }

    // ---- Colours

    int getIndexMaxValue() override { return int(colours.size()) - 1; }
    void setIndexMaxValue(int n) override { colours.resize(size_t(std::clamp(n, -1, mostColours - 1) + 1)); }
    void getColorIndexValue(int index, uint8_t *r, uint8_t *g, uint8_t *b) override
    {
        for (int bit = 0; uint8_t *const channel : {r, g, b}) {
            if (channel)
                *channel = channelOf(colours[size_t(index)], bit);
            ++bit;
        }
    }
    void setColorIndexValue(int index, uint8_t r, uint8_t g, uint8_t b) override
    {
        if (index < int(colours.size()))
            colours[size_t(index)] = wordOf(r, g, b);
    }

    // ---- Reading

    int readHeader() override
    {
        const Header header = headerAt(offsets[size_t(currentImage)]);
        BinaryReader in{input.get()};
        const std::vector<uint16_t> records = in.array<uint16_t>(2 * header.nbColours);
        pixels = in.array<uint16_t>(header.nbPixels());
        if (in.ended || (records.empty() && !pixels.empty()))
            return 0;

        std::vector<uint16_t> entries(65536);
        colours.clear();
        for (size_t i = 0; i < records.size(); i += 2) {
            entries[records[i]] = uint16_t(colours.size());
            colours.push_back(records[i + 1]);
        }
        for (uint16_t &pixel : pixels)
            pixel = entries[pixel];
        width = header.width;
        height = header.height;
        setDescription(header.title.c_str());
        return 1;
    }

    int readRow(VN_ImageMem *image, int y) override
    {
        const uint16_t *pixel = pixels.data() + size_t(height - 1 - y) * size_t(width);
        for (int x = 0; x < width; ++x) {
            if (image->photoMetric == photoMetric) { // it has the palette of this file
                image->setCPixel(x, y, pixel[x]);
                continue;
            }
            uint8_t r, g, b;
            getColorIndexValue(pixel[x], &r, &g, &b);
            image->setPixel(x, y, r, g, b, uint8_t(255));
        }
        return 1;
    }

    // ---- Writing: the whole file at once, with the last row

    int writeHeader() override
    {
        if (width < 0 || width > INT16_MAX || height < 0 || height > INT16_MAX)
            return 0;
        pixels.clear();
        entryOf.assign(colours.empty() ? 32768 : 0, -1);
        return height > 0 || write();
    }

    // An image without a palette gets one with the colours that it contains.
    int writeRow(VN_ImageMem *image, int y) override
    {
        for (int x = 0; x < width; ++x) {
            if (entryOf.empty()) {
                pixels.push_back(uint16_t(image->getCPixel(x, y)));
                continue;
            }
            uint8_t r, g, b;
            image->getPixel(x, y, &r, &g, &b, nullptr);
            const uint16_t word = wordOf(r, g, b);
            if (entryOf[word] < 0) {
                entryOf[word] = int(colours.size());
                colours.push_back(word);
            }
            pixels.push_back(uint16_t(entryOf[word]));
        }
        return y > 0 || write();
    }

  private:
    struct Header {
        int64_t nbColours = -1; // -1: there is no image
        int width = 0, height = 0;
        std::string title;

        int64_t nbPixels() const { return int64_t{width} * height; }
    };

    // Reads the header. The file's position is then at the colours.
    Header headerAt(int64_t offset) const
    {
        BinaryReader in{input.get()};
        if (fseeko(input.get(), offset, SEEK_SET) != 0)
            return {};
        const auto size = in.next<uint32_t>();
        in.skip(4);
        const auto columns = in.next<uint16_t>(), rows = in.next<uint16_t>();
        in.skip(4);
        char title[16] = {};
        in.read(title, sizeof title);
        const uint32_t records = (size - imageHeaderSize) / 4;
        if (in.ended || size < imageHeaderSize || records > INT16_MAX || columns > INT16_MAX ||
            rows > INT16_MAX)
            return {};
        const std::string text(title, strnlen(title, sizeof title));
        return {records, columns, rows, text.substr(0, text.find_last_not_of(' ') + 1)};
    }

    bool findImages()
    {
        BinaryReader in{input.get()};
        int64_t offset = in.next<uint32_t>();
        const auto count = in.next<uint32_t>();
        offsets.clear();
        for (Header header; offsets.size() < count && (header = headerAt(offset)).nbColours >= 0;) {
            offsets.push_back(offset);
            offset += imageHeaderSize + 4 * header.nbColours + 2 * header.nbPixels();
        }
        setNumberOfImages(int(offsets.size()));
        return !offsets.empty();
    }

    bool write()
    {
        NewFile target(fileName);
        if (!target.file() || colours.size() > size_t(mostColours))
            return false;
        const size_t nbRecords = (colours.size() + 15) / 16 * 16;
        const uint32_t size = uint32_t(imageHeaderSize + 4 * nbRecords);
        const auto text = [&](std::string title, size_t room) {
            title.resize(room, ' ');
            fwrite(title.data(), 1, room, target.file());
        };
        BinaryWriter out{target.file()};
        // The offset of the first image, the number of images, and the size of the file
        for (const uint32_t number :
             {fileHeaderSize, 1u, uint32_t(fileHeaderSize + size + 2 * pixels.size()), 0u})
            out.write<uint32_t>(number);
        text("Col. Reduction", 16);
        for (uint32_t i = 32; i < fileHeaderSize; ++i)
            out.write<uint8_t>(0);

        out.write<uint32_t>(size);
        out.write<uint32_t>(0);
        out.write<uint16_t>(uint16_t(width));
        out.write<uint16_t>(uint16_t(height));
        out.write<uint32_t>(0);
        text("", 16);
        for (size_t i = 0; i < nbRecords; ++i) {
            out.write<uint16_t>(uint16_t(i));
            out.write<uint16_t>(i < colours.size() ? colours[i] : uint16_t(0));
        }
        out.write(pixels.data(), pixels.size());
        return out.isComplete() && target.keep();
    }

    std::unique_ptr<FILE, int (*)(FILE *)> input{nullptr, fclose};
    std::vector<int64_t> offsets;          // of the images in the file
    std::vector<uint16_t> colours, pixels; // pixels: the top row first
    std::vector<int> entryOf; // entry of each colour, -1: none yet. Empty: the image has a palette
};

class DgtFormat final : public VN_ImageFileFormat
{
  public:
    DgtFormat() : VN_ImageFileFormat("DGT", "dgt") {}

    VN_ImageFile *createImage() override { return new DgtFile; }
    int haveSignature() override { return 0; }
};
} // namespace

extern "C" void VN_Dgtregister()
{
    static DgtFormat *const format = new DgtFormat; // registered until the process ends
    (void)format;
}
