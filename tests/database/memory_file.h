#pragma once

#include <stdio.h>
#include <stdlib.h>

#include <string>

// Files in memory, as bytes.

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
    // An empty buffer can't be opened.
    FILE *file = bytes.empty() ? fopen("/dev/null", "rb")
                               : fmemopen(const_cast<char *>(bytes.data()), bytes.size(), "rb");
    struct Close {
        FILE *file;
        ~Close() { fclose(file); }
    } close{file};
    return read(file);
}
