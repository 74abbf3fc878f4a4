#pragma once

#include <atomic>
#include <vector>

#include "core/database/elementfile/records.h"
#include "core/system/parallel.h"

// Many records of the same size that come next in a file, to be read by all cores at once. Works only if the file
// allows random access and is as long as the number of records requires.
class FileRows
{
  public:
    FileRows() = default;                                         // no records
    FileRows(const BinaryReader &in, int64_t count, size_t size); // size: the least one, if sizes differ

    bool areThere() const { return file >= 0; }
    bool readAt(int64_t offset, unsigned char *bytes, size_t size) const;

    // Calls visit(bytes, i) for each record, on any thread. False: the file can't be read
    template <class Visit>
    bool read(Visit visit) const
    {
        constexpr int64_t batchSize = 8192;
        std::atomic<bool> isRead = true;
        VN_parallelFor(count, batchSize, [&](int64_t first, int64_t last) {
            std::vector<unsigned char> bytes(size_t(last - first) * size);
            if (!readAt(start + first * int64_t(size), bytes.data(), bytes.size())) {
                isRead = false;
                return;
            }
            for (int64_t i = first; i < last; ++i)
                visit(static_cast<const unsigned char *>(bytes.data()) + size_t(i - first) * size, i);
        });
        return isRead;
    }

    // Moves the reader behind the records
    void skip(BinaryReader &in) const { skipTo(in, start + count * int64_t(size)); }
    void skipTo(BinaryReader &in, int64_t offset) const;

    int64_t start = 0, fileSize = 0;

  private:
    int file = -1;
    int64_t count = 0;
    size_t size = 0;
};
