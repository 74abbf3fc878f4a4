#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>
#include <sys/stat.h>

#include <atomic>
#include <memory>
#include <span>
#include <string>
#include <vector>

// Reads many small files into memory on all cores, before ElementInput reads them one after the other.
class FilesAhead
{
  public:
    struct File {
        std::string path; // with suffix
        const unsigned char *bytes = nullptr;
        size_t size = 0;
        struct stat status = {};
        std::unique_ptr<unsigned char[]> ownBlock = nullptr;
    };

    // Reads as many of these files as there is room for, beginning with the first, and returns their number. Frees the
    // files fetched before
    size_t fetch(std::vector<std::string> paths);

    // By its place in `paths`. Null: no such file, or one so large that its reader uses all cores itself
    const File *file(size_t index) const;

  private:
    static constexpr size_t sharedSize = 32 << 20, largeFile = 1 << 20;

    void read(File &file);

    std::unique_ptr<unsigned char[]> sharedBlock; // the last files have blocks of their own
    std::atomic<size_t> used = 0;
    std::vector<File> files;
};

// Opens such a file as a stream. While an object of this class exists, bytesBehind(stream()) gives the bytes that come
// next in the file; for other streams it is empty. Each thread can have only one at a time.
class FileInMemory
{
  public:
    explicit FileInMemory(const FilesAhead::File &file);
    ~FileInMemory();
    FileInMemory(const FileInMemory &) = delete;
    FileInMemory &operator=(const FileInMemory &) = delete;

    FILE *stream() const { return opened; } // null: out of memory
    static std::span<const unsigned char> bytesBehind(FILE *stream);

  private:
    static thread_local const FileInMemory *current;

    const FilesAhead::File &file;
    FILE *opened;
    char buffer[4096]; // small, since headers are short and meshes are read directly from `file`
};
