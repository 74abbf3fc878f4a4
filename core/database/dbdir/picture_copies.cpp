#include "core/database/dbdir/picture_copies.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <memory>

#include "core/database/dbdir/manager.h"
#include "core/database/listnode.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d.h"
#include "core/system/latin.h"
#include "core/system/line_reader.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/same_content.h"

std::vector<std::string> vn_listedPictures(const std::string &list)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(list.c_str()), fclose);
    if (!file)
        return {};

    std::vector<std::string> pictures;
    LineReader lines(file.get());
    for (std::string_view line; lines.next(&line);) {
        std::string text(line);
        const char *name = VN_stripPicExtension(text.data());
        pictures.emplace_back(name ? name : "");
    }
    return pictures;
}

// "walk" of "walk.12" when it stands for a sequence
static std::string stemOf(const std::string &picture, bool isSequence)
{
    const std::string sequence = isSequence ? vn_dbSequenceOf(picture) : "";
    return sequence.empty() ? picture : sequence;
}

static std::string keyOf(const std::string &picture, bool isSequence)
{
    const std::string stem = stemOf(picture, isSequence);
    return stem == picture ? picture : stem + ".";
}

static std::vector<std::string> filesOf(const std::string &picture, bool isSequence)
{
    const std::string path = vn_picturePath(picture);
    return isSequence ? vn_dbFramesOf(path) : std::vector{path + ".pic"};
}

void PictureCopies::keep(const std::string &picture)
{
    for (const std::string &file : filesOf(picture, true))
        shown[file] = file;
}

// number 1: under the name that it has; then "ball_2", "ball_3"
PictureCopies::Copy PictureCopies::copyAs(const std::string &picture, bool isSequence, int number) const
{
    const std::string source = stemOf(picture, isSequence);
    Copy copy = {folder + VN_latinFromUtf8(source.substr(source.rfind('/') + 1)) +
                     (number > 1 ? "_" + std::to_string(number) : ""),
                 {}};
    for (const std::string &file : filesOf(picture, isSequence)) {
        const size_t suffix = file.rfind('.'),
                     frame = source == picture ? suffix : file.rfind('.', suffix - 1);
        copy.files.emplace_back(file, VN_diskPath(copy.stem + file.substr(frame)));
    }
    return copy;
}

PictureCopies::Meets PictureCopies::whatMeets(const Copy &copy, bool isSequence) const
{
    bool meetsStranger = false;
    for (const auto &[from, to] : copy.files) {
        const auto other = shown.find(to);
        if (other != shown.end() && other->second != from && !vn_haveSameContent(other->second, from))
            return Meets::anotherOfTheScene;
        meetsStranger |=
            other == shown.end() && access(to.c_str(), F_OK) == 0 && !vn_haveSameContent(from, to);
    }
    if (!isSequence || copy.files.empty())
        return meetsStranger ? Meets::stranger : Meets::nobody;

    // Frames that only the other one has would play along.
    const std::string &first = copy.files.front().second;
    for (const std::string &frame : vn_dbFramesOf(first.substr(0, first.rfind('.'))))
        if (std::ranges::none_of(copy.files, [&](const auto &file) { return file.second == frame; })) {
            if (shown.contains(frame))
                return Meets::anotherOfTheScene;
            meetsStranger = true;
        }
    return meetsStranger ? Meets::stranger : Meets::nobody;
}

bool PictureCopies::meetsStranger(const std::string &picture, bool isSequence) const
{
    return !copies.contains(keyOf(picture, isSequence)) &&
           whatMeets(copyAs(picture, isSequence, 1), isSequence) == Meets::stranger;
}

void PictureCopies::add(const std::string &picture, bool isSequence, bool replaces)
{
    if (copies.contains(keyOf(picture, isSequence))) // by another frame
        return;
    Copy copy = copyAs(picture, isSequence, 1);
    Meets met = whatMeets(copy, isSequence);
    for (int number = 2; met == Meets::anotherOfTheScene || (met == Meets::stranger && !replaces); ++number) {
        copy = copyAs(picture, isSequence, number);
        met = whatMeets(copy, isSequence);
    }

    for (const auto &[from, to] : copy.files)
        shown[to] = from;
    copies[keyOf(picture, isSequence)] = std::move(copy);
}

bool PictureCopies::copy(const std::string &picture, bool isSequence, bool remote)
{
    const auto found = copies.find(keyOf(picture, isSequence));
    if (found == copies.end())
        return false;

    bool done = !found->second.files.empty();
    for (const auto &[from, to] : found->second.files)
        done = ((!remote && vn_haveSameContent(from, to)) ||
                VN_dbFileMove(from.c_str(), to.c_str(), 1, remote, 1)) &&
               done;
    if (!done)
        copies.erase(found);
    return done;
}

std::string PictureCopies::nameOf(const std::string &picture, bool isSequence) const
{
    const std::string stem = stemOf(picture, true);
    const auto itself = copies.find(picture), sequence = copies.find(stem + ".");
    if (itself != copies.end() && (!isSequence || sequence == copies.end()))
        return itself->second.stem;
    return sequence != copies.end() ? sequence->second.stem + picture.substr(stem.size()) : "";
}

bool PictureCopies::isThere(const std::string &path) const
{
    return path.starts_with(VN_diskPath(folder));
}

// Other scenes may play the list that has its name.
std::string PictureCopies::keepList(const std::string &list, const std::string &text) const
{
    const std::filesystem::path name = std::filesystem::path(list).filename();
    for (int number = 1;; ++number) {
        const std::string path = folder + name.stem().string() +
                                 (number > 1 ? "_" + std::to_string(number) : "") + name.extension().string();
        const std::string onDisk = VN_diskPath(path);
        if (access(onDisk.c_str(), F_OK) == 0) {
            std::string other;
            if (vn_readFile(onDisk, &other) && other == text)
                return path;
            continue;
        }
        NewFile file(onDisk.c_str());
        const bool isWritten =
            file.file() && fwrite(text.data(), 1, text.size(), file.file()) == text.size() && file.keep();
        return isWritten ? path : "";
    }
}

std::string PictureCopies::copyList(const std::string &list, bool (*stays)(const std::string &path),
                                    size_t *failed)
{
    const std::vector<std::string> pictures = vn_listedPictures(list);
    if (folder.empty() || pictures.empty())
        return "";

    for (const std::string &picture : pictures)
        if (!picture.empty() && isThere(vn_picturePath(picture)))
            keep(picture);

    std::string text;
    for (const std::string &picture : pictures) {
        const std::string path = vn_picturePath(picture) + ".pic";
        std::string name = picture;
        if (!picture.empty() && !isThere(path) && !(stays && stays(path))) {
            add(picture, false, false);
            if (copy(picture, false))
                name = nameOf(picture, false);
            else if (failed && VN_dbCheckFileExistence(path.c_str()))
                ++*failed;
        }
        text += name + "\n";
    }
    return keepList(list, text);
}
