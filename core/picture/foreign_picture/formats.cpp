/*
 * Describes the foreign picture formats in one constant table and hands out its entries by index.
 * Each entry joins a short name, its suffixes, a test of the first bytes, a reader and a writer.
 * Where the test is nullptr, the header cannot decide the format. Functions that need more
 * arguments than a name and a picture are wrapped in lambdas, which fix these options and bring
 * the results to a common form.
 */
#include <string.h>

#include <iterator>

#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"

// All formats that store the size of the picture, with their usual options.

static bool isPict(const uint8_t *header)
{
    // After 512 free bytes come a size of 2 bytes and a rectangle of 8, so the test looks at bytes
    // 522 to 525. The caller must therefore supply at least 526 bytes.
    constexpr int front = 512 + 2 + 8; // the version follows these bytes
    return memcmp(header + front, "\x00\x11\x02\xFF", 4) == 0;
}

static const VN_ForeignPicture formats[] = {
    {"tiff", "tif tiff",
     [](const uint8_t *header) { return memcmp(header, "II*", 4) == 0 || memcmp(header, "MM\0*", 4) == 0; },
     [](const char *name, VN_Picture *picture) {
         // Zero and positive results become 1, negative ones 0.
         return int{VN_pictureReadTiff(name, picture, VN_NO_MAC_BINARY) >= 0};
     },
     [](const char *name, VN_Picture *picture) {
         return VN_pictureWriteTiff(name, picture, VN_NO_MAC_BINARY, VN_TIFF_PLANE_AFTER_PLANE,
                                    /*uncompressed=*/0);
     }},
    {"sgi", "sgi rgb",
     [](const uint8_t *header) {
         // The number 474 is 0x01DA and may be stored in either byte order. The next byte tells
         // whether the rows are packed, so only 0 and 1 pass.
         return (memcmp(header, "\x01\xDA", 2) == 0 && header[2] < 2) ||
                (memcmp(header, "\xDA\x01", 2) == 0 && header[2] < 2);
     },
     VN_pictureReadSgi, VN_pictureWriteSgi},
    {"artisan", "art", [](const uint8_t *header) { return memcmp(header, "\xDE\xB8\x8B\xED", 4) == 0; },
     VN_pictureReadArtisan, VN_pictureWriteArtisan},
    {"vertigo", "vertigo",
     [](const uint8_t *header) {
         // The first four bytes must occur again at offset 96, which needs a header of at least
         // 100 bytes.
         return memcmp(header, "\0\0\x01\xCA", 4) == 0 && memcmp(header + 96, header, 4) == 0;
     },
     [](const char *name, VN_Picture *picture) { return VN_pictureReadVertigo(name, picture, /*window=*/0); },
     VN_pictureWriteVertigo},
    {"everest", "ima", [](const uint8_t *header) { return memcmp(header, "II\0\x04", 4) == 0; },
     VN_pictureReadEverest, VN_pictureWriteEverest},
    {"pict", "pict pct", isPict,
     [](const char *name, VN_Picture *picture) {
         return VN_pictureReadPict(name, picture, VN_NO_MAC_BINARY);
     },
     [](const char *name, VN_Picture *picture) {
         return VN_pictureWritePict(name, picture, VN_NO_MAC_BINARY);
     }},
    {"targa", "tga", nullptr,
     [](const char *name, VN_Picture *picture) {
         return VN_pictureReadTarga(name, picture, /*describe=*/0, /*opaque=*/0, /*ratio=*/1);
     },
     [](const char *name, VN_Picture *picture) {
         return VN_pictureWriteTarga(name, picture, /*uncompressed=*/0);
     }},
    {"rla", "rla", nullptr,
     [](const char *name, VN_Picture *picture) {
         // Here only the result 1 means success, unlike the TIFF reader above, where 0 is enough.
         return int{VN_pictureReadWavefront(name, picture, /*window=*/0, VN_WAVEFRONT_RLA) == 1};
     },
     [](const char *name, VN_Picture *picture) {
         return VN_pictureWriteWavefront(name, picture, /*crop=*/0, VN_WAVEFRONT_RLA);
     }},
    {"rlb", "rlb", nullptr,
     [](const char *name, VN_Picture *picture) {
         return int{VN_pictureReadWavefront(name, picture, /*window=*/0, VN_WAVEFRONT_RLB) == 1};
     },
     [](const char *name, VN_Picture *picture) {
         return VN_pictureWriteWavefront(name, picture, /*crop=*/0, VN_WAVEFRONT_RLB);
     }},
    {"alias", "als", nullptr, VN_pictureReadAlias, VN_pictureWriteAlias},
    {"aurora", "sim", nullptr, VN_pictureReadAurora, VN_pictureWriteAurora},
    {"yuv", "yuv", nullptr, VN_pictureReadYuv,
     [](const char *name, VN_Picture *picture) { return VN_pictureWriteYuv(name, picture, /*alphaKey=*/0); }},
};

const VN_ForeignPicture *VN_foreignPicture(int index)
{
    // A caller can count up from 0 until it gets nullptr. The entry belongs to the static table
    // and must not be freed.
    return index >= 0 && index < int(std::size(formats)) ? &formats[index] : nullptr;
}
