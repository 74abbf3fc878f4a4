#pragma once

#include <stdint.h>
#include <sys/types.h>

#include <functional>
#include <set>
#include <string>

// Devices that this machine lacks. The test program has the system's calls for them: those of other files go on to the system.
// A device has a file of its own, which is opened as the real one would be; the calls come by its name.
struct DeviceCalls {
    std::string path;                                                        // with symbolic links resolved
    std::function<int(unsigned long request, void *data)> control = nullptr; // as ioctl
    std::function<ssize_t(void *data, size_t size, int64_t place)> read = nullptr;
    std::function<ssize_t(const void *data, size_t size, int64_t place)> write = nullptr;

    DeviceCalls();
    ~DeviceCalls();
    DeviceCalls(const DeviceCalls &) = delete;

    static std::set<DeviceCalls *> &all();
};
