/*
 * Recognises a file by its first four bytes, a binary magic number or an ASCII tag, and reads the
 * version behind it. After a match the file stands behind what was read; otherwise it is rewound.
 */
#include <string.h>

#include <charconv>

#include "core/database/fileheader.h"
#include "core/system/byteorder.h"
#include "core/system/tokens.h"

// First words of ASCII files that go on with their version.
static constexpr char asciiTags[][5] = {"CLUS", "SCHN", "SDAD", "SDAM", "SDAT", "SDIG", "SDRV", "SDSC",
                                        "SDT2", "SDT3", "SDUT", "SDVL", "SFLK", "SHAD", "SHAM", "SHAT",
                                        "SHIG", "SHT2", "SHT3", "SHUT", "SHVL", "SSET", "SWAV"};

static bool isAsciiTag(uint32_t magic)
{
    // The highest byte is the first letter, whatever the machine's byte order: 0x5343484E gives
    // "SCHN".
    const char word[4] = {char(magic >> 24), char(magic >> 16), char(magic >> 8), char(magic)};
    for (const char *tag : asciiTags)
        if (memcmp(tag, word, 4) == 0)
            return true;
    return false;
}

int VN_dbFileReadMagic(FILE *file, int *isAscii, float *version)
{
    *isAscii = 0;
    *version = -1;

    uint32_t magic = 0;
    if (VN_byteswap_fread(&magic, 4, 1, file) == 1) {
        if (magic >= 0x5380F634 && magic <= 0x5380F646) {
            VN_float_fread(version, 4, 1, file);
            return (int)magic;
        }
        *isAscii = magic == 0x5353434E || isAsciiTag(magic); // "SSCN" has no version
        if (*isAscii && magic != 0x5353434E) {
            VN_fileTokenRead(file);
            // If the token isn't a number, from_chars leaves the version at -1, and the tag is
            // still returned.
            std::from_chars(VN_dbInToken, VN_dbInToken + strlen(VN_dbInToken), *version);
        }
        if (*isAscii)
            return (int)magic;
    }
    rewind(file);

    return -1;
}
