#pragma once

#include <stdio.h>
#include <stdlib.h>

#include <string_view>

// Reads the lines of a text file, of any length, without their line ends.
//
//     LineReader lines(file);
//     std::string_view line;
//     while (lines.next(&line)) ...         // valid until the next call
class LineReader
{
  public:
    explicit LineReader(FILE *file) : file(file) {}
    ~LineReader() { free(buffer); }
    LineReader(const LineReader &) = delete;
    LineReader &operator=(const LineReader &) = delete;

    bool next(std::string_view *line)
    {
        const ssize_t length = getline(&buffer, &capacity, file);
        if (length <= 0)
            return false;

        *line = {buffer, size_t(length)};
        while (!line->empty() && (line->back() == '\n' || line->back() == '\r'))
            line->remove_suffix(1);
        return true;
    }

  private:
    FILE *file;
    char *buffer = nullptr;
    size_t capacity = 0;
};
