/*
 * Captures pictures through the Video4Linux interface and converts them to RGB words. open() lets
 * start() agree on a format, map the driver's buffers and start the transfer. From then on the
 * buffers circulate: the driver fills those in its queue, take() removes the filled ones, reads
 * the newest and queues them all again. If a step of start() fails, close() undoes whatever was
 * done before it.
 */
#include "platform/irix/video.h"

#include <errno.h>
#include <fcntl.h>
#include <linux/videodev2.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

namespace irix
{

static bool ask(int device, unsigned long request, void *data)
{
    return TEMP_FAILURE_RETRY(ioctl(device, request, data)) == 0;
}

// Type and memory must be set in each request about a buffer. When a filled one is fetched, the
// driver replaces the number by that of the buffer it hands over.
static v4l2_buffer bufferOf(unsigned number)
{
    v4l2_buffer buffer = {};
    buffer.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    buffer.memory = V4L2_MEMORY_MMAP;
    buffer.index = number;
    return buffer;
}

bool VideoInput::open(const char *path)
{
    close();
    descriptor = ::open(path, O_RDWR | O_NONBLOCK | O_CLOEXEC);
    if (descriptor == -1 || start())
        return isOpen();
    // Cleaning up may change errno, which the caller reads to learn why opening failed.
    const int reason = errno;
    close();
    errno = reason;
    return false;
}

// May be called in any state, also after a start() that stopped halfway, since only buffers that
// were mapped are in the list.
void VideoInput::close()
{
    for (const Buffer &buffer : buffers)
        munmap(buffer.bytes, buffer.size);
    buffers.clear();
    if (isOpen())
        ::close(std::exchange(descriptor, -1)); // closing ends the transfer
}

// Requests YUYV, in which two pixels share their colour, since all boards have it. The size stays as the board has it.
bool VideoInput::start()
{
    v4l2_format format = {};
    format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    if (!ask(descriptor, VIDIOC_G_FMT, &format))
        return false;
    v4l2_pix_format &pixels = format.fmt.pix;
    pixels.pixelformat = V4L2_PIX_FMT_YUYV;
    pixels.field = V4L2_FIELD_ANY;
    // With 0 the driver chooses the length of a line itself.
    pixels.bytesperline = 0;
    if (!ask(descriptor, VIDIOC_S_FMT, &format))
        return false;
    // The driver may answer with other values than requested instead of failing, so they are
    // checked. Two pixels take four bytes, hence a line of 720 needs at least 1440. The upper
    // limits keep the products of these sizes small enough for the later arithmetic.
    constexpr unsigned largest = 8192;
    if (pixels.pixelformat != V4L2_PIX_FMT_YUYV || pixels.width < 2 || pixels.height < 1 ||
        pixels.width > largest || pixels.height > largest || pixels.bytesperline < pixels.width * 2 ||
        pixels.bytesperline > largest * 8) {
        errno = ENOTSUP;
        return false;
    }
    // take() reads pixels in pairs, so an odd last column is dropped: 721 becomes 720.
    columns = int(pixels.width) & ~1;
    rows = int(pixels.height);
    lineBytes = int(pixels.bytesperline);

    v4l2_requestbuffers request = {};
    request.count = 4;
    request.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    request.memory = V4L2_MEMORY_MMAP;
    if (!ask(descriptor, VIDIOC_REQBUFS, &request))
        return false;
    // The driver may have changed the count to the number of buffers it really made.
    for (unsigned i = 0; i < request.count; ++i) {
        v4l2_buffer buffer = bufferOf(i);
        if (!ask(descriptor, VIDIOC_QUERYBUF, &buffer))
            return false;
        void *shared = mmap(nullptr, buffer.length, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor,
                            off_t(buffer.m.offset));
        if (shared == MAP_FAILED)
            return false;
        // Listed before it is queued, so that close() also unmaps it if queueing fails.
        buffers.push_back({static_cast<uint8_t *>(shared), buffer.length});
        if (!ask(descriptor, VIDIOC_QBUF, &buffer))
            return false;
    }
    int type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    return ask(descriptor, VIDIOC_STREAMON, &type);
}

// Converts digital video colours (ITU-R BT.601), by the usual factors in 1/256
static uint32_t pixel(int luma, int cb, int cr)
{
    // Black is 16 and white 235: 219 * 298 = 65262, which limited() rounds to 255. `cb` and `cr`
    // are centred on 0. Strong colours leave the range, as red with luma 81, cb -38 and cr 112,
    // whose blue comes out as -1 and is raised to 0.
    luma = std::max(luma - 16, 0) * 298;
    const auto limited = [](int value) { return uint32_t(std::clamp((value + 128) >> 8, 0, 255)); };
    return limited(luma + 409 * cr) | limited(luma - 100 * cb - 208 * cr) << 8 |
           limited(luma + 516 * cb) << 16 | 0xFF000000;
}

bool VideoInput::take(std::vector<uint32_t> *pixels)
{
    // Only the newest picture is used; older ones go back to the driver.
    v4l2_buffer newest = bufferOf(0), next = newest;
    bool hasPicture = false;
    // One round for each buffer at most, so a fast camera can't hold the caller here. The device
    // was opened as non-blocking, so fetching fails at once when no further picture is ready.
    // After close() there are no buffers, and the device isn't asked at all.
    for (size_t i = 0; i < buffers.size(); ++i) {
        if (!ask(descriptor, VIDIOC_DQBUF, &next)) {
            if (errno == ENODEV) {
                close();
                return false;
            }
            break;
        }
        if (hasPicture)
            ask(descriptor, VIDIOC_QBUF, &newest);
        newest = next;
        hasPicture = true;
    }
    const size_t size = size_t(lineBytes) * size_t(rows);
    // A picture that is damaged or too short is skipped, and `pixels` keeps its former content.
    const bool isWhole = hasPicture && newest.index < buffers.size() && buffers[newest.index].size >= size &&
                         newest.bytesused >= size && !(newest.flags & V4L2_BUF_FLAG_ERROR);
    if (isWhole) {
        pixels->clear();
        pixels->reserve(size_t(columns) * size_t(rows));
        for (int y = 0; y < rows; ++y) {
            // Lines may be longer than their pixels need, so each start is computed from
            // `lineBytes`. The four bytes are luma, cb, luma, cr.
            const uint8_t *pair = buffers[newest.index].bytes + size_t(y) * size_t(lineBytes);
            for (int x = 0; x < columns; x += 2, pair += 4)
                for (const int luma : {pair[0], pair[2]})
                    pixels->push_back(pixel(luma, pair[1] - 128, pair[3] - 128));
        }
    }
    // Only now, after the last read, since the driver may overwrite a queued buffer. Damaged
    // pictures go back too, or the driver would run out of buffers.
    if (hasPicture)
        ask(descriptor, VIDIOC_QBUF, &newest);
    return isWhole;
}

} // namespace irix
