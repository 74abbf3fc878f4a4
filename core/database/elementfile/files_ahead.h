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

// Many small files that are read one after the other: all cores bring the next ones into memory, and ElementInput reads
// them there.
class FilesAhead
{
  public:
    struct File {
        std::string path; // with suffix
        const unsigned char *bytes = nullptr;
        size_t size = 0;
        struct stat status = {};
        std::unique_ptr<unsigned char[]> apart = nullptr;
    };

    // The first of these files, as many as there is room for: so many. What was fetched before is gone then
    size_t fetch(std::vector<std::string> paths);

    // By its place among them. Null: there is no such file, or it is so large that its reader uses all cores itself
    const File *file(size_t place) const;

  private:
    static constexpr size_t room = 32 << 20, large = 1 << 20;

    void read(File &file);

    std::unique_ptr<unsigned char[]> together; // the last ones are apart
    std::atomic<size_t> used = 0;
    std::vector<File> files;
};

// The stream of such a file. While it lives, bytesBehind(stream()) is what comes next in it; of other streams that is
// nothing. One at a time in each thread.
class FileInMemory
{
  public:
    explicit FileInMemory(const FilesAhead::File &file);
    ~FileInMemory();
    FileInMemory(const FileInMemory &) = delete;
    FileInMemory &operator=(const FileInMemory &) = delete;

    FILE *stream() const { return opened; } // null: without memory
    static std::span<const unsigned char> bytesBehind(FILE *stream);

  private:
    static thread_local const FileInMemory *current;

    const FilesAhead::File &file;
    FILE *opened;
    char buffer[4096]; // headers are short, and meshes are taken from `file`
};
