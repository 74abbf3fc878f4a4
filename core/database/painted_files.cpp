/*
 * Remembers pictures under their real paths when they are noted, and later tells whether somebody
 * else has changed their content.
 */
#include "core/database/painted_files.h"

#include <filesystem>

#include "core/database/known_files.h"
#include "core/system/read_file.h"

static vn_KnownFiles known;

// The path without links, since one file may be reached by several paths.
static std::string realPath(const std::string &file)
{
    // Resolving fails, for example, if the file doesn't exist yet; then the path is used as given.
    std::error_code none;
    const std::filesystem::path path = std::filesystem::canonical(file, none);
    return none ? file : path.string();
}

void vn_notePictureFile(const std::string &file)
{
    const std::string path = realPath(file);
    known.add(path);
    known.addContent(path);
}

std::string vn_savedMeanwhile(const std::string &file)
{
    const std::string path = realPath(file);
    std::string bytes;
    // The bytes are compared last, so a file saved again with the same content causes no message.
    const bool isReplaced = known.knowsContent(path) && known.isSavedByOthers(path) &&
                            vn_readFile(path, &bytes) && !known.hadContent(path, bytes);
    return isReplaced ? vn_whoSaved(path) + ", after you loaded it." : "";
}
