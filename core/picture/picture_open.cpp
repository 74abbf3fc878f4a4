/*
 * Opens pictures by name or from a stream that is already open, and reads all that stands before
 * the pixels: a general chunk, a 32-bit id, a chunk with the size, and a chain of four-byte packet
 * descriptions. The descriptions become a linked list, and the stream is left where the first row
 * begins, so reading rows must come next. If the header is refused, the partial list is freed and
 * the caller gets null instead. Whoever gets a list must give it to VN_pictureClose, which frees
 * it and closes the file.
 */
#include <errno.h>
#include <string.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "core/picture/picture.h"
#include "core/system/alloc.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/frame_file.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

static bool tellFailedOpen = true;

// Affects only files that VN_pictureOpenFile can't open. Messages about a damaged header come from
// readHeader and don't depend on this setting.
void VN_pictDisplayError(int on)
{
    tellFailedOpen = on != 0;
}

static bool isThere(const std::string &path)
{
    return access(path.c_str(), F_OK) == 0;
}

// For reading, the name without the suffix is used if no file has the suffix.
static std::string chooseFile(const std::string &name, const char *suffix, bool isForReading)
{
    if (!suffix || !*suffix)
        return name;
    // With ".pic", both "sky" and "sky.pic" become "sky.pic".
    const std::string full = name.ends_with(suffix) ? name : name + suffix;
    if (!isForReading || isThere(full))
        return full;
    // The name from vn_frameFile is the last resort: it is taken only if neither `full` nor `name`
    // exists.
    const std::string frame = vn_frameFile(full);
    return frame != full && !isThere(name) ? frame : name;
}

FILE *VN_vantOpen(const char *name, const char *suffix, const char *mode, char **directory, char **baseName,
                  int report)
{
    // Both results are cleared before the first return, so they are null after a failure.
    if (directory)
        *directory = nullptr;
    if (baseName)
        *baseName = nullptr;
    if (!name || !mode)
        return nullptr;

    // A standard stream has no directory, so `directory` stays null here even on success.
    if (name[0] == '-') {
        if (mode[0] != 'r' && mode[0] != 'w') {
            vn_printMessage(VN_SEVERITY_ERROR, "Cannot use stdin or stdout with mode %s!", mode);
            return nullptr;
        }
        if (baseName)
            *baseName = stringCopy("-");
        return mode[0] == 'r' ? stdin : stdout;
    }

    // Append modes count as reading here, so they find an existing file without the suffix. Only
    // "w" modes take the full name without looking.
    const std::string path = chooseFile(name, suffix, mode[0] != 'w');
    const bool onlyReads = mode[0] == 'r' && !strchr(mode, '+');
    FILE *file = onlyReads ? vn_openToRead(path.c_str()) : fopen(path.c_str(), mode);
    if (!file) {
        if (report && errno != EINVAL) // vn_openToRead has already shown a message for EINVAL
            vn_printMessage(VN_SEVERITY_ERROR, "%s: %s", path.c_str(), strerror(errno));
        return nullptr;
    }

    if (directory) {
        // With an error code, absolute() doesn't throw if the current directory can't be found.
        std::error_code failed;
        *directory = stringCopy(std::filesystem::absolute(path, failed).parent_path().c_str());
    }
    if (baseName)
        *baseName = VN_strStripDir(path.c_str());

    return file;
}

void VN_pictureClose(FILE *file, chanals *list)
{
    // `next` must be fetched before the node is freed.
    while (list) {
        chanals *next = list->next;
        free(list);
        list = next;
    }
    // The standard streams stay open, since the rest of the process may still use them.
    if (file && file != stdin && file != stdout)
        fclose(file);
}

// Each packet must have new channels. This ends damaged lists, and no plane is read twice.
static bool readPackets(FILE *file, chanals **list)
{
    int seen = 0;
    for (bool hasNext = true; hasNext;) {
        uint8_t raw[4];
        if (fread(raw, sizeof raw, 1, file) != 1)
            return false;
        // `seen` collects the channels so far: red, green and blue followed by alpha is accepted,
        // but a second packet with red is refused.
        const int mask = raw[3] & VN_PACKET_ALL;
        if (mask == 0 || (mask & seen))
            return false;

        chanals *packet = static_cast<chanals *>(VN_calloc(1, sizeof(chanals)));
        if (!packet)
            return false;
        packet->bits = raw[1];
        packet->type = raw[2];
        packet->mask = raw[3];
        *list = packet;
        // The packet is already linked at this point, so if a later one fails, the caller can free
        // all of them from the head of the list.
        list = &packet->next;

        seen |= mask;
        // A first byte other than zero means that another description follows.
        hasNext = raw[0] != 0;
    }

    return true;
}

// `name` is the name that the user gave; null for a pipe.
static bool readHeader(FILE *file, const char *name, VN_Picture *picture, float *version, char *comment,
                       chanals **list)
{
    // Gives 0 so that a failing check can show its message and return false in one expression.
    const auto refuse = [name](const char *text) {
        vn_printMessage(VN_SEVERITY_ERROR, text, name ? name : "");
        return 0;
    };
    const char *tooShort = "Cannot read input file %s\n";

    VN_FileChunk head;
    // Without a name, a stream that is too short for this chunk or has another magic number is
    // refused silently; later failures are shown.
    if (VN_FileChunk_fread(&head, sizeof head, 1, file) != 1)
        return name && refuse(tooShort);
    if (head.magic != VN_PICTURE_MAGIC)
        return name && refuse("The file %s is not a Lumacast file.\n");
    *version = head.version;
    memcpy(comment, head.comment, sizeof head.comment);
    // The caller's buffer needs one byte more than head.comment, for this terminator.
    comment[sizeof head.comment] = 0;

    BinaryReader in{file};
    const uint32_t id = in.next<uint32_t>();
    if (in.ended)
        return refuse(tooShort);
    if (id != VN_PICTURE_ID)
        return refuse(name ? "File %s is not a Lumacast Picture file.\n"
                           : "File %s is not a Lumacast Picture file.\n");

    VN_PictChunk size;
    if (VN_PictChunk_fread(&size, sizeof size, 1, file) != 1)
        return refuse(tooShort);
    // The size must be checked before it is narrowed to int16_t below. A width of 40000, for
    // example, would become negative.
    if (size.width < 1 || size.width > INT16_MAX || size.height < 1 || size.height > INT16_MAX) {
        vn_printMessage(VN_SEVERITY_ERROR, "Picture %s has invalid size %d x %d\n", name ? name : "",
                        size.width, size.height);
        return false;
    }
    picture->width = int16_t(size.width);
    picture->height = int16_t(size.height);
    picture->ratio = size.ratio;
    picture->fields = int16_t(size.fields);
    picture->renderMark = int16_t(size.pad);

    // Integer division: television sizes get 1, since their pixels are nearly square.
    if (name && size.ratio == 0)
        picture->ratio = float(size.width / size.height);

    return readPackets(file, list) || refuse(tooShort);
}

int VN_fdpictureOpenFile(FILE *file, VN_Picture *picture, float *version, char *comment, chanals **list)
{
    *picture = {};
    *list = nullptr;
    if (readHeader(file, /*name=*/nullptr, picture, version, comment, list))
        return 1;

    // The stream belongs to the caller, so only the list is freed.
    VN_pictureClose(/*file=*/nullptr, *list);
    *list = nullptr;

    return 0;
}

int VN_pictureOpenFile(const char *name, FILE **file, VN_Picture *picture, float *version, char *comment,
                       chanals **list)
{
    *picture = {};
    *list = nullptr;
    *file = VN_vantOpen(name, ".pic", "rb", /*directory=*/nullptr, /*baseName=*/nullptr, tellFailedOpen);
    if (!*file)
        return 0;
    if (readHeader(*file, name, picture, version, comment, list))
        return 1;

    // Here the file was opened by this function, so it is closed together with the list.
    VN_pictureClose(*file, *list);
    *file = nullptr;
    *list = nullptr;

    return 0;
}
