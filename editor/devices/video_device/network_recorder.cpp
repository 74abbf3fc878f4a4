// A disk recorder on the network: frames are files with numbers as names, in the directory where its host receives
// files.

#include <errno.h>
#include <fcntl.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "core/picture/picture.h"
#include "core/system/child_process.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary.h"
#include "editor/devices/video_device/disk_recorder.h"
#include "platform/irix/clock.h"

namespace
{
// Pictures pass through a single local file, frame(): prepare() writes it and record() sends it,
// while grab() fetches and reads it. So prepare() has to come before record(), and a grab() in
// between would replace the prepared picture. After giveUp(), prepare() and copy() fail at once.
class NetworkRecorder : public DiskRecorder
{
  public:
    // A constructor can't return false, so a failure is kept in isLost, which the later calls look
    // at.
    explicit NetworkRecorder(const vn_RecorderJob &job) : host(job.host), digits(job.hasLongNumbers ? 8 : 4)
    {
        if (!folder.makeFolder(VN_temporaryDirectory()))
            giveUp("No temporary file can be made");
        else if (!isHostName(host))
            giveUp("This can't be the name of a host");
    }

    bool prepare(VN_Picture *picture, bool alphaKey) override
    {
        if (isLost)
            return false;
        if (VN_pictureWriteYuv(frame().c_str(), picture, alphaKey))
            return true;
        VN_displayStatusError("The frame can't be written for the recorder");
        return false;
    }

    bool record(int location) override { return copy(frame(), remote(location)); }

    bool grab(int location, VN_Picture *picture) override
    {
        // Two bytes for each pixel, so 699840 bytes. A shorter file is a frame that didn't arrive
        // completely.
        constexpr uintmax_t smallest = 720 * 486 * 2;
        std::error_code absent;
        std::filesystem::remove(frame(), absent); // or a failed copy would leave the frame before
        if (!copy(remote(location), frame()))
            return false;
        const uintmax_t size = std::filesystem::file_size(frame(), absent);
        // The error has to be tested too: file_size() then returns the largest number, which would
        // pass as a size.
        if (!absent && size >= smallest && VN_pictureReadYuv(frame().c_str(), picture))
            return true;
        vn_printMessage(VN_SEVERITY_ERROR, "%s isn't a complete frame", remote(location).c_str());
        return false;
    }

  private:
    // Returns whether the text is a valid host name, and not an option of rcp or a path.
    static bool isHostName(const std::string &text)
    {
        // The empty text is refused first, as all_of() would accept it. "user@host-1" passes; "-r"
        // and "a/b" don't.
        return !text.empty() && text[0] != '-' && std::ranges::all_of(text, [](char c) {
            return isalnum(static_cast<unsigned char>(c)) || strchr("-._@", c);
        });
    }

    bool giveUp(const char *reason)
    {
        VN_displayStatusError(reason);
        isLost = true;
        return false;
    }

    std::string frame() const { return folder.path() + "/frame.yuv"; }

    std::string remote(int location) const
    {
        char name[32];
        // Zeros fill the number up to `digits`: location 12 is ":0012.yuv", or ":00000012.yuv"
        // with long numbers.
        snprintf(name, sizeof name, ":%0*d.yuv", digits, location);
        return host + name;
    }

    bool copy(const std::string &from, const std::string &to)
    {
        if (isLost)
            return false;
        // Declared before `program` and so destroyed after it: if the user stops, the program ends
        // before its output file is given up.
        Temporary output;
        const int noInput = open("/dev/null", O_RDONLY | O_CLOEXEC);
        const char *const arguments[] = {"rcp", from.c_str(), to.c_str(), nullptr};
        ChildProcess program;
        const bool started = noInput != -1 && output.makeFile(VN_temporaryDirectory()) &&
                             program.start(arguments, {{noInput, 0}, {output.file(), 1}, {output.file(), 2}});
        // Kept here because close() may change errno before the message is made.
        const int reason = errno;
        if (noInput != -1)
            close(noInput);
        if (!started)
            return giveUp((std::string("The program rcp can't be started: ") + strerror(reason)).c_str());

        // Asks again and again instead of waiting, so that the user can stop a long copy. The
        // pause leaves the processor to others.
        while (program.isRunning()) {
            if (isStopped())
                return false; // the program is ended with its object
            irix::pause(/*seconds=*/0.02);
        }
        const bool copied = program.wait() == 0;
        // Read only after the program has ended, when its output is complete, and shown even if
        // the copy succeeded.
        showOutput(output.file());
        if (!copied)
            vn_printMessage(VN_SEVERITY_ERROR, "%s couldn't be copied to %s", from.c_str(), to.c_str());
        return copied;
    }

    // Shows the user what the program has written.
    static void showOutput(int file)
    {
        char text[2000];
        // Reads from place 0, since the program wrote through the same open file and moved its
        // position to the end. One byte stays free for the final zero.
        const ssize_t size = pread(file, text, sizeof text - 1, 0);
        // A failed read gives -1, which counts as no text.
        text[std::max<ssize_t>(size, 0)] = 0;
        char *rest = text;
        // `rest` already points to the text, so strtok_r() can start as if it were continuing.
        // Empty lines are skipped.
        while (const char *line = strtok_r(nullptr, "\n", &rest)) {
            vn_printMessage(VN_SEVERITY_ERROR, "%.80s", line);
            VN_pause(/*seconds=*/2);
        }
    }

    const std::string host;
    const int digits;
    Temporary folder;
};
} // namespace

std::unique_ptr<DiskRecorder> vn_networkRecorder(const vn_RecorderJob &job)
{
    return std::make_unique<NetworkRecorder>(job);
}
