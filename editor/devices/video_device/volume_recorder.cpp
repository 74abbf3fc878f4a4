// A disk recorder that is attached as a disk. A command is a text in its first block, and the answer is read from
// another block. After the command "goto 12", frame 12 is read and written in a window between these two blocks.

#include <errno.h>
#include <fcntl.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>

#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/devices/video_device/disk_recorder.h"

namespace
{
struct Standard {
    int lines; // of the television standard, which is named by them
    int height;
    int blocks; // for each frame
    int window; // place of the window, in frames from the start; also the number of frames if no answer tells it
};
constexpr Standard standards[] = {{525, 486, 1367, 960}, {625, 576, 1621, 800}};

constexpr int blockSize = 512, width = 720;

bool refuse(const char *reason)
{
    VN_displayStatusError(reason);
    return false;
}

class VolumeRecorder : public DiskRecorder
{
  public:
    // opened: file descriptor, which this object closes
    VolumeRecorder(int opened, const Standard &used)
        : device(opened), standard(used), size(size_t(used.blocks) * blockSize), frame(newBuffer(size)),
          block(newBuffer(blockSize))
    {
    }
    ~VolumeRecorder() override { close(device); }

    bool prepare(VN_Picture *picture, bool alphaKey) override
    {
        if (picture->width > width || picture->height > standard.height) {
            vn_printMessage(VN_SEVERITY_ERROR, "Image size is too big: at most %d x %d", width,
                            standard.height);
            return false;
        }
        // Beside a smaller picture, the frame has neutral chroma (0x7F) and no luma (0).
        for (size_t i = 0; i < size; ++i)
            frame[i] = i % 2 ? 0 : 0x7F;
        return VN_pictureVantToYuv(picture, frame.get(), standard.lines, alphaKey) ||
               refuse("Picture is empty.");
    }

    bool record(int location) override
    {
        if (!goTo(location))
            return false;
        const ssize_t written = pwrite(device, frame.get(), size, windowPlace());
        if (written == ssize_t(size))
            return true;
        vn_printMessage(VN_SEVERITY_ERROR, "Write failed... Wrote only %zd bytes",
                        std::max<ssize_t>(written, 0));
        return false;
    }

    bool grab(int location, VN_Picture *picture) override
    {
        if (!goTo(location))
            return false;
        if (pread(device, frame.get(), size, windowPlace()) != ssize_t(size))
            return refuse("Read failed...");
        picture->height = int16_t(standard.height);
        return VN_pictureYuvToVant(picture, frame.get()) || refuse("Not enough memory.");
    }

  private:
    struct Free {
        void operator()(uint8_t *bytes) const { free(bytes); }
    };
    using Buffer = std::unique_ptr<uint8_t[], Free>;

    // Direct access to a device needs buffers that start on a page.
    static Buffer newBuffer(size_t bytes)
    {
        constexpr size_t page = 4096;
        return Buffer(static_cast<uint8_t *>(aligned_alloc(page, (bytes + page - 1) / page * page)));
    }

    off_t windowPlace() const { return off_t(standard.window) * off_t(size); }

    // Sends a command. The answer is then in `block`.
    bool command(const char *text)
    {
        constexpr int framesToAnswer = 4;
        memset(block.get(), 0, blockSize);
        strncpy(reinterpret_cast<char *>(block.get()), text, blockSize - 1);
        if (pwrite(device, block.get(), blockSize, 0) != blockSize)
            return refuse("WSD Write error.");
        return pread(device, block.get(), blockSize, windowPlace() + off_t(framesToAnswer) * off_t(size)) ==
                   blockSize ||
               refuse("Failed to read WSD status.");
    }

    int frameCount()
    {
        if (!command("length"))
            return standard.window;
        const std::string answer(block.get(), block.get() + blockSize);
        const size_t position = answer.find("Frame #");
        const int reported =
            position == answer.npos ? 0 : atoi(answer.c_str() + position + strlen("Frame #"));
        if (reported > 0)
            return reported;
        refuse("Failed to find number of frames (using default value).");
        return standard.window;
    }

    bool goTo(int location)
    {
        if (locations == 0)
            locations = frameCount();
        if (location < 0 || location > locations) {
            vn_printMessage(VN_SEVERITY_ERROR, "Invalid location... Maximum location = %d", locations);
            return false;
        }
        return command(("goto " + std::to_string(location)).c_str());
    }

    const int device;
    const Standard standard;
    const size_t size; // of a frame, with the unused rest of its last block
    int locations = 0; // number of frames on the recorder; 0: not known yet
    const Buffer frame, block;
};

std::string deviceName(const std::string &folder)
{
    std::ifstream file(folder + "/scsidev");
    std::string name;
    if (!file)
        return "/dev/rdsk/dks1d6vol";
    std::getline(file, name); // the first line is something else
    std::getline(file, name);
    return name;
}

int linesOfTelevision(const std::string &folder)
{
    std::ifstream file(folder + "/tvstd");
    int lines = 0;
    if (file) {
        std::string other;
        std::getline(file, other);
        file >> lines;
    } else if (const char *given = getenv("VN_TVSTD")) {
        lines = atoi(given);
    }
    return lines;
}

// Opens the device without the system's cache, which would answer instead of the recorder. Disks need O_DIRECT for
// that, other devices don't have it. O_EXCL refuses mounted disks: they contain files, whose first block a command
// would overwrite.
int openVolume(const std::string &name)
{
    constexpr int flags = O_RDWR | O_EXCL | O_CLOEXEC;
    const int device = open(name.c_str(), flags | O_DIRECT);
    return device == -1 && errno == EINVAL ? open(name.c_str(), flags) : device;
}
} // namespace

std::unique_ptr<DiskRecorder> vn_volumeRecorder(const std::string &folder)
{
    const auto *standard = std::ranges::find(standards, linesOfTelevision(folder), &Standard::lines);
    if (standard == std::end(standards)) {
        vn_printMessage(VN_SEVERITY_ERROR,
                        "%s/tvstd or VN_TVSTD must name the television standard: 525 or 625", folder.c_str());
        return nullptr;
    }
    const std::string name = deviceName(folder);
    const int device = openVolume(name);
    if (device == -1) {
        vn_printMessage(VN_SEVERITY_ERROR, "Can't open device %s: %s", name.c_str(), strerror(errno));
        return nullptr;
    }
    return std::make_unique<VolumeRecorder>(device, *standard);
}
