/*
 * Defines ioctl, pread and pwrite in the test program, where they take the place of the C
 * library's. Each finds the path of its descriptor among the devices that exist now and calls that
 * device's function, or makes the system call itself if there is none.
 */
#include "tests/editor/devices/device_calls.h"

#include <stdarg.h>
#include <stdio.h>
#include <sys/syscall.h>
#include <unistd.h>

std::set<DeviceCalls *> &DeviceCalls::all()
{
    static std::set<DeviceCalls *> devices;
    return devices;
}

DeviceCalls::DeviceCalls()
{
    all().insert(this);
}

DeviceCalls::~DeviceCalls()
{
    all().erase(this);
}

static const DeviceCalls *deviceOf(int file)
{
    // Ordinary files come here too, so without devices the lookup ends before it reads a link.
    if (DeviceCalls::all().empty())
        return nullptr;
    char link[40], path[4096];
    snprintf(link, sizeof link, "/proc/self/fd/%d", file);
    const ssize_t size = readlink(link, path, sizeof path);
    // readlink adds no final zero and gives -1 on failure, so the size limits the comparison.
    for (const DeviceCalls *device : DeviceCalls::all())
        if (size > 0 && device->path == std::string(path, size_t(size)))
            return device;
    return nullptr;
}

extern "C" {

int ioctl(int file, unsigned long request, ...) noexcept
{
    va_list rest;
    va_start(rest, request);
    void *data = va_arg(rest, void *);
    va_end(rest);
    const DeviceCalls *device = deviceOf(file);
    return device && device->control ? device->control(request, data)
                                     : int(syscall(SYS_ioctl, file, request, data));
}

ssize_t pread(int file, void *data, size_t size, off_t offset)
{
    const DeviceCalls *device = deviceOf(file);
    return device && device->read ? device->read(data, size, offset)
                                  : syscall(SYS_pread64, file, data, size, offset);
}

ssize_t pwrite(int file, const void *data, size_t size, off_t offset)
{
    const DeviceCalls *device = deviceOf(file);
    return device && device->write ? device->write(data, size, offset)
                                   : syscall(SYS_pwrite64, file, data, size, offset);
}
}
