/*
 * Reads records by their position in the file, without moving the reader's stream. The constructor
 * sets the descriptor last, after all conditions are met, so areThere is false if one of them
 * fails.
 */
#include "core/database/elementfile/file_rows.h"

#include <sys/stat.h>
#include <unistd.h>

FileRows::FileRows(const BinaryReader &in, int64_t count, size_t size)
{
    struct stat status;
    const int descriptor = fileno(in.file);
    if (in.ended || count <= 0 || count > INT32_MAX || descriptor < 0 || fstat(descriptor, &status) != 0 ||
        !S_ISREG(status.st_mode))
        return;

    start = ftello(in.file);
    fileSize = status.st_size;
    if (start < 0 || start + count * int64_t(size) > fileSize)
        return;
    file = descriptor;
    this->count = count;
    this->size = size;
}

bool FileRows::readAt(int64_t offset, unsigned char *bytes, size_t wanted) const
{
    while (wanted > 0) {
        // pread gets its own offset, so threads can share the descriptor. It may return fewer
        // bytes than wanted, hence the loop.
        const ssize_t nbRead = pread(file, bytes, wanted, offset);
        if (nbRead <= 0)
            return false;
        offset += nbRead;
        bytes += nbRead;
        wanted -= size_t(nbRead);
    }
    return true;
}

void FileRows::skipTo(BinaryReader &in, int64_t offset) const
{
    in.ended |= fseeko(in.file, offset, SEEK_SET) != 0;
}
