#include "core/system/read_file.h"

#include <errno.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/system/errors.h"
#include "core/system/status.h"

int vn_openRegularFile(const char *path)
{
    const int file = open(path, O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
    if (file < 0)
        return -1;

    // When another machine has replaced a file on a network disk, the system goes on using the size of the old one and
    // cuts the new one there. This makes it ask the server. Old systems, on which containers may run, can't do that.
    struct statx fresh;
    statx(file, "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &fresh);
    struct stat status;
    if (fstat(file, &status) == 0 && S_ISREG(status.st_mode))
        return file;
    close(file);
    errno = EINVAL;
    return -1;
}

FILE *vn_openToRead(const char *path)
{
    const int file = vn_openRegularFile(path);
    if (file >= 0)
        return fdopen(file, "rb");

    if (errno == EINVAL) {
        vn_printMessage(VN_SEVERITY_ERROR, "%s is damaged: it is no regular file", path);
        errno = EINVAL;
    }
    return nullptr;
}

bool vn_readFile(const std::string &path, std::string *bytes)
{
    bytes->clear();
    FILE *file = vn_openToRead(path.c_str());
    if (!file)
        return false;

    struct stat status;
    if (fstat(fileno(file), &status) == 0)
        bytes->resize(size_t(status.st_size));
    bytes->resize(fread(bytes->data(), 1, bytes->size(), file));
    const bool isRead = !ferror(file);
    fclose(file);
    return isRead;
}
