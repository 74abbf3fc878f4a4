/*
 * Writes the picture file of a frame as a header followed by run-length encoded rows, with all
 * state in the static `picture`. vn_rleInit() sets the path and checks access, VN_rleWrite()
 * appends one row per call, and VN_rleClose() ends the file and may mark it as complete. If
 * VN_pictureLine is set, that host is offered each line first, and the file may be opened late or
 * not at all.
 */
#include "core/render/sampling/picture_writer.h"

#include <errno.h>
#include <fcntl.h>
#include <stdio.h>
#include <stdlib.h>
#include <unistd.h>

#include <memory>
#include <optional>
#include <utility>

#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/picture/file_icon.h"
#include "core/picture/picture.h"
#include "core/render/driver.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/latin.h"
#include "core/system/status.h"

static struct {
    // Separate from `file`, which stays null while a host takes the lines.
    bool isUnderWay = false;
    std::string path;
    FILE *file = nullptr; // opened for the first line that no host takes
    std::optional<vn_IconMaker> icon;
} picture;

// ---- The path

std::string vn_framePath(const char *suffix)
{
    // The name is released with free() when the function returns. Fields count from 0 in VN_ren
    // but from 1 in the name.
    const std::unique_ptr<char, decltype(&free)> base(
        VN_buildPicFileName(VN_ren.rleprefx, VN_ren.rcurfrm, VN_ren.onfields, VN_ren.curfield + 1,
                            VN_WITHOUT_SUFFIX),
        free);
    if (!base)
        vn_fatal(" ", "SYSALLOC failed, not enough system memory", /*seconds=*/6);
    return VN_diskPath(std::string(base.get()) + "." + suffix);
}

static void checkDirectory(const std::string &path)
{
    const size_t slash = path.rfind('/');
    // "a.pic" gives ".", "/a.pic" gives "/" and "/tmp/a.pic" gives "/tmp".
    const std::string directory = slash == std::string::npos ? "." : slash == 0 ? "/" : path.substr(0, slash);
    if (access(directory.c_str(), F_OK) != 0)
        vn_fatal("Directory not found or invalid :", directory.c_str(), /*seconds=*/2);
    if (access(directory.c_str(), W_OK) != 0)
        vn_fatal("Access refused. Check permission on directory :", directory.c_str(), /*seconds=*/2);
}

// ---- Opening

[[noreturn]] static void failToOpen()
{
    vn_fatal("Cannot open output file : ", picture.path.c_str(), /*seconds=*/1);
}

// Opens the file unless another render has this frame. The lock is needed only until the file exists, which then
// informs other renders.
static bool openUnlessTaken()
{
    const std::string lock = picture.path + ".sema";
    // O_EXCL lets only one process create the lock. EEXIST means that another render is just
    // taking the frame, so it counts as taken; other errors are real failures.
    const int descriptor = open(lock.c_str(), O_CREAT | O_EXCL | O_WRONLY, 0);
    if (descriptor < 0 && errno != EEXIST)
        failToOpen();
    if (descriptor < 0)
        return false;

    // Tested under the lock, so that no other render using it can create the file between this
    // test and fopen(). An unfinished file counts as taken too.
    const bool isFree = access(picture.path.c_str(), F_OK) != 0;
    if (isFree)
        picture.file = fopen(picture.path.c_str(), "wb");
    // The lock goes before failToOpen(), which doesn't return and would leave it behind.
    close(descriptor);
    unlink(lock.c_str());
    if (isFree && !picture.file)
        failToOpen();
    return isFree;
}

static void writeHeader()
{
    const vn_PictureArea area = vn_renderedArea();
    VN_FileChunk head = {VN_PICTURE_MAGIC, 3.7f, "Done with the VANTOR's renderer"};
    // The size below is only that of the sub-region, so the comment keeps its offset and the full
    // resolution.
    if (VN_ren.prvsbfrm || VN_ren.rndsbfrm)
        snprintf(head.comment, sizeof head.comment, "SUBREGION %d %d IN %d %d", int(VN_ren.lftsfo),
                 int(VN_ren.botsfo), VN_ren.xres, VN_ren.yres);
    VN_FileChunk_fwrite(&head, sizeof head, 1, picture.file);

    BinaryWriter out{picture.file};
    out.write<uint32_t>(VN_PICTURE_ID);
    const int fields = !VN_ren.onfields ? VN_FIELD_BOTH : VN_ren.curfield ? VN_FIELD_ODD : VN_FIELD_EVEN;
    const VN_PictChunk size = {uint16_t(area.width), uint16_t(area.height), VN_ren.ratio, uint16_t(fields),
                               VN_PICTURE_UNFINISHED};
    VN_PictChunk_fwrite(&size, sizeof size, 1, picture.file);

    // For each packet: whether another follows, bits, mixed run-length encoding, channels. First the colours, then
    // alpha
    const uint8_t packets[] = {1, 8, 2, 0xE0, 0, 8, 2, 0x10};
    fwrite(packets, 1, sizeof packets, picture.file);

    // The channels are null because VN_rleWrite() adds the rows one by one. This replaces the icon
    // of the previous picture.
    picture.icon.emplace(VN_Picture{int16_t(area.width), int16_t(area.height), VN_ren.ratio, int16_t(fields),
                                    VN_PICTURE_COMPLETE, nullptr, nullptr, nullptr, nullptr});
}

static void openFile()
{
    picture.file = fopen(picture.path.c_str(), "wb");
    if (!picture.file)
        failToOpen();
    writeHeader();
}

int vn_rleInit(int jump)
{
    // A file that is still open must be closed before `path` changes, since closing uses the path
    // in its messages.
    VN_rleClose(VN_FILE_UNFINISHED, VN_WITHOUT_ICON);
    picture.path = vn_framePath("pic");
    checkDirectory(picture.path);
    // Here the file is created even if there is a host, because its existence tells other renders
    // that the frame is taken. After a return of 0, VN_rleWrite() ignores all lines.
    if (jump) {
        if (!openUnlessTaken())
            return 0;
        writeHeader();
    } else {
        if (access(picture.path.c_str(), F_OK) == 0 && access(picture.path.c_str(), W_OK) != 0)
            vn_fatal("Access refused. Check permission on file : ", picture.path.c_str(), /*seconds=*/2);
        // With a host, the file waits for the first line that the host declines; until then an
        // existing file keeps its contents.
        if (!VN_pictureLine)
            openFile();
    }
    picture.isUnderWay = true;
    return 1;
}

// ---- Lines

// Returns false if some data couldn't be written
static bool closeFile()
{
    // The error flag stays set after a failed write, so this also catches failures in
    // writeHeader(), which checks no results. It must be read before fclose(), which ends the
    // stream but may itself fail while writing the last data.
    const bool isWhole = !ferror(picture.file);
    return fclose(std::exchange(picture.file, nullptr)) == 0 && isWhole;
}

void VN_rleWrite(int line, int width, const uint8_t *r, const uint8_t *g, const uint8_t *b, const uint8_t *a)
{
    if (!picture.isUnderWay || (VN_pictureLine && VN_pictureLine(line, width, {r, g, b, a})))
        return;
    if (!picture.file)
        openFile();
    picture.icon->addRow(r, g, b, a);
    // Flushing after every row makes a full disk show up at the line that it affects, and leaves
    // the finished rows in the file if the render stops.
    if (VN_channelWrite(picture.file, width, r, g, b, a) && fflush(picture.file) == 0)
        return;

    // This also sets `file` to null, so that a later VN_rleClose() finds nothing to close and
    // can't mark the broken file as complete.
    closeFile();
    char text[64];
    snprintf(text, sizeof text, " stop at line %1d (check disk space)", line);
    vn_fatal(picture.path.c_str(), text, /*seconds=*/1);
}

// ---- The end

void VN_rleClose(int complete, int icon)
{
    picture.isUnderWay = false;
    if (!picture.file)
        return;

    // The mark is set by path, after closing has written out all rows. If closing fails, the file
    // stays unmarked.
    if (!closeFile() || (complete && !vn_markRendered(picture.path.c_str())))
        vn_fatal(picture.path.c_str(), " is incomplete (check disk space)", /*seconds=*/1);
    // The picture itself is complete by now, so a missing icon is only reported and doesn't end
    // the render.
    if (icon && !VN_fileIconWrite(picture.path.c_str(), &picture.icon->icon))
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot write icon to : %s", picture.path.c_str());
}
