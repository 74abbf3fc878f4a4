#pragma once

#include <stdint.h>

#include <span>

namespace irix
{

// A SCSI device without a driver in the system (/dev/sg0 ...), to which programs send commands themselves. Each call
// waits until the device has finished, and tries again for a while if the device is busy.
class ScsiDevice
{
  public:
    ScsiDevice() = default;
    ~ScsiDevice();
    ScsiDevice(const ScsiDevice &) = delete;
    ScsiDevice &operator=(const ScsiDevice &) = delete;

    bool open(const char *path); // false: see errno

    // Return false if the device refuses the command or can't be reached
    bool send(std::span<const uint8_t> command, std::span<const uint8_t> data);
    // Also false if the answer is too short
    bool receive(std::span<const uint8_t> command, std::span<uint8_t> answer);

    // Whether the device answers as a disk or a tape. Such devices must not get the commands of other devices: they
    // would take one of them for a command to format
    bool keepsData();

  private:
    bool request(std::span<const uint8_t> command, int direction, void *data, size_t size);

    int descriptor = -1;
};

} // namespace irix
