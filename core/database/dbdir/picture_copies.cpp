/*
 * Plans names for copies of pictures in a folder, so that neither files nor numbered sequences get
 * mixed up with those already there, and then copies them. keep() and add() fill `shown` and
 * `sources`, which conflictOf() checks together with a snapshot of the folder's numbered files;
 * add() tries numbers until a plan fits and stores it in `copies`. copy() and nameOf() work from
 * that plan, so add() has to come before them, and keep() before add(). copyList() takes the
 * pictures of a list through these steps and saves a list with the new names.
 */
#include "core/database/dbdir/picture_copies.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <memory>

#include "core/database/dbdir/file_scan.h"
#include "core/database/dbdir/manager.h"
#include "core/database/known_files.h"
#include "core/database/listnode.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d.h"
#include "core/system/frame_file.h"
#include "core/system/latin.h"
#include "core/system/line_reader.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/same_content.h"

static bool isPicture(const std::string &name)
{
    return !name.empty() && VN_dbCheckFileExistence(vn_frameFile(vn_picturePath(name) + ".pic").c_str());
}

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
        // A line without a name keeps its place as an empty entry, since copyList() writes one
        // line for each entry.
        pictures.emplace_back(name ? name : "");
    }
    return std::ranges::any_of(pictures, isPicture) ? pictures : std::vector<std::string>{};
}

// "walk" for "walk.12" if it stands for a sequence, else the whole name
static std::string stemOf(const std::string &picture, bool isSequence)
{
    const std::string sequence = isSequence ? vn_dbSequenceOf(picture) : "";
    return sequence.empty() ? picture : sequence;
}

// With isSequence, "walk.12" and "walk.13" share the key "walk."; a single "walk.12" is its own
// key, so both kinds of copy can exist side by side.
static std::string keyOf(const std::string &picture, bool isSequence)
{
    const std::string stem = stemOf(picture, isSequence);
    return stem == picture ? picture : stem + ".";
}

static std::vector<std::string> filesOf(const std::string &picture, bool isSequence)
{
    const std::string path = vn_picturePath(picture);
    return isSequence ? vn_dbFramesOf(path) : std::vector{vn_frameFile(path + ".pic")};
}

static std::string sequenceOf(const std::string &file)
{
    return vn_dbSequenceOf(file.substr(0, file.rfind('.')));
}

void PictureCopies::noteShown(const std::string &file, const std::string &from)
{
    shown[file] = from;
    if (const std::string sequence = sequenceOf(file); !sequence.empty())
        sources[sequence].insert(sequenceOf(from));
}

void PictureCopies::keep(const std::string &picture)
{
    const std::string path = vn_frameFile(VN_diskPath(vn_picturePath(picture) + ".pic"));
    if (const auto known = shown.find(path); known != shown.end() && known->second == path)
        return; // noted with the rest of its sequence
    // All frames are noted even if the scene names just one, so that a copy can't replace any of
    // the others.
    for (const std::string &file : filesOf(picture, /*isSequence=*/true))
        noteShown(file, file);
}

// number 1: the copy has the original's name; 2, 3...: "ball_2", "ball_3"
PictureCopies::Copy PictureCopies::plannedCopy(const std::string &picture, bool isSequence, int number) const
{
    const std::string source = stemOf(picture, isSequence);
    Copy copy = {folder + VN_latinFromUtf8(source.substr(source.rfind('/') + 1)) +
                     (number > 1 ? "_" + std::to_string(number) : ""),
                 {}};
    for (const std::string &file : filesOf(picture, isSequence)) {
        // The copy's number goes before the frame's number, so the copies still form a sequence:
        // "/a/walk.12.pic" as copy 2 becomes "walk_2.12.pic" in the folder. For a single picture
        // the cut is at the last dot, which gives "walk.12_2.pic".
        const size_t suffix = file.rfind('.'),
                     frame = source == picture ? suffix : file.rfind('.', suffix - 1);
        copy.files.emplace_back(file, VN_diskPath(copy.stem + file.substr(frame)));
    }
    return copy;
}

const std::set<std::string> &PictureCopies::framesBefore() const
{
    // The folder is scanned once, when first needed, and copy() doesn't update the result, so
    // conflictOf() can tell frames that were there before from those brought here.
    if (!before) {
        before.emplace();
        scanFiles({.root = VN_diskPath(folder), .match = FileMatch::suffix, .argument = "pic"},
                  [this](const FoundFile &file) {
                      if (!sequenceOf(file.path).empty())
                          before->insert(file.path);
                  });
    }
    return *before;
}

// All frames that a texture would find if it played the file's sequence: existing ones, and those still to be copied
std::vector<std::string> PictureCopies::framesBeside(const std::string &file) const
{
    const std::string sequence = sequenceOf(file), start = sequence + ".";
    if (sequence.empty())
        return {};

    std::vector<std::string> frames;
    const auto addFrame = [&](const std::string &other) {
        if (sequenceOf(other) == sequence)
            frames.push_back(other);
    };
    const std::set<std::string> &existing = framesBefore();
    // The set is sorted, so names that begin with "walk." stand together from lower_bound() on.
    // "walk.old.3.pic" begins like that, too, so addFrame compares the whole sequence.
    for (auto other = existing.lower_bound(start); other != existing.end() && other->starts_with(start);
         ++other)
        addFrame(*other);
    for (auto other = shown.lower_bound(start); other != shown.end() && other->first.starts_with(start);
         ++other)
        if (!existing.contains(other->first))
            addFrame(other->first);
    return frames;
}

// Whether a copied picture would become a frame of a sequence that comes from elsewhere
bool PictureCopies::joinsOtherSequence(const std::string &file, const std::string &source) const
{
    const std::string sequence = sequenceOf(file), start = sequence + ".";
    if (sequence.empty())
        return false;
    const std::set<std::string> &existing = framesBefore();
    for (auto other = existing.lower_bound(start); other != existing.end() && other->starts_with(start);
         ++other)
        if (sequenceOf(*other) == sequence)
            return true;
    // Frames of one original may meet again: with "/a/walk.12" planned, "/a/walk.13" fits beside
    // it, but "/b/walk.13" doesn't.
    const auto entry = sources.find(sequence);
    return entry != sources.end() &&
           std::ranges::any_of(entry->second, [&](const std::string &other) { return other != source; });
}

// Checks each file by itself first, then the sequence that the files would belong to. withFixed
// wins over withOther, because permission to replace pictures doesn't cover those that the scene
// uses.
PictureCopies::Conflict PictureCopies::conflictOf(const Copy &copy, bool isSequence) const
{
    bool isNameTaken = false, addsFile = false;
    for (const auto &[from, to] : copy.files) {
        const auto other = shown.find(to);
        if (other != shown.end() && other->second != from && !vn_haveSameContent(other->second, from))
            return Conflict::withFixed;
        // A file on the disk with the same content is neither free nor a conflict, and copy() can
        // leave it as it is.
        const bool isFree = other == shown.end() && access(to.c_str(), F_OK) != 0;
        isNameTaken |= other == shown.end() && !isFree && !vn_haveSameContent(from, to);
        addsFile |= isFree;
    }
    // A single picture that adds no file can't give a sequence a new frame.
    if (copy.files.empty() || (!isSequence && !addsFile))
        return isNameTaken ? Conflict::withOther : Conflict::none;

    // A sequence consists of all files with its name, so neither sequence may get frames of the other.
    const std::string source = sequenceOf(copy.files.front().first);
    // The single file's name is free here, so there is nothing to replace; only another name keeps
    // the frame out of the other sequence.
    if (!isSequence)
        return joinsOtherSequence(copy.files.front().second, source) ? Conflict::withFixed : Conflict::none;
    std::set<std::string> ownFrames;
    for (const auto &[from, to] : copy.files)
        ownFrames.insert(to);
    // Example: the original has frames 1 to 3, and the folder had 1 to 5 before, none of them in
    // `shown`. Frames 1 to 3 belong to the copy since it adds no file, but 4 and 5 don't, so the
    // name is taken; otherwise a texture would play five frames.
    for (const std::string &frame : framesBeside(copy.files.front().second)) {
        // A frame that wasn't there before must be in `shown`, as framesBeside() has no other
        // source, so shown.at() below finds it.
        const bool wasThere = framesBefore().contains(frame);
        // If all frames were there with the copy's content, the sequence was copied before.
        const bool belongsToCopy = ownFrames.contains(frame)
                                       ? !wasThere || !addsFile
                                       : !wasThere && sequenceOf(shown.at(frame)) == source;
        if (belongsToCopy)
            continue;
        if (shown.contains(frame))
            return Conflict::withFixed;
        isNameTaken = true;
    }
    return isNameTaken ? Conflict::withOther : Conflict::none;
}

// Also false for withFixed: add() then picks another name whatever the user answers, so there is
// nothing to ask.
bool PictureCopies::isNameTaken(const std::string &picture, bool isSequence) const
{
    return !copies.contains(keyOf(picture, isSequence)) &&
           conflictOf(plannedCopy(picture, isSequence, /*number=*/1), isSequence) == Conflict::withOther;
}

std::string PictureCopies::namesakes(const std::string &picture, bool isSequence) const
{
    std::set<std::string> files;
    for (const auto &[from, to] : plannedCopy(picture, isSequence, /*number=*/1).files)
        files.insert(to);
    if (isSequence && !files.empty())
        for (const std::string &frame : framesBeside(*files.begin()))
            files.insert(frame);
    std::string text = "Pictures";
    // The set has sorted the paths, so the same files in the same states give the same text. Files
    // whose state is 0 are left out.
    for (const std::string &file : files)
        if (const uint64_t state = vn_fileState(file))
            text += " " + file + " " + std::to_string(state);
    return text;
}

void PictureCopies::add(const std::string &picture, bool isSequence, bool replaces)
{
    if (copies.contains(keyOf(picture, isSequence))) // it was added for another frame of the sequence
        return;
    Copy copy = plannedCopy(picture, isSequence, /*number=*/1);
    Conflict conflict = conflictOf(copy, isSequence);
    // `replaces` lets the copy take a name from pictures that the scene doesn't use, but not from
    // those it does. Without it, "ball" is followed by "ball_2", "ball_3" and so on until nothing
    // conflicts.
    for (int number = 2; conflict == Conflict::withFixed || (conflict == Conflict::withOther && !replaces);
         ++number) {
        copy = plannedCopy(picture, isSequence, number);
        conflict = conflictOf(copy, isSequence);
    }

    // Reserves the names before any file is copied, so the next add() takes them into account.
    for (const auto &[from, to] : copy.files)
        noteShown(to, from);
    copies[keyOf(picture, isSequence)] = std::move(copy);
}

bool PictureCopies::copy(const std::string &picture, bool isSequence, bool remote)
{
    const auto entry = copies.find(keyOf(picture, isSequence));
    if (entry == copies.end())
        return false;

    bool isCopied = !entry->second.files.empty();
    // isCopied comes last in the condition, so the remaining files are still tried after one has
    // failed.
    for (const auto &[from, to] : entry->second.files)
        isCopied = ((!remote && vn_haveSameContent(from, to)) ||
                    VN_dbFileMove(from.c_str(), to.c_str(), /*copy=*/1, remote, /*checkWrite=*/1)) &&
                   isCopied;
    if (!isCopied)
        copies.erase(entry);
    return isCopied;
}

std::string PictureCopies::nameOf(const std::string &picture, bool isSequence) const
{
    const std::string stem = stemOf(picture, /*isSequence=*/true);
    const auto itself = copies.find(picture), sequence = copies.find(stem + ".");
    // A copy of the single picture and one of its sequence may both exist; isSequence decides
    // which is preferred, and the other serves if that is absent. If the sequence has the stem
    // "/s/walk_2", "walk.12" gives "/s/walk_2.12".
    if (itself != copies.end() && (!isSequence || sequence == copies.end()))
        return itself->second.stem;
    return sequence != copies.end() ? sequence->second.stem + picture.substr(stem.size()) : "";
}

bool PictureCopies::isInFolder(const std::string &path) const
{
    return path.starts_with(VN_diskPath(folder));
}

// Users who can't read the list must not be able to read the copy.
static void dropReaders(const std::string &list, int copy)
{
    struct stat status, made;
    // This only takes permissions away: with a list of mode 0640, a copy made as 0664 becomes
    // 0660.
    if (stat(list.c_str(), &status) == 0 && fstat(copy, &made) == 0)
        fchmod(copy, made.st_mode & ~(0444 & ~status.st_mode) & 0777);
}

// Saves the list under a free name, since other scenes may use a list with the same name.
std::string PictureCopies::saveList(const std::string &list, const std::string &text) const
{
    const std::filesystem::path name = std::filesystem::path(list).filename();
    for (int number = 1;; ++number) {
        const std::string path = folder + name.stem().string() +
                                 (number > 1 ? "_" + std::to_string(number) : "") + name.extension().string();
        const std::string onDisk = VN_diskPath(path);
        // A list with the same text is used again, so saving it repeatedly doesn't add more
        // numbered files.
        if (access(onDisk.c_str(), F_OK) == 0) {
            std::string other;
            if (vn_readFile(onDisk, &other) && other == text)
                return path;
            continue;
        }
        NewFile file(onDisk.c_str());
        if (file.file())
            dropReaders(list, fileno(file.file()));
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

    // Pictures that are in the folder already are noted first, so that no add() on this object
    // overwrites them, even with `replaces`.
    for (const std::string &picture : pictures)
        if (!picture.empty() && isInFolder(vn_picturePath(picture)))
            keep(picture);

    std::string text;
    for (const std::string &picture : pictures) {
        const std::string path = vn_picturePath(picture) + ".pic";
        // A line that names no picture may contain any text, so only paths are copied.
        std::string name = picture.starts_with('/') || isPicture(picture) ? picture : "";
        // Each line names one frame, so single files are copied, not whole sequences. If that
        // fails, the line goes on naming the original.
        if (!picture.empty() && !isInFolder(path) && !(stays && stays(path))) {
            add(picture, /*isSequence=*/false, /*replaces=*/false);
            if (copy(picture, /*isSequence=*/false))
                name = nameOf(picture, /*isSequence=*/false);
            else if (failed && isPicture(picture))
                ++*failed;
        }
        text += name + "\n";
    }
    return saveList(list, text);
}
