#include "core/matter/own_picture.h"

#include <string.h>
#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <vector>

#include "core/database/dbdir.h"
#include "core/matter/picture_path.h"
#include "core/picture/load_picture.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"

namespace fs = std::filesystem;

namespace
{
struct Dispose {
    void operator()(VN_PictureRGBA *picture) const { VN_pictureDisposeRGBA(&picture); }
};
using Picture = std::unique_ptr<VN_PictureRGBA, Dispose>;

// The parts of a file name: "wave.7.png" is "wave", ".7" and ".png"
struct NameParts {
    std::string stem, number, suffix;

    std::string path() const { return stem + number + suffix; }
};
} // namespace

static NameParts partsOf(const std::string &path, bool isNumbered)
{
    const size_t dot = std::min(path.rfind('.'), path.size());
    NameParts parts = {path.substr(0, dot), "", path.substr(dot)};
    const size_t number = parts.stem.rfind('.');
    if (isNumbered && number < parts.stem.size() - 1 &&
        parts.stem.find_first_not_of("0123456789", number + 1) == std::string::npos) {
        parts.number = parts.stem.substr(number);
        parts.stem.resize(number);
    }
    return parts;
}

namespace
{
enum Kind { OWN, FOREIGN, UNKNOWN };
}

// The names of own pictures have no suffix, so a file in another format may have the same name.
static Kind kindOf(const std::string &path)
{
    VN_ImageInit();
    std::error_code ignored;
    if (!fs::is_regular_file(path, ignored))
        return OWN;
    const VN_ImageFileFormat *format = VN_ImageFileFormat::whichFormat(path.c_str(), /*name=*/nullptr);
    if (!format)
        return fs::exists(path + ".pic", ignored) ? OWN : UNKNOWN;
    return strcasecmp(format->name, "vantor") == 0 ? OWN : FOREIGN;
}

// The frames of a sequence; the chosen one comes first
static std::vector<NameParts> framesOf(const std::string &path, bool isNumbered)
{
    const NameParts chosen = partsOf(path, isNumbered);
    std::vector<NameParts> frames = {chosen};
    // As the user wrote it, even with a double slash
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    std::error_code ignored;
    if (!chosen.number.empty())
        for (const fs::directory_entry &entry : fs::directory_iterator(folder, ignored)) {
            const NameParts other = partsOf(folder + entry.path().filename().string(), /*isNumbered=*/true);
            if (other.stem == chosen.stem && other.suffix == chosen.suffix && !other.number.empty() &&
                other.number != chosen.number)
                frames.push_back(other);
        }
    return frames;
}

static bool showsSame(const std::string &own, const std::string &foreign)
{
    const Picture a(VN_PictureRGBAAllocate(0, 0)), b(vn_loadPicture(foreign));
    return a && b && VN_pictureReadRGBA(own.c_str(), a.get()) && a->width == b->width &&
           a->height == b->height &&
           memcmp(a->pixels, b->pixels, sizeof *a->pixels * size_t(a->width) * size_t(a->height)) == 0;
}

static bool isWritable(const std::string &folder)
{
    return access(folder.c_str(), W_OK | X_OK) == 0;
}

static std::vector<std::string> foldersOfDatabases(VN_DbInfo *first)
{
    std::vector<std::string> folders;
    for (const VN_DbInfo *db : {first, VN_pDbiout, VN_pDbiin}) {
        const std::string folder = db && db->path ? std::string(db->path) + "/PICTURES/" : "";
        if (!folder.empty() && std::ranges::find(folders, folder) == folders.end())
            folders.push_back(folder);
    }
    return folders;
}

// The folder for converted pictures, with a slash at its end: among the pictures of the database, or else the texture
// directory. For an absolute texture directory this is "", since its pictures are found by their names alone
static std::string folderForPictures(const std::vector<std::string> &databases)
{
    for (const std::string &folder : databases)
        if (isWritable(VN_diskPath(folder)))
            return folder;
    const fs::path textures = VN_texturePath ? VN_texturePath : ".";
    return textures.is_absolute() ? "" : VN_latinFromUtf8((fs::absolute(textures) / "").lexically_normal());
}

// A name that no other pictures have. Converted copies of the same pictures are used again.
static std::string freeName(const std::string &wanted, const std::vector<NameParts> &frames)
{
    for (int i = 0;; ++i) {
        const std::string name = i == 0 ? wanted : wanted + "_" + std::to_string(i);
        if (std::ranges::all_of(frames, [&](const NameParts &frame) {
                const std::string own = vn_picturePath(name + frame.number);
                std::error_code ignored; // errors show when the file is written
                return !fs::exists(own + ".pic", ignored) || showsSame(own, frame.path());
            }))
            return name;
    }
}

// The user hasn't chosen any of these folders, so the message lists them.
static void tellUnwritable(const std::string &picture, const std::vector<std::string> &databases,
                           const std::string &last)
{
    std::string folders;
    for (const std::string &folder : databases)
        folders += folder.substr(0, folder.size() - 1) + ", ";
    vn_printMessage(VN_SEVERITY_ERROR, "%s needs a copy, but none of these folders can be written: %s%s",
                    picture.c_str(), folders.c_str(), last.c_str());
}

static bool convert(const std::string &from, const std::string &to)
{
    const Picture picture(vn_loadPicture(from));
    if (!picture)
        vn_printMessage(VN_SEVERITY_ERROR, "The picture %s can't be read.", from.c_str());
    return picture && VN_pictureRGBAWrite(to.c_str(), picture.get(), /*comment=*/nullptr);
}

std::string vn_pictureInOwnFormat(const std::string &name, bool isNumbered, VN_DbInfo *db)
{
    const std::string folder = VN_texturePath ? VN_texturePath : ".",
                      fullName = name.starts_with('/') ? name : folder + "/" + name,
                      path = VN_diskPath(fullName);
    const Kind kind = kindOf(path);
    if (kind == UNKNOWN)
        vn_printMessage(VN_SEVERITY_ERROR, "%s",
                        VN_whyUnknownPicture(fullName, VN_standaloneRenderer != 0).c_str());
    if (kind != FOREIGN)
        return kind == OWN ? name : "";

    vn_statusWork("Converting the picture, please wait...");
    const std::vector<std::string> databases = foldersOfDatabases(db);
    const std::vector<NameParts> frames = framesOf(path, isNumbered);
    const std::string stem = partsOf(fullName, isNumbered).stem,
                      own = freeName(folderForPictures(databases) + stem.substr(stem.rfind('/') + 1), frames);
    const std::string target = vn_picturePath(own), parent = target.substr(0, target.rfind('/'));
    if (!isWritable(parent)) {
        tellUnwritable(fullName.substr(fullName.rfind('/') + 1), databases, parent);
        return "";
    }
    const std::string chosen = own + frames[0].number;
    bool isAnyNew = false;
    for (const NameParts &frame : frames) {
        const std::string copy = vn_picturePath(own + frame.number);
        std::error_code ignored;
        // An existing file holds the same picture, perhaps converted by another user, and stays.
        if (fs::exists(copy + ".pic", ignored))
            continue;
        if (!convert(frame.path(), copy))
            return "";
        isAnyNew = true;
    }
    if (isAnyNew)
        vn_printMessage(VN_SEVERITY_MESSAGE, "%s was copied to %s.pic%s.",
                        fullName.substr(fullName.rfind('/') + 1).c_str(), chosen.c_str(),
                        frames.size() > 1 ? ", and the other frames beside it" : "");
    return chosen;
}
