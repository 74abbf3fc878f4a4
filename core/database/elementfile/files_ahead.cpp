/*
 * Reads many small files into memory at once and lets each be used as a stream. fetch drops the
 * previous files and fills one shared block, from which each file gets its own range. FileInMemory
 * opens such a file with fmemopen and registers itself for its thread, so that bytesBehind can
 * find the bytes that belong to a stream.
 */
#include "core/database/elementfile/files_ahead.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>

#include "core/system/parallel.h"
#include "core/system/read_file.h"

thread_local const FileInMemory *FileInMemory::current;

static bool readWhole(int file, unsigned char *bytes, size_t size)
{
    while (size > 0) {
        const ssize_t nbRead = read(file, bytes, size);
        if (nbRead <= 0)
            return false;
        bytes += nbRead;
        size -= size_t(nbRead);
    }
    return true;
}

void FilesAhead::read(File &file)
{
    const int opened = vn_openRegularFile(file.path.c_str());
    if (opened < 0)
        return;

    struct stat status;
    if (fstat(opened, &status) == 0 && status.st_size > 0 && size_t(status.st_size) < largeFile) {
        file.size = size_t(status.st_size);
        file.status = status;
        // Reserves a range that no other thread gets. A file that crosses the end of the block
        // gets a block of its own, and as used has then passed sharedSize, no further files are
        // started.
        const size_t offset = used.fetch_add(file.size);
        if (offset + file.size > sharedSize)
            file.ownBlock = std::make_unique_for_overwrite<unsigned char[]>(file.size);
        unsigned char *bytes = file.ownBlock ? file.ownBlock.get() : &sharedBlock[offset];
        // Set only after the whole file was read, as file() takes null to mean that it isn't
        // available.
        if (readWhole(opened, bytes, file.size))
            file.bytes = bytes;
    }
    close(opened);
}

size_t FilesAhead::fetch(std::vector<std::string> paths)
{
    if (!sharedBlock)
        sharedBlock = std::make_unique_for_overwrite<unsigned char[]>(sharedSize);
    files.clear();
    for (std::string &path : paths)
        files.push_back({std::move(path)});

    // Each thread takes the next file until the room is full, so that the files read are always the first ones.
    constexpr int64_t mostThreads = 256;
    std::atomic<size_t> next = 0;
    used = 0;
    VN_parallelFor(mostThreads, /*batchSize=*/1, [&](int64_t, int64_t) {
        while (used < sharedSize) {
            const size_t number = next++;
            if (number >= files.size())
                return;
            read(files[number]);
        }
    });
    // Threads take a number before they compare it, so next can exceed the number of files. Files
    // that no thread took are removed, and the result tells how many were tried.
    files.resize(std::min<size_t>(next, files.size()));
    return files.size();
}

const FilesAhead::File *FilesAhead::file(size_t index) const
{
    return index < files.size() && files[index].bytes ? &files[index] : nullptr;
}

FileInMemory::FileInMemory(const FilesAhead::File &source)
    : file(source), opened(fmemopen(const_cast<unsigned char *>(source.bytes), source.size, "rb"))
{
    if (opened)
        setvbuf(opened, buffer, _IOFBF, sizeof buffer);
    // There is one current file for each thread, so a second object would hide the first.
    current = this;
}

FileInMemory::~FileInMemory()
{
    current = nullptr;
    if (opened)
        fclose(opened);
}

std::span<const unsigned char> FileInMemory::bytesBehind(FILE *stream)
{
    if (!current || current->opened != stream)
        return {};
    // ftello gives the position the reader has reached, not how far the buffer was filled.
    const off_t offset = ftello(stream);
    if (offset < 0 || size_t(offset) > current->file.size)
        return {};
    return {current->file.bytes + offset, current->file.size - size_t(offset)};
}
