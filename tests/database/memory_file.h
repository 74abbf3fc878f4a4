#pragma once

#include <gtest/gtest.h>
#include <stddef.h>
#include <stdio.h>
#include <stdlib.h>
#include <sys/mman.h>
#include <unistd.h>

#include <string>

#include "core/database/scenefile.h"

// Files in memory, as strings of bytes.

template <class Write>
std::string bytesOf(Write write)
{
    char *data = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&data, &size);
    write(file);
    fclose(file);
    std::string bytes(data, size);
    free(data);
    return bytes;
}

template <class Read>
auto readFrom(const std::string &bytes, Read read)
{
    // The stream needs a descriptor, since large files are read through it.
    const int descriptor = memfd_create("bytes", MFD_CLOEXEC);
    EXPECT_EQ(write(descriptor, bytes.data(), bytes.size()), ssize_t(bytes.size()));
    lseek(descriptor, 0, SEEK_SET);
    FILE *file = fdopen(descriptor, "rb");
    struct Close {
        FILE *file;
        ~Close() { fclose(file); }
    } close{file};
    return read(file);
}

// Makes `file` the common stream, from which functions that open a file by its name then read.
template <class Use>
void piped(FILE *file, Use use)
{
    VN_pipedFiles = 1;
    VN_pipe = file;
    use();
    VN_pipedFiles = 0;
    VN_pipe = nullptr;
}

template <class Write>
std::string pipedBytes(Write write)
{
    return bytesOf([&](FILE *file) { piped(file, [&] { EXPECT_TRUE(write()); }); });
}
