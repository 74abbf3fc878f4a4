#pragma once

#include <stdio.h>

#include <memory>
#include <optional>
#include <string>

#include "core/database/elementfile/files_ahead.h"
#include "core/system/new_file.h"

struct VN_DbInfo;
struct VN_DbListNode;

// The path of an element in the database's current chapter; also written to VN_dBWorkFname and VN_dBWorkFnameExt
struct ElementPath {
    std::string base, full; // without and with suffix

    ElementPath(VN_DbInfo *db, int chapter, const VN_DbListNode *node);
};

// Opens the file of an element, by its name without suffix. While VN_pipedFiles is set, it gives the stream VN_pipe
// instead, which contains all elements of a scene one after the other.

class ElementInput
{
  public:
    ElementInput(const char *name, const char *suffix);
    ~ElementInput();
    ElementInput(const ElementInput &) = delete;
    ElementInput &operator=(const ElementInput &) = delete;

    FILE *file() const { return stream; } // null: there is no such file

    // The next ElementInput for this file reads it from memory. Null: none
    static void nextComesFrom(const FilesAhead::File *file) { expected = file; }

    // For readers that reach the end of the file where that is allowed: the file doesn't count as cut
    void endsHere() const
    {
        if (stream)
            clearerr(stream);
    }

  private:
    static constexpr size_t bufferSize = 1 << 16;

    static inline thread_local const FilesAhead::File *expected = nullptr;

    FILE *stream = nullptr, *ownFile = nullptr;
    std::unique_ptr<char[]> buffer;
    std::optional<FileInMemory> memory;
};

class ElementOutput
{
  public:
    ElementOutput(const char *name, const char *suffix);

    FILE *file() const; // null: it can't be written there

    // Call it last. True: the file is complete, and has replaced an older one. False: failed, and the older file stays.
    // refused: the writer has failed.
    bool keep(bool refused = false);
    bool keepOnDisk(); // for the description, which names the other files: waits for the disk

  private:
    std::optional<NewFile> ownFile;
};
