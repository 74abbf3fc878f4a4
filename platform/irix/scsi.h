#pragma once

#include <stdint.h>

#include <span>

namespace irix
{

// A device on the SCSI bus that the system has no driver for (/dev/sg0 ...): programs send it its commands themselves. Each
// waits until the device has done it, and comes again for a while when that is busy.
class ScsiDevice
{
  public:
    ScsiDevice() = default;
    ~ScsiDevice();
    ScsiDevice(const ScsiDevice &) = delete;
    ScsiDevice &operator=(const ScsiDevice &) = delete;

    bool open(const char *path); // false: errno says why

    // False: the device refuses, or can't be reached
    bool send(std::span<const uint8_t> command, std::span<const uint8_t> data);
    bool receive(std::span<const uint8_t> command,
                 std::span<uint8_t> answer); // false also for a shorter answer

    // It answers as a disk or a tape does. Those take the commands of other devices for their own, and one of them formats
    bool keepsData();

  private:
    bool request(std::span<const uint8_t> command, int direction, void *data, size_t size);

    int descriptor = -1;
};

} // namespace irix
