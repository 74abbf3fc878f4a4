/*
 * Sends single commands to a device through the system's generic SCSI interface, each with data in
 * one direction. send() and receive() differ only in that direction; request() does the work for
 * both and repeats a command that was turned away for a passing reason. open() must have succeeded
 * first.
 */
#include "platform/irix/scsi.h"

#include <errno.h>
#include <fcntl.h>
#include <scsi/sg.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <array>

#include "platform/irix/clock.h"

namespace irix
{

ScsiDevice::~ScsiDevice()
{
    if (descriptor != -1)
        close(descriptor);
}

bool ScsiDevice::open(const char *path)
{
    if (descriptor != -1)
        close(descriptor);
    descriptor = ::open(path, O_RDWR | O_CLOEXEC);
    return descriptor != -1;
}

bool ScsiDevice::send(std::span<const uint8_t> command, std::span<const uint8_t> data)
{
    return request(command, SG_DXFER_TO_DEV, const_cast<uint8_t *>(data.data()), data.size());
}

bool ScsiDevice::receive(std::span<const uint8_t> command, std::span<uint8_t> answer)
{
    return request(command, SG_DXFER_FROM_DEV, answer.data(), answer.size());
}

// Whether the device refused a command only to report that it was reset.
static bool tellsReset(std::span<const uint8_t> reason)
{
    // The report has two layouts, told apart by its first byte. Below 0x72 the cause is in the low
    // four bits of byte 2, from there on in byte 1: 0x70 with 6 in byte 2 tells of a reset. A
    // first byte of 0 means that there is no report.
    enum { ATTENTION = 6, SHORT_FORM = 0x72 };
    const int form = reason[0] & 0x7F;
    return form != 0 && (reason[form >= SHORT_FORM ? 1 : 2] & 15) == ATTENTION;
}

bool ScsiDevice::request(std::span<const uint8_t> command, int direction, void *data, size_t size)
{
    constexpr int attempts = 3, secondsBetween = 2;
    constexpr unsigned slowest = 3'000'000;                          // milliseconds: exposing film takes long
    enum { GOOD = 0, REFUSED = 0x02, BUSY = 0x08, RESERVED = 0x18 }; // status of the device
    enum { REACHED = 0, NOT_CONNECTED = 1 };                         // status of the bus

    for (int attempt = 0; attempt < attempts; ++attempt) {
        // Cleared for each attempt, so that tellsReset() can't read the report of an earlier one.
        std::array<uint8_t, 100> reason = {};
        sg_io_hdr_t request = {};
        request.interface_id = 'S';
        request.dxfer_direction = direction;
        request.cmdp = const_cast<uint8_t *>(command.data());
        request.cmd_len = uint8_t(command.size());
        request.dxferp = data;
        request.dxfer_len = unsigned(size);
        request.sbp = reason.data();
        request.mx_sb_len = uint8_t(reason.size());
        request.timeout = slowest;
        if (TEMP_FAILURE_RETRY(ioctl(descriptor, SG_IO, &request)) != 0)
            return false;
        if (request.host_status == NOT_CONNECTED)
            continue;
        if (request.host_status != REACHED)
            return false;
        if (request.status == REFUSED && tellsReset(reason))
            continue;
        // Only a busy or reserved device gets as far as the pause. A good status isn't enough: if
        // 3 of 8 bytes were left over, the call fails.
        if (request.status != BUSY && request.status != RESERVED)
            return request.status == GOOD && request.resid <= 0;
        pause(secondsBetween);
    }
    return false;
}

bool ScsiDevice::keepsData()
{
    enum { TAPE = 1 };
    constexpr std::array<uint8_t, 6> inquiry = {0x12, 0, 0, 0, 5, 0};
    constexpr std::array<uint8_t, 10> readCapacity = {0x25};
    std::array<uint8_t, 5> kind = {};
    std::array<uint8_t, 8> capacity = {};
    // The low five bits of the first byte are the kind of device. One that isn't a tape still
    // counts if it can tell its capacity, as disks do.
    return (receive(inquiry, kind) && (kind[0] & 0x1F) == TAPE) || receive(readCapacity, capacity);
}

} // namespace irix
