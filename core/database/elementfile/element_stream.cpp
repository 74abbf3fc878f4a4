/*
 * Finds the path of an element and opens its stream for reading or writing. Input comes from the
 * pipe if there is one, otherwise from memory announced by nextComesFrom, otherwise from the disk.
 * The pipe is left open for the next element, while a file opened here is closed here.
 */
#include "core/database/elementfile/element_stream.h"

#include <string>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/file_name.h"
#include "core/database/listnode.h"
#include "core/database/scenefile.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/read_file.h"

int32_t VN_pipedFiles;
FILE *VN_pipe;

ElementPath::ElementPath(VN_DbInfo *db, int chapter, const VN_DbListNode *node)
{
    const std::string suffix = std::string(".") + VN_edGetSuffixFromChapter(chapter);
    base = VN_diskPath(db->curChapPath + vn_folderInChapter(node) + node->fullName, suffix);
    full = base + suffix;
    // The global names have a fixed size, so a longer path is cut there, while base and full keep
    // it whole.
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", base.c_str());
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s", full.c_str());
}

static std::string pathOf(const char *name, const char *suffix)
{
    return std::string(name) + suffix;
}

ElementInput::ElementInput(const char *name, const char *suffix)
{
    if (VN_pipedFiles || !name) {
        stream = VN_pipedFiles ? VN_pipe : nullptr;
        return;
    }

    const std::string path = pathOf(name, suffix);
    if (expected && expected->path == path)
        stream = memory.emplace(*expected).stream();
    if (!stream)
        stream = ownFile = vn_openToRead(path.c_str());
    if (ownFile) { // reads a small file in one step
        buffer.reset(new char[bufferSize]);
        // The buffer must be set before the first read and must outlive the stream, which the
        // destructor closes before the members go.
        setvbuf(ownFile, buffer.get(), _IOFBF, bufferSize);
    }
}

ElementInput::~ElementInput()
{
    // Has to come before fclose, which ends the stream and its end-of-file mark. The pipe isn't
    // tested.
    if (ownFile || memory)
        vn_fileWasCut |= stream && feof(stream) != 0;
    if (ownFile)
        fclose(ownFile);
}

ElementOutput::ElementOutput(const char *name, const char *suffix)
{
    if (!VN_pipedFiles && name)
        ownFile.emplace(pathOf(name, suffix).c_str());
}

FILE *ElementOutput::file() const
{
    if (VN_pipedFiles)
        return VN_pipe;
    return ownFile ? ownFile->file() : nullptr;
}

bool ElementOutput::keep(bool refused)
{
    if (refused) {
        VN_error(VN_ERR_ERROR,
                 "An element has more points, keys or corners in a row than its file can hold.");
        return false;
    }
    return ownFile ? ownFile->keep() : !ferror(VN_pipe);
}

bool ElementOutput::keepOnDisk()
{
    return ownFile ? ownFile->keepOnDisk() : !ferror(VN_pipe);
}
