/*
 * Holds the picture in memory that an X server can read directly, if it accepts a file descriptor,
 * and in ordinary memory otherwise. resize maps the memory and tries to share it; a segment of 0
 * means that pixels must be sent. After a request to read the segment comes noteReading, and
 * before the next change of pixels finishReading, so that the server never reads a half-changed
 * picture.
 */
#include "platform/gl/shown_pixels.h"

#include <fcntl.h>
#include <stdlib.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <unistd.h>
#include <xcb/shm.h>
#include <xcb/xcb.h>

#include <new>

namespace gl
{

// Whether the display accepts shared memory as a file descriptor. Unlike memory numbers, this can't be mistaken for
// other memory if the display runs in another namespace.
static bool takesFiles(xcb_connection_t *server)
{
    sockaddr address = {};
    socklen_t length = sizeof address;
    const xcb_query_extension_reply_t *extension = xcb_get_extension_data(server, &xcb_shm_id);
    // Descriptors can be passed only through a Unix socket, which rules out connections over a
    // network.
    if (getsockname(xcb_get_file_descriptor(server), &address, &length) != 0 ||
        address.sa_family != AF_UNIX || !extension || !extension->present)
        return false;
    xcb_shm_query_version_reply_t *version =
        xcb_shm_query_version_reply(server, xcb_shm_query_version(server), nullptr);
    // Attaching by descriptor came with version 1.2 of the extension.
    const bool takes = version && (version->major_version > 1 || version->minor_version >= 2);
    free(version);
    return takes;
}

void ShownPixels::share(int file)
{
    // Sending closes the descriptor, so the server gets a duplicate and resize can still close its
    // own.
    const int own = takesFiles(server) ? fcntl(file, F_DUPFD_CLOEXEC, 0) : -1; // the connection closes it
    if (own < 0)
        return;
    segment = xcb_generate_id(server);
    xcb_generic_error_t *error =
        xcb_request_check(server, xcb_shm_attach_fd_checked(server, segment, own, 1));
    if (error)
        segment = 0;
    free(error);
}

void ShownPixels::resize(xcb_connection_t *display, size_t size)
{
    if (pixels && server == display && count == size)
        return;
    release();
    const auto map = [size](int flags, int file) {
        return mmap(nullptr, size * sizeof(uint32_t), PROT_READ | PROT_WRITE, flags, file, 0);
    };
    const int file = memfd_create("pixels", MFD_CLOEXEC);
    const bool isFile = file >= 0 && ftruncate(file, off_t(size * sizeof *pixels)) == 0;
    // Some sandboxes allow no file
    void *memory = isFile ? map(MAP_SHARED, file) : map(MAP_PRIVATE | MAP_ANONYMOUS, -1);
    if (memory != MAP_FAILED) {
        server = display;
        pixels = static_cast<uint32_t *>(memory);
        count = size;
        if (isFile)
            share(file);
    }
    // The mapping stays valid after its descriptor is closed.
    if (file >= 0)
        close(file);
    // release has set the pointer to null, so null here means that mapping failed.
    if (!pixels)
        throw std::bad_alloc();
}

void ShownPixels::noteReading()
{
    // The server handles the requests of a connection in order, so the reply to this cheap
    // question shows that the reading requested before it is done.
    if (segment && !answer)
        answer = xcb_get_input_focus(server).sequence;
}

void ShownPixels::finishReading()
{
    if (answer)
        free(xcb_get_input_focus_reply(server, {answer}, nullptr));
    answer = 0;
}

void ShownPixels::release()
{
    if (!pixels)
        return;
    finishReading();
    if (segment)
        xcb_shm_detach(server, segment);
    munmap(pixels, count * sizeof *pixels);
    pixels = nullptr;
    segment = 0;
}

} // namespace gl
