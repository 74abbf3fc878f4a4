#include "core/system/new_file.h"

#include <errno.h>
#include <fcntl.h>
#include <limits.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <vector>

// Many small writes cost the file system more than their bytes do.
static constexpr size_t bufferSize = 256 << 10;

static thread_local UnlessRepeated *repetition;

UnlessRepeated::UnlessRepeated(std::string path) : older(std::move(path)), outer(repetition)
{
    repetition = this;
}

UnlessRepeated::~UnlessRepeated()
{
    repetition = outer;
}

static bool haveSameContent(const std::string &a, const std::string &b)
{
    std::error_code error;
    if (std::filesystem::file_size(a, error) != std::filesystem::file_size(b, error) || error)
        return false;

    std::ifstream first(a, std::ios::binary), second(b, std::ios::binary);
    std::vector<char> block(1 << 16), other(block.size());
    while (first && second) {
        first.read(block.data(), std::streamsize(block.size()));
        second.read(other.data(), std::streamsize(other.size()));
        if (first.gcount() != second.gcount() ||
            memcmp(block.data(), other.data(), size_t(first.gcount())) != 0)
            return false;
    }
    return first.eof() && second.eof();
}

bool UnlessRepeated::compare(const std::string &written)
{
    found = !older.empty() && haveSameContent(written, older);
    return found;
}

static thread_local UnlessTaken *claims;

UnlessTaken::UnlessTaken(std::string wanted) : path(std::move(wanted)), outer(claims)
{
    claims = this;
}

UnlessTaken::~UnlessTaken()
{
    claims = outer;
}

UnlessTaken *UnlessTaken::of(const char *path)
{
    return claims && claims->path == path ? claims : nullptr;
}

// Where the path leads: a link stays a link, and the file behind it is replaced.
static std::string resolve(const char *path)
{
    char resolved[PATH_MAX];
    return realpath(path, resolved) ? resolved : path;
}

NewFile::NewFile(const char *path)
    : target(resolve(path)), claim(UnlessTaken::of(path)), buffer(new char[bufferSize])
{
    struct stat older;
    const bool exists = stat(target.c_str(), &older) == 0;
    if (exists && !S_ISREG(older.st_mode)) {
        stream = fopen(target.c_str(), "we");
        return;
    }

    if (exists && claim) {
        claim->found = true;
        errno = EEXIST;
        return;
    }

    // The rename below would replace even a file that may not be written.
    if (exists && access(target.c_str(), W_OK) != 0)
        return;

    static std::atomic<int> number{0};
    const std::string directory = target.substr(0, target.rfind('/') + 1);
    temporary = directory + ".new" + std::to_string(getpid()) + "_" + std::to_string(++number);
    const int descriptor = open(temporary.c_str(), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    if (descriptor < 0)
        return;
    if (exists)
        fchmod(descriptor, older.st_mode & 07777);
    stream = fdopen(descriptor, "w+");
    if (stream)
        setvbuf(stream, buffer.get(), _IOFBF, bufferSize);
}

NewFile::~NewFile()
{
    if (!stream)
        return;

    fclose(stream);
    if (!temporary.empty())
        unlink(temporary.c_str());
}

bool NewFile::moveInPlace()
{
    if (claim) {
        // Unlike a rename, a link replaces nothing.
        if (link(temporary.c_str(), target.c_str()) == 0) {
            unlink(temporary.c_str());
            return true;
        }
        claim->found = errno == EEXIST;
        if (claim->found)
            return false;
        // Some file systems have no links.
    }
    return rename(temporary.c_str(), target.c_str()) == 0;
}

bool NewFile::keep()
{
    if (!stream)
        return false;

    const bool written = !ferror(stream);
    const bool closed = fclose(stream) == 0;
    stream = nullptr;

    const bool whole = written && closed;
    if (temporary.empty())
        return whole;
    if (whole && repetition && repetition->compare(temporary)) {
        unlink(temporary.c_str());
        return true;
    }
    if (whole && moveInPlace())
        return true;

    const int reason = errno;
    unlink(temporary.c_str());
    errno = reason;

    return false;
}
