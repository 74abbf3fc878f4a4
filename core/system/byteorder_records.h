#pragma once

#include <stdio.h>

#include <algorithm>
#include <bit>

// For what byteorder.h has no function for: items whose numbers are all `width` bytes wide.
size_t vn_readNumbers(void *items, size_t width, size_t size, size_t count, FILE *file);
size_t vn_writeNumbers(const void *items, size_t width, size_t size, size_t count, FILE *file);

// Headers of binary files: records with numbers of several widths. A function converts each number of such a record
// between file order and host order, in both directions.

template <class Number>
void vn_convertByteOrder(Number &number)
{
    char *bytes = reinterpret_cast<char *>(&number);
    if (std::endian::native != std::endian::big)
        std::reverse(bytes, bytes + sizeof number);
}

// One record at a time: files have only one header.
template <class Record>
size_t vn_readRecords(Record *items, size_t size, size_t count, FILE *file, void (*convert)(Record *))
{
    const size_t nbRead = fread(items, size, count, file);
    if (size == sizeof(Record))
        std::for_each(items, items + nbRead, [convert](Record &record) { convert(&record); });

    return nbRead;
}

template <class Record>
size_t vn_writeRecords(const Record *items, size_t size, size_t count, FILE *file, void (*convert)(Record *))
{
    if (size != sizeof(Record))
        return fwrite(items, size, count, file);

    size_t nbDone = 0;
    for (; nbDone < count; ++nbDone) {
        Record record = items[nbDone];
        convert(&record);
        if (fwrite(&record, size, 1, file) != 1)
            break;
    }

    return nbDone;
}

#define DEFINE_RECORD_IO(Record, convert)                                                                    \
    size_t Record##_fread(Record *items, size_t size, size_t count, FILE *file)                              \
    {                                                                                                        \
        return vn_readRecords(items, size, count, file, convert);                                            \
    }                                                                                                        \
    size_t Record##_fwrite(const Record *items, size_t size, size_t count, FILE *file)                       \
    {                                                                                                        \
        return vn_writeRecords(items, size, count, file, convert);                                           \
    }
