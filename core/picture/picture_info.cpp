/*
 * Reports what the start of a picture file says about it, without decoding pixels, and also builds
 * picture comments and measures files. The header functions read in file order: the file chunk
 * with magic and comment, the picture id, the VN_PictChunk, then a chain of 4-byte packets.
 * BinaryReader and the chunk functions take turns on the same FILE, so their calls can't be
 * reordered.
 */
#include <string.h>

#include <algorithm>
#include <string>

#include "core/picture/picture.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Returns 0 for success and 4 for failure, the reverse of VN_pictureGetInfo. Either pointer may be
// null, and on failure neither target is changed.
int VN_pictureGetDimensions(const char *name, int *width, int *height)
{
    FILE *file;
    VN_Picture picture;
    float version;
    char comment[81];
    chanals *list;
    if (!name || !VN_pictureOpenFile(name, &file, &picture, &version, comment, &list))
        return 4;

    VN_pictureClose(file, list);
    if (width)
        *width = picture.width;
    if (height)
        *height = picture.height;

    return 0;
}

// Returns 1 once the size has been read, otherwise 0. All four results are cleared first, so their
// pointers must not be null. A frame below 0 means that `name` is used without a number.
int VN_pictureGetInfo(const char *name, int frame, int *width, int *height, float *ratio, int *alpha)
{
    *width = *height = *alpha = 0;
    *ratio = 0;

    const std::string path = frame < 0 ? name : name + ("." + std::to_string(frame));
    FILE *file = VN_vantOpen(path.c_str(), ".pic", "rb", /*directory=*/nullptr, /*baseName=*/nullptr,
                             VN_REPORT_FAILURE);
    if (!file)
        return 0;

    BinaryReader in{file};
    VN_FileChunk head = {};
    VN_PictChunk size = {};
    const char *wrong = nullptr;
    if (!VN_FileChunk_fread(&head, sizeof head, 1, file) || head.magic != VN_PICTURE_MAGIC)
        wrong = "The file %s is not a Lumacast file\n";
    else if (in.next<uint32_t>() != VN_PICTURE_ID && !in.ended)
        wrong = "%s is not a Picture file\n";
    if (wrong)
        vn_printMessage(VN_SEVERITY_ERROR, wrong, VN_shortName(path.c_str()));

    const bool isRead = !wrong && VN_PictChunk_fread(&size, sizeof size, 1, file);
    if (isRead) {
        *width = size.width;
        *height = size.height;
        *ratio = size.ratio;
        // The first byte of a packet tells whether another follows; starting it at 1 gets the
        // first packet read. `*alpha` becomes 1 if some packet carries alpha. A chain that breaks
        // off merely ends the loop here, whereas printInfo treats it as an error.
        for (uint8_t packet[4] = {1}; packet[0] && in.read(packet, 4) == 4;)
            *alpha |= (packet[3] & VN_PACKET_ALPHA) != 0;
    }
    VN_pictureClose(file, /*list=*/nullptr);

    return isRead;
}

// The text for a code, or "" if the code is unknown.
template <size_t count>
static const char *word(const char *const (&words)[count], unsigned code)
{
    // The braced list at the call sets `count`. A negative code becomes a large unsigned one and
    // so gives "" too.
    return code < count ? words[code] : "";
}

// Byte 1 is the number of bits, byte 2 holds two codes, and byte 3 is a mask of channels. For
// example, 0x12 in byte 2 splits into 1, a signed integer, and 2, mixed run-length.
static void printPacket(const uint8_t *packet, FILE *out)
{
    fprintf(out, "  - nb bits: %d\n", packet[1]);
    fputs(word({"    unsigned integer\n", "    signed integer\n", "    float\n"}, packet[2] >> 4), out);
    fputs(word({"    uncompressed\n", "    pure run-length\n", "    mixed run-length\n"}, packet[2] & 15),
          out);

    const char *const channels[] = {"RED ", "GREEN ", "BLUE ", "ALPHA "};
    fputs("    { ", out);
    // Relies on the four channel flags being adjacent bits, with red the highest and alpha the
    // lowest.
    for (int k = 0; k < 4; ++k)
        if (packet[3] & VN_PACKET_RED >> k)
            fputs(channels[k], out);
    fputs("}\n", out);
}

// Prints while it reads, so `out` keeps the lines written before a failure.
static bool printInfo(FILE *file, const char *name, FILE *out)
{
    const auto refuse = [name](const char *text) {
        vn_printMessage(VN_SEVERITY_ERROR, text, name);
        return 0;
    };
    const char *tooShort = "Cannot read input file %s\n";

    VN_FileChunk head;
    if (!VN_FileChunk_fread(&head, sizeof head, 1, file))
        return refuse(tooShort);
    if (head.magic != VN_PICTURE_MAGIC) {
        fprintf(out, "The file %s is not a Lumacast file\n", name);
        return false;
    }
    fprintf(out, "done with version %f\n", head.version);
    // The precision stops the output after 80 characters, even if the comment has no final 0.
    fprintf(out, "%.80s\n", head.comment);

    BinaryReader in{file};
    const uint32_t id = in.next<uint32_t>();
    // Tested before the id is compared, so that a short file isn't reported as one of another
    // kind.
    if (in.ended)
        return refuse(tooShort);
    if (id != VN_PICTURE_ID)
        return refuse("File %s is not a Lumacast Picture file.\n");

    VN_PictChunk size;
    if (!VN_PictChunk_fread(&size, sizeof size, 1, file))
        return refuse(tooShort);
    fprintf(out, " width  = %d\n height = %d\n ratio  = %f\n", size.width, size.height, size.ratio);
    fprintf(out, " fields = %s",
            word({"NO FIELD\n", "ODD FIELD\n", "EVEN FIELD\n", "FULL FRAME\n"}, size.fields));

    uint8_t packet[4];
    do {
        if (in.read(packet, 4) != 4)
            return refuse(tooShort);
        printPacket(packet, out);
    } while (packet[0]);
    fputs("\n", out);

    return true;
}

int VN_pictureInfo(const char *name, FILE *out)
{
    char *baseName;
    FILE *file = VN_vantOpen(name, ".pic", "rb", /*directory=*/nullptr, &baseName, VN_REPORT_FAILURE);
    if (!file)
        return 0;

    const bool isDone = printInfo(file, baseName ? baseName : name, out);
    VN_pictureClose(file, /*list=*/nullptr);
    // The name from VN_vantOpen belongs to this function, and printInfo still uses it, so it is
    // freed last.
    free(baseName);

    return isDone;
}

// A comment can fill its whole field in a file; comments for callers always end with 0.
static constexpr size_t commentSize = sizeof VN_FileChunk::comment;

// `comment` must have room for commentSize bytes. VN_COMMENT_READ fills it with the comment of the
// file. VN_COMMENT_ADD_REGION also takes it as input, and leaves it alone if the file's comment
// doesn't begin with one of the subregion words. It is also unchanged after an error.
void VN_constructPictureComment(const char *name, int command, char *comment)
{
    FILE *file =
        VN_vantOpen(name, ".pic", "rb", /*directory=*/nullptr, /*baseName=*/nullptr, VN_REPORT_FAILURE);
    if (!file) {
        vn_printMessage(VN_SEVERITY_ERROR, "constructPictureComment: Can't open %s", name);
        return;
    }
    VN_FileChunk head;
    const bool isRead = VN_FileChunk_fread(&head, sizeof head, 1, file);
    VN_pictureClose(file, /*list=*/nullptr);
    if (!isRead) {
        vn_printMessage(VN_SEVERITY_ERROR, "constructPictureComment: Can't read comment.");
        return;
    }

    std::string made(head.comment, strnlen(head.comment, commentSize));
    if (command == VN_COMMENT_ADD_REGION) {
        const bool isPart =
            made.starts_with("SUBREGION") || made.starts_with("Subregion") || made.starts_with("subregion");
        if (!isPart)
            return;
        // Keeps the first line from the file and puts the caller's text below it: "SUBREGION
        // 1\nold" with "new" gives "SUBREGION 1\nnew". This copy must be made before `comment` is
        // cleared.
        made = made.substr(0, made.find('\n')) + "\n" + std::string(comment, strnlen(comment, commentSize));
    } else if (command != VN_COMMENT_READ) {
        vn_printMessage(VN_SEVERITY_ERROR, "constructPictureComment: Command inconnu: %d", command);
        return;
    }
    memset(comment, 0, commentSize);
    // Longer text is cut off, which leaves the last byte 0 from memset.
    made.copy(comment, commentSize - 1);
}

int64_t vn_fileSize(const char *name)
{
    FILE *file = vn_openToRead(name);
    if (!file) {
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot open %s\n", name);
        return -1;
    }

    // An empty file gives 0; -1 stands for failure, here as well as when opening.
    const int64_t size = fseeko(file, 0, SEEK_END) == 0 ? ftello(file) : -1;
    fclose(file);

    return size;
}
