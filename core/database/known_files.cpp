/*
 * Reduces a file's status data or its bytes to 64-bit digests and compares them with those
 * gathered in vn_KnownFiles. A state covers file number, size and modification time. A stamp
 * leaves the number out, so it still fits when a disk has renumbered the file. isSavedByOthers
 * looks at the state first and reads the file only if the state is new while the remembered stamp
 * still fits. Its answers therefore depend on add or addContent being called after a load or save.
 */
#include "core/database/known_files.h"

#include <pwd.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include "core/geometry/digest.h"
#include "core/system/read_file.h"

// The nanoseconds tell apart two writes of the same length within one second.
static void addStamp(vn_Digest *digest, const struct stat &status)
{
    digest->add(status.st_size);
    digest->add(status.st_mtim.tv_sec);
    digest->add(status.st_mtim.tv_nsec);
}

uint64_t vn_fileState(const struct stat &status)
{
    vn_Digest digest;
    digest.add(status.st_ino);
    addStamp(&digest, status);
    return digest.value();
}

uint64_t vn_fileState(const std::string &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 ? vn_fileState(status) : 0;
}

// getpwuid_r also returns 0 when the user has no entry and then leaves `account` null, so both are
// checked. Without an entry, user 1005 becomes "user 1005".
static std::string loginOf(uid_t user)
{
    passwd record, *account = nullptr;
    char texts[4096];
    const bool isKnown = getpwuid_r(user, &record, texts, sizeof texts, &account) == 0 && account;
    return isKnown ? account->pw_name : "user " + std::to_string(user);
}

std::string vn_whoSaved(const std::string &path)
{
    struct stat status;
    if (stat(path.c_str(), &status) != 0)
        return "was saved by somebody";

    const time_t now = time(nullptr);
    struct tm today, saved;
    localtime_r(&now, &today);
    localtime_r(&status.st_mtime, &saved);
    // The day of the year alone would also match the same day of another year.
    const bool isToday = today.tm_year == saved.tm_year && today.tm_yday == saved.tm_yday;
    char text[32];
    strftime(text, sizeof text, isToday ? "at %H:%M" : "on %y/%m/%d at %H:%M", &saved);
    return "was saved by " + loginOf(status.st_uid) + " " + text;
}

bool vn_isOfThisUser(const std::string &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && status.st_uid == geteuid();
}

static uint64_t digestOf(const std::string &bytes)
{
    vn_Digest digest;
    digest.add(bytes.data(), bytes.size());
    return digest.value();
}

uint64_t vn_fileDigest(const std::string &path)
{
    std::string bytes;
    return vn_readFile(path, &bytes) ? digestOf(bytes) : 0;
}

static uint64_t stampOf(const struct stat &status)
{
    vn_Digest digest;
    addStamp(&digest, status);
    return digest.value();
}

static uint64_t stampOf(const std::string &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 ? stampOf(status) : 0;
}

void vn_KnownFiles::add(const struct stat &status)
{
    states.insert(vn_fileState(status));
    stamps.insert(stampOf(status));
}

void vn_KnownFiles::add(const std::string &path)
{
    if (struct stat status; stat(path.c_str(), &status) == 0)
        add(status);
}

void vn_KnownFiles::add(const vn_KnownFiles &others)
{
    states.insert(others.states.begin(), others.states.end());
    stamps.insert(others.stamps.begin(), others.stamps.end());
    // For a path that both know, the content from `others` replaces the one here.
    for (const auto &[path, content] : others.contents)
        contents[path] = content;
}

uint64_t vn_KnownFiles::addContent(const std::string &path)
{
    // The stamp is taken before the content is read. If the file is replaced in between, the
    // stored stamp doesn't fit the new file, which isSavedByOthers then reports unless its state
    // was added.
    const uint64_t stamp = stampOf(path), digest = vn_fileDigest(path);
    // If the file can't be read, an earlier entry stays as it was.
    if (digest != 0)
        contents[path] = {digest, stamp};
    return digest;
}

bool vn_KnownFiles::isSavedByOthers(const std::string &path) const
{
    if (const int file = vn_openRegularFile(path.c_str()); file >= 0)
        close(file); // on network disks, fresh data about a file is only read when it is opened
    const uint64_t state = vn_fileState(path);
    if (state == 0 || states.contains(state))
        return false;
    const auto known = contents.find(path);
    std::string bytes;
    // The cheap comparisons come before the reading. A file with a new number but the remembered
    // size, time and bytes isn't reported; one that can't be read is.
    return known == contents.end() || known->second.stamp != stampOf(path) || !vn_readFile(path, &bytes) ||
           known->second.digest != digestOf(bytes);
}

bool vn_KnownFiles::isUnknown(const struct stat &status) const
{
    return !stamps.contains(stampOf(status));
}

bool vn_KnownFiles::knowsContent(const std::string &path) const
{
    return contents.contains(path);
}

bool vn_KnownFiles::hadContent(const std::string &path, const std::string &bytes) const
{
    const auto known = contents.find(path);
    // The stamp is ignored here, since the question is about the given bytes and not about the
    // file that now has this path.
    return known != contents.end() && known->second.digest == digestOf(bytes);
}
