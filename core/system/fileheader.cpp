/*
 * Reads and writes the headers that tell the kind and version of a file. A binary header is a
 * VN_FileChunk with magic number, version and comment; a text header is a tag of four letters with
 * the version behind it. VN_dbfileReadBinHeader and VN_dbfileReadAscHeader accept one form each
 * and give the bytes back otherwise, so a caller can try one after the other. Both leave the
 * version in VN_versionInput. VN_dbFileReadMagic recognises both forms, but leaves that variable
 * alone.
 */
#include "core/system/fileheader.h"

#include <charconv>
#include <string.h>

#include "core/system/byteorder.h"
#include "core/system/tokens.h"

// Without `extern`, a constant at this level would be visible in this file only.
extern const float VN_versionOutput = 3.7f;
float VN_versionInput = 3.7f;
float vn_chunkReadVersion = 3.7f;

static VN_VersionCheckHook versionCheck;

static constexpr uint32_t firstMagic = 0x5380F634, lastMagic = 0x5380F646, generalMagic = firstMagic;

// Checks the range, not the table: 0x5380F645 passes although `fileKinds` has no entry for it, and
// VN_dbfileMagicType calls it "Unknown".
static bool isBinary(uint32_t magic)
{
    return magic >= firstMagic && magic <= lastMagic;
}

struct FileKind {
    uint32_t magic;
    const char *description;
    bool text =
        false; // whether VN_dbfileReadAscHeader accepts it; other text files have readers that check the tag
};

static constexpr FileKind fileKinds[] = {
    {0x5380F634, "General Lumacast Binary"},
    {0x5380F635, "Lumacast Binary Animation"},
    {0x5380F636, "Lumacast Binary Camera"},
    {0x5380F637, "Lumacast Binary Cluster Keys"},
    {0x5380F638, "Lumacast Binary Lattice"},
    {0x5380F639, "Lumacast Binary Light"},
    {0x5380F640, "Lumacast Binary Material"},
    {0x5380F641, "Lumacast Binary Model"},
    {0x5380F642, "Lumacast Binary Shape Keys"},
    {0x5380F643, "Lumacast Binary 2D Texture"},
    {0x5380F644, "Lumacast Binary 3D Texture"},
    {0x5380F646, "Lumacast Binary Struct Keys"},
    {vn_fileTag("SSCN"), "Lumacast Ascii Scene (< 2.6)"},
    {vn_fileTag("SDSC"), "Lumacast Ascii Scene (>= 2.6)", true},
    {vn_fileTag("SSET"), "Lumacast Ascii Setup", true},
    {vn_fileTag("SCHN"), "Lumacast Ascii Channel Setup", true},
    {vn_fileTag("SWAV"), "Lumacast Ascii Wave", true},
    {vn_fileTag("SDRV"), "Lumacast Ascii Driver Descr.", true},
    {vn_fileTag("CLUS"), "Lumacast Ascii Cluster Keys"},
    {vn_fileTag("SFLK"), "Lumacast Ascii Flock Setup", true},
    {vn_fileTag("SREL"), "Lumacast Relations resources", true},
    {vn_fileTag("SHAT"), "Ascii matter custom shader parameters"},
    {vn_fileTag("SHVL"), "Ascii volume custom shader parameters"},
    {vn_fileTag("SHAM"), "Ascii camera custom shader parameters"},
    {vn_fileTag("SHUT"), "Ascii output custom shader parameters"},
    {vn_fileTag("SHT2"), "Ascii 2D texture custom shader parameters"},
    {vn_fileTag("SHT3"), "Ascii 3D texture custom shader parameters"},
    {vn_fileTag("SHIG"), "Ascii light custom shader parameters"},
    {vn_fileTag("SHAD"), "Ascii shadow custom shader parameters"},
    {vn_fileTag("SDAT"), "Ascii matter custom shader description"},
    {vn_fileTag("SDVL"), "Ascii volume custom shader description"},
    {vn_fileTag("SDAM"), "Ascii camera custom shader description"},
    {vn_fileTag("SDUT"), "Ascii output custom shader description"},
    {vn_fileTag("SDT2"), "Ascii 2D texture custom shader description"},
    {vn_fileTag("SDT3"), "Ascii 3D texture custom shader description"},
    {vn_fileTag("SDIG"), "Ascii light custom shader description"},
    {vn_fileTag("SDAD"), "Ascii shadow custom shader description"},
};

static const FileKind *findKind(uint32_t magic)
{
    for (const FileKind &kind : fileKinds)
        if (kind.magic == magic)
            return &kind;
    return nullptr;
}

const char *VN_dbfileMagicType(int magic)
{
    const FileKind *kind = findKind(magic);
    return kind ? kind->description : "Unknown";
}

// Gives back bytes that were no header, for the next reader. The header may begin in the middle of a stream that holds
// many elements. A pipe can't be rewound, but takes the bytes back.
static void giveBack(FILE *file, off_t start, const void *bytes, size_t count)
{
    // `start` is -1 if ftello found no position, as with a pipe.
    if (start >= 0 && fseeko(file, start, SEEK_SET) == 0)
        return;

    clearerr(file);
    // Pushed back last byte first, because ungetc returns the latest one first.
    for (size_t i = count; i-- > 0;)
        ungetc(static_cast<const unsigned char *>(bytes)[i], file);
}

int VN_dbfileReadBinHeader(FILE *file, float *version, char *comment)
{
    *version = -1.0f;

    const off_t start = ftello(file);
    VN_FileChunk raw = {};
    const size_t nbRead = fread(&raw, 1, sizeof(raw), file);

    // The conversion works on a copy, since `raw` must keep the bytes as they were read for
    // giveBack.
    VN_FileChunk chunk = raw;
    VN_fix_VN_FileChunk(&chunk);
    if (nbRead < sizeof(raw) || !isBinary(chunk.magic)) {
        giveBack(file, start, &raw, nbRead);
        return -1;
    }

    *version = VN_versionInput = chunk.version;
    // The margin is needed because 3.7f is about 3.70000005 as a double, which is already more
    // than 3.7. VN_versionInput is set by now, so the hook can read it.
    if (double(chunk.version) > 3.7001)
        VN_sceneversioncheckExec();

    if (comment) {
        // The caller's buffer must be as large as the comment field, because all of it is cleared
        // first.
        memset(comment, 0, sizeof(chunk.comment));
        memcpy(comment, chunk.comment, strnlen(chunk.comment, sizeof(chunk.comment)));
    }
    return int(chunk.magic);
}

// The version behind the tag of a text file, or -1 if there is none.
static float readVersion(FILE *file)
{
    float version = -1.0f;
    // The result is ignored: it is also false when the version is the last thing in the file.
    // Blanks before the version are skipped, and VN_dbInToken is overwritten.
    VN_fileTokenRead(file);
    // Leaves `version` at -1 if the token doesn't begin with a number.
    std::from_chars(VN_dbInToken, VN_dbInToken + strlen(VN_dbInToken), version);
    return version;
}

int VN_dbfileReadAscHeader(FILE *file, float *version, int)
{
    *version = -1.0f;

    const off_t start = ftello(file);
    unsigned char letters[4];
    const size_t nbRead = fread(letters, 1, sizeof(letters), file);
    const uint32_t tag = uint32_t(letters[0]) << 24 | letters[1] << 16 | letters[2] << 8 | letters[3];

    // The tag counts only if all four letters were read.
    const FileKind *kind = nbRead == sizeof(letters) ? findKind(tag) : nullptr;
    if (!kind || !kind->text) {
        giveBack(file, start, letters, nbRead);
        return -1;
    }

    *version = VN_versionInput = readVersion(file);
    return int(tag);
}

int VN_dbFileReadMagic(FILE *file, int *isAscii, float *version)
{
    *isAscii = 0;
    *version = -1.0f;

    uint32_t magic = 0;
    VN_byteswap_fread(&magic, 4, 1, file);
    if (isBinary(magic)) {
        VN_float_fread(version, 4, 1, file);
        return int(magic);
    }

    // The relations resource is no file of a database, and the oldest scenes have no version.
    if (!findKind(magic) || magic == vn_fileTag("SREL")) {
        // Goes to the beginning of the file, not to where this call began to read, as giveBack
        // would.
        rewind(file);
        return -1;
    }
    *isAscii = 1;
    if (magic != vn_fileTag("SSCN"))
        *version = readVersion(file);
    return int(magic);
}

int vn_newheaderBinaryWrite(FILE *file, int magic, float version, const char *comment)
{
    VN_FileChunk chunk = {uint32_t(magic), version, {}};
    const char *text = comment ? comment : "No comment...";
    // A longer text is cut to the size of the field; behind a shorter one the field stays zero.
    memcpy(chunk.comment, text, strnlen(text, sizeof(chunk.comment)));
    return int(VN_FileChunk_fwrite(&chunk, sizeof(chunk), 1, file));
}

int VN_headerBinaryWrite(FILE *file, const char *comment)
{
    return vn_newheaderBinaryWrite(file, int(generalMagic), VN_versionOutput, comment);
}

int VN_dbfileWriteBinHeader(FILE *file, float version, int magic)
{
    return vn_newheaderBinaryWrite(file, magic, version, /*comment=*/nullptr);
}

int VN_dbfileWriteAscHeader(FILE *file, float version, int tag)
{
    // The highest byte goes first, the order in which VN_dbfileReadAscHeader puts the letters
    // together again.
    const char letters[] = {char(tag >> 24), char(tag >> 16), char(tag >> 8), char(tag)};

    // Six significant digits turn 3.7f into "3.7" without the digits of its rounding error. One
    // byte is held back for the newline.
    char text[32];
    char *end =
        std::to_chars(text, text + sizeof(text) - 1, double(version), std::chars_format::general, 6).ptr;
    *end++ = '\n';

    const size_t length = end - text;
    if (fwrite(letters, 1, sizeof(letters), file) != sizeof(letters) ||
        fwrite(text, 1, length, file) != length)
        return -1;
    // Counts the version and the newline but not the tag: 4 for "3.7".
    return int(length);
}

// Two separate ranges count as old: 2.65 and 2.8 do, 2.68 and 3.7 don't. The -1 of a missing
// version falls into the first range.
int vn_dbfileIsOldUdfVersion(float version)
{
    const double v = version;
    return v <= 2.67906 || (v >= 2.69 && v < 2.999019);
}

// ---- Scenes of a newer version

void VN_sceneversioncheckInstall(VN_VersionCheckHook hook)
{
    // There is one hook at a time: a new one replaces the former, and null removes it.
    versionCheck = hook;
}

int VN_sceneversioncheckExists()
{
    return versionCheck != nullptr;
}

int VN_sceneversioncheckExec()
{
    // A result of 0 can also come from the hook itself; VN_sceneversioncheckExists tells whether
    // there is one.
    return versionCheck ? versionCheck() : 0;
}
