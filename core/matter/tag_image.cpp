/*
 * Holds the bits of a tag picture in memory and writes them to a file, row by row, in compressed
 * form. A caller makes the record, sets its size and number of channels, allocates the rows, and
 * writes the header before the first row. For each row, the bits of one channel after the other
 * become 16-bit words, which go out together.
 */
#include "core/matter/tag_image.h"

#include <stdlib.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/system/alloc.h"
#include "core/system/binary_file.h"
#include "core/system/fileheader.h"

VN_TagImage *VN_tagAllocate()
{
    auto *image = static_cast<VN_TagImage *>(VN_calloc(1, sizeof(VN_TagImage)));
    if (image)
        image->ratio = 1;
    return image;
}

// One block of memory: pointers to the channels, pointers to their rows, then the bits.
int VN_tagAllocateChannels(VN_TagImage *image)
{
    if (!image || image->nbChannels <= 0 || image->height <= 0 || image->width <= 0)
        return 0;

    const size_t channels = size_t(image->nbChannels), rows = channels * size_t(image->height);
    const size_t rowBytes = (size_t(image->width) + 7) / 8 * 8;
    // The pointer tables come first, so that they are aligned; the bits need no alignment. With 3
    // rows, row 2 of channel 1 is entry 1 * 3 + 2 = 5 of the row table.
    void *block = VN_calloc(1, (channels + rows) * sizeof(void *) + rows * rowBytes);
    if (!block)
        return 0;

    // The old rows are freed only now, so a failed allocation leaves the record as it was.
    free(image->channels);
    image->channels = static_cast<uint8_t ***>(block);
    auto **rowTable = reinterpret_cast<uint8_t **>(image->channels + channels);
    auto *bits = reinterpret_cast<uint8_t *>(rowTable + rows);
    for (size_t i = 0; i < channels; ++i)
        image->channels[i] = rowTable + i * size_t(image->height);
    for (size_t i = 0; i < rows; ++i)
        rowTable[i] = bits + i * rowBytes;
    return 1;
}

void vn_tagDispose(VN_TagImage **image)
{
    if (!image || !*image)
        return;

    free((*image)->channels);
    free(*image);
    *image = nullptr;
}

// --- file

int vn_tagWriteFileHeaderBlock(FILE *file, const char *comment)
{
    return vn_newheaderBinaryWrite(file, 0x5380F634, /*version=*/2.6f, comment);
}

FILE *vn_tagWriteFileHeader(const char *name, VN_TagImage *image)
{
    std::string path = name;
    // The comparison is case-sensitive, and a bare ".tag" counts as a name without suffix.
    if (path.size() < 5 || !path.ends_with(".tag"))
        path += ".tag";

    FILE *file = fopen(path.c_str(), "wb");
    if (!file)
        return nullptr;

    vn_tagWriteFileHeaderBlock(file, /*comment=*/nullptr);
    BinaryWriter out{file};
    out.write("STAG", 4);
    out.write<uint16_t>(uint16_t(image->width));
    out.write<uint16_t>(uint16_t(image->height));
    out.write<float>(image->ratio);
    out.write<uint16_t>(0);
    out.write<uint16_t>(uint16_t(image->nbChannels));
    if (out.isComplete())
        return file;

    fclose(file);
    return nullptr;
}

static bool bit(const uint8_t *row, int x)
{
    return row[x / 8] >> (7 - x % 8) & 1;
}

// Run-length encoding in words of 16 bits: either two zero bits and 14 pixels, or a 1, the value of a run, and its
// length.
static void encode(const uint8_t *row, int width, std::vector<uint16_t> *words)
{
    enum : int { LITERAL = 14, LONGEST = 0x3fff };

    for (int x = 0; x < width;) {
        int length = 1;
        while (x + length < width && length < LONGEST && bit(row, x + length) == bit(row, x))
            ++length;
        // A run that reaches the end within 14 pixels fits into one literal word anyway. 100 set
        // pixels give 0x8000 | 0x4000 | 100 = 0xC064.
        if (length >= LITERAL && width - x > LITERAL) {
            words->push_back(uint16_t(0x8000 | bit(row, x) << 14 | length));
            x += length;
            continue;
        }

        // A literal takes its 14 pixels even if a long run begins among them. The first pixel goes
        // to bit 13, and a short last word ends in zeros: the pixels 1, 0, 1 give 0x2800. A reader
        // therefore needs the width to know where the row ends.
        const int count = std::min<int>(LITERAL, width - x);
        unsigned word = 0;
        for (int i = 0; i < count; ++i)
            word |= unsigned(bit(row, x + i)) << (13 - i);
        words->push_back(uint16_t(word));
        x += count;
    }
}

int vn_tagWriteScanline(FILE *file, VN_TagImage *image, int row)
{
    std::vector<uint16_t> words;
    for (int i = 0; i < image->nbChannels; ++i)
        encode(image->channels[i][row], image->width, &words);

    BinaryWriter{file}.write(words.data(), words.size());
    // The error flag of a stream stays set, so a failure in an earlier row also gives 0 here.
    return !ferror(file);
}
