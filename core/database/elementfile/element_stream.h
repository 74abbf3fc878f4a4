#pragma once

#include <stdio.h>

#include <memory>
#include <optional>
#include <string>

#include "core/database/elementfile/files_ahead.h"
#include "core/system/new_file.h"

struct VN_DbInfo;
struct VN_DbListNode;

// Where an element lies in the database's current chapter, or will lie; VN_dBWorkFname and VN_dBWorkFnameExt get the same
struct ElementPath {
    std::string base, full; // without and with suffix

    ElementPath(VN_DbInfo *db, int chapter, const VN_DbListNode *node);
};

// The file of an element, by its name without suffix. It is a file of its own, or the stream VN_pipe that all
// elements of a scene share, one behind the other, while VN_pipedFiles is set.

class ElementInput
{
  public:
    ElementInput(const char *name, const char *suffix);
    ~ElementInput();
    ElementInput(const ElementInput &) = delete;
    ElementInput &operator=(const ElementInput &) = delete;

    FILE *file() const { return stream; } // null when there is none

    // Whoever asks for this file next finds it in memory. Null: none
    static void expect(const FilesAhead::File *file) { expected = file; }

    // For readers that go on to the end of a file: it was met where it may be
    void endsHere() const
    {
        if (stream)
            clearerr(stream);
    }

  private:
    static constexpr size_t bufferSize = 1 << 16;

    static inline thread_local const FilesAhead::File *expected = nullptr;

    FILE *stream = nullptr, *own = nullptr;
    std::unique_ptr<char[]> buffer;
    std::optional<FileInMemory> memory;
};

class ElementOutput
{
  public:
    ElementOutput(const char *name, const char *suffix);

    FILE *file() const; // null when it can't be written there

    // Call it last: 1 when all is in the file, which now stands in place of an older one; else 0, and the older
    // one stays. `refused` is the writer's.
    int keep(bool refused);
    int keepOnDisk(); // for the description, by which the others are found

  private:
    std::optional<NewFile> own;
};
