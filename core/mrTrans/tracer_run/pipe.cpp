/*
 * Pipes that close themselves, and reads from them that a flag can interrupt. An end is -1 once it
 * is closed or handed over, so closing it again does nothing and the destructor can run after any
 * partial setup. A reader only borrows its descriptor, so the pipe must outlive it.
 */
#include "core/mrTrans/tracer_run/pipe.h"

#include <errno.h>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <utility>

static void closeEnd(int &end)
{
    if (end >= 0)
        close(std::exchange(end, -1));
}

// Moves an end of a pipe to a descriptor above the standard streams. A host may have closed these, and the program gets
// its ends under their numbers.
static void moveAboveStandardStreams(int &end)
{
    if (end > STDERR_FILENO)
        return;

    // Takes the lowest free descriptor from 3 up. If there is none, the end becomes -1 and make()
    // returns false.
    const int higher = fcntl(end, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
    closeEnd(end);
    end = higher;
}

bool Pipe::make()
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return false;

    readEnd = ends[0];
    writeEnd = ends[1];
    moveAboveStandardStreams(readEnd);
    moveAboveStandardStreams(writeEnd);
    return readEnd >= 0 && writeEnd >= 0;
}

Pipe::~Pipe()
{
    closeReadEnd();
    closeWriteEnd();
}

void Pipe::closeReadEnd()
{
    closeEnd(readEnd);
}

void Pipe::closeWriteEnd()
{
    closeEnd(writeEnd);
}

int Pipe::releaseWriteEnd()
{
    return std::exchange(writeEnd, -1);
}

size_t PipeReader::readSome(void *to, size_t size)
{
    pollfd request = {descriptor, POLLIN, 0};
    while (!stop) {
        // Waits at most 100 ms at a time, so that a change of the flag is noticed even while the
        // program writes nothing.
        const int ready = poll(&request, 1, 100);
        if (ready == 0 || (ready < 0 && errno == EINTR))
            continue;
        const ssize_t nbRead = ready < 0 ? -1 : TEMP_FAILURE_RETRY(read(descriptor, to, size));
        return nbRead < 0 ? 0 : size_t(nbRead);
    }
    return 0;
}

bool PipeReader::readAll(void *to, size_t size)
{
    char *next = static_cast<char *>(to);
    while (size > 0) {
        const size_t nbRead = readSome(next, size);
        if (nbRead == 0)
            return false;
        next += nbRead;
        size -= nbRead;
    }
    return true;
}
