#include "core/database/elementfile/files_ahead.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>

#include "core/system/parallel.h"

thread_local const FileInMemory *FileInMemory::current;

static bool readWhole(int file, unsigned char *bytes, size_t size)
{
    while (size > 0) {
        const ssize_t got = read(file, bytes, size);
        if (got <= 0)
            return false;
        bytes += got;
        size -= size_t(got);
    }
    return true;
}

size_t FilesAhead::fetch(std::vector<std::string> paths)
{
    if (!bytes)
        bytes = std::make_unique_for_overwrite<unsigned char[]>(room);
    files.clear();
    for (std::string &path : paths)
        files.push_back({std::move(path), nullptr, 0, 0});

    std::atomic<size_t> used = 0, end = files.size();
    VN_parallelFor(int64_t(files.size()), 4, [&](int64_t first, int64_t last) {
        for (size_t i = size_t(first); i < size_t(last) && i < end; ++i) {
            File &file = files[i];
            const int opened = open(file.path.c_str(), O_RDONLY | O_CLOEXEC);
            struct stat status;
            if (opened >= 0 && fstat(opened, &status) == 0 && S_ISREG(status.st_mode) && status.st_size > 0 &&
                size_t(status.st_size) < large) {
                file.size = size_t(status.st_size);
                file.time = status.st_mtime;
                const size_t place = used.fetch_add(file.size);
                if (place + file.size > room) { // those behind it wait for the next time, too
                    for (size_t now = end; i < now && !end.compare_exchange_weak(now, i);) {
                    }
                } else if (readWhole(opened, &bytes[place], file.size)) {
                    file.bytes = &bytes[place];
                }
            }
            if (opened >= 0)
                close(opened);
        }
    });
    files.resize(std::max<size_t>(end, std::min<size_t>(files.size(), 1))); // the first may have come late
    return files.size();
}

const FilesAhead::File *FilesAhead::file(size_t place) const
{
    return place < files.size() && files[place].bytes ? &files[place] : nullptr;
}

FileInMemory::FileInMemory(const FilesAhead::File &source)
    : file(source), opened(fmemopen(const_cast<unsigned char *>(source.bytes), source.size, "rb"))
{
    if (opened)
        setvbuf(opened, buffer, _IOFBF, sizeof buffer);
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
    const off_t place = ftello(stream);
    if (place < 0 || size_t(place) > current->file.size)
        return {};
    return {current->file.bytes + place, current->file.size - size_t(place)};
}
