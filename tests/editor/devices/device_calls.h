#pragma once

#include <stdint.h>
#include <sys/types.h>

#include <functional>
#include <set>
#include <string>

// Simulates devices. The test program replaces the system's calls for them; calls for other files are passed on. Each
// device has a file, which is opened like the real one and by which its calls are recognized.
struct DeviceCalls {
    std::string path;                                                        // with symbolic links resolved
    std::function<int(unsigned long request, void *data)> control = nullptr; // as ioctl
    std::function<ssize_t(void *data, size_t size, int64_t offset)> read = nullptr;
    std::function<ssize_t(const void *data, size_t size, int64_t offset)> write = nullptr;

    DeviceCalls();
    ~DeviceCalls();
    DeviceCalls(const DeviceCalls &) = delete;

    static std::set<DeviceCalls *> &all();
};
