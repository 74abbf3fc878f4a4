/*
 * Brings messages to the user and, in the editor, also into the log and to the open collectors of
 * errors. The calls for single kinds, the printf-like one and the notices of standalone programs
 * all end in VN_statusDisplayMessage, where VN_standaloneRenderer decides between the two ways.
 * The path must be set before the log is opened; while the log is closed, messages are still shown
 * but not written.
 */
#include "core/system/status.h"

#include <algorithm>
#include <ctype.h>
#include <errno.h>
#include <fcntl.h>
#include <iterator>
#include <stdarg.h>
#include <stddef.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

#include "core/system/collected_errors.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/helping_thread.h"
#include "core/system/long_work.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status_log.h"
#include "core/system/text.h"
#include "core/system/user.h"

int32_t VN_tellsProgress = 1;
int32_t VN_busyCursor = 1;

static FILE *logFile = nullptr;
static std::string logPath;
static bool logUnread = false;

// ---- The log

// Breaks a long text at blanks and slashes into lines of 70 columns; later lines are indented by the prefix. The last
// line may be longer by that indent, and what has no such place stays in one line.
static std::string wrappedEntry(const char *prefix, const std::string &text)
{
    const size_t indent = strlen(prefix);
    // With "WARNING: ", 9 characters, each broken line takes at most 61 characters of text, and
    // prefix or indent fills it up to 70.
    const size_t width = 70 - indent;

    std::string entry = prefix;
    size_t start = 0;
    for (size_t room = width; text.size() - start > room; room = 70) {
        size_t breakIndex = start + width;
        while (breakIndex > start && !isspace(static_cast<unsigned char>(text[breakIndex])) &&
               text[breakIndex] != '/' && text[breakIndex] != '\\')
            --breakIndex;
        if (breakIndex == start)
            break;

        entry += text.substr(start, breakIndex - start) + "\n" + std::string(indent, ' ');
        // A blank is dropped at the break, but a slash begins the next line. The search above
        // stops before `start`, so that slash isn't chosen again.
        start = isspace(static_cast<unsigned char>(text[breakIndex])) ? breakIndex + 1 : breakIndex;
    }
    return entry + text.substr(start) + "\n";
}

static std::string entriesOfRun;

// The log must be open: callers check that. Each entry ends with a line break, which the cut below
// relies on.
static void writeEntry(const std::string &entry)
{
    constexpr size_t MOST = 1 << 20;
    fputs(entry.c_str(), logFile);
    fflush(logFile); // line by line, since other processes write into the same file
    entriesOfRun += entry;
    // Beyond 1048576 bytes, all goes up to the first line end in the second half. So whole lines
    // remain, and the next cut is far off.
    if (entriesOfRun.size() > MOST)
        entriesOfRun.erase(0, entriesOfRun.find('\n', MOST / 2) + 1);
}

const std::string &vn_messagesOfRun()
{
    return entriesOfRun;
}

// Null means that this kind isn't logged: kind 0, and numbers outside the table.
static const char *logPrefix(int kind)
{
    static const char *const prefixes[] = {nullptr, "Message: ", "WARNING: ", "ERROR: "};
    return kind >= 0 && kind < static_cast<int>(std::size(prefixes)) ? prefixes[kind] : nullptr;
}

void VN_statusDisplayMessageToFileOnly(const char *text, int kind)
{
    const char *prefix = logPrefix(kind);
    if (logFile && text && prefix)
        writeEntry(wrappedEntry(prefix, text));
}

void VN_statusInitPath()
{
    logPath = std::string(VN_temporaryDirectory()) + "vant.status";
}

const char *vn_statusPath()
{
    return logPath.c_str();
}

// Any user can create files in that folder, so the name may belong to a trap: a link to one of this user's files.
static FILE *openSharedFile(const char *path)
{
    const int flags = O_RDWR | O_APPEND | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC;
    int file = open(path, flags | O_CREAT | O_EXCL, 0600);
    // Only the process that created the file sets its mode; fchmod isn't subject to the umask, as
    // the mode given to open is.
    if (file >= 0) {
        // Every user may read and write the log, whatever umask the process has.
        fchmod(file, 0666);
    } else if (errno == EEXIST) {
        file = open(path, flags);
        struct stat info;
        // O_NOFOLLOW refuses only symbolic links. A second hard link shows in the link count, and
        // a pipe or device in the file type.
        if (file >= 0 && (fstat(file, &info) != 0 || !S_ISREG(info.st_mode) || info.st_nlink != 1)) {
            close(file);
            // Set after close, which may change errno; the caller builds its message from it.
            errno = EPERM;
            return nullptr;
        }
    }
    return file >= 0 ? fdopen(file, "a+") : nullptr;
}

void VN_statusOpenFile()
{
    vn_statusCloseFile();
    logFile = openSharedFile(logPath.c_str());
    if (logFile)
        return;

    const std::string message = "Cannot open file " + logPath + " : (" + strerror(errno) + ")";
    fprintf(stderr, "%s\n", message.c_str());
    fflush(stderr);
    if (VN_sysid > 0) {
        // The log is closed here, so this message is shown without being written.
        VN_statusDisplayMessage(message.c_str(), VN_SEVERITY_ERROR);
        VN_pause(2);
    }
}

void vn_statusCloseFile()
{
    if (logFile)
        fclose(logFile);
    logFile = nullptr;
}

void VN_statusDeleteFile()
{
    // An open log stays usable after this, but its file no longer has a name.
    if (!logPath.empty())
        unlink(logPath.c_str());
}

FILE *VN_getStatusFile()
{
    return logFile;
}

void vn_statusFlagSet(int unread)
{
    // Marks how far the user has read.
    if (logUnread && !unread && logFile)
        writeEntry(std::string(80, '-') + "\n");
    logUnread = unread != 0;
}

bool vn_statusIsUnread()
{
    return logUnread;
}

// ---- Messages

static vn_CollectedErrors *innermost = nullptr;

// Collectors form a chain through `outer`, so they must end in the reverse order of their
// creation.
vn_CollectedErrors::vn_CollectedErrors() : outer(std::exchange(innermost, this)) {}

vn_CollectedErrors::~vn_CollectedErrors()
{
    innermost = outer;
}

static void keepForUser(const char *text, int kind)
{
    if (logFile && logPrefix(kind)) {
        vn_statusFlagSet(/*unread=*/1);
        VN_statusDisplayMessageToFileOnly(text, kind);
    }
    if (kind == VN_SEVERITY_ERROR)
        for (vn_CollectedErrors *errors = innermost; errors; errors = errors->outer)
            if (std::find(errors->texts.begin(), errors->texts.end(), text) == errors->texts.end())
                errors->texts.push_back(text);
}

void VN_statusDisplayMessage(const char *text, int kind)
{
    if (!text)
        return;
    if (!VN_standaloneRenderer) {
        // A message kept by the helping thread is finished here: it is neither logged nor shown by
        // this call.
        if (vn_HelpingThread::keepMessage(text, kind))
            return;
        keepForUser(text, kind);
        return vn_user().tell({text, kind});
    }

    // One line for each message. Texts that only clear the status area are left out.
    std::string line = text;
    // If there are only blanks and line breaks, npos + 1 is 0 and the whole line is erased.
    line.erase(line.find_last_not_of(" \n") + 1);
    if (!line.empty())
        vn_user().tell({line.c_str(), kind});
}

void VN_dialogNotice(int kind, const char *line1, const char *line2, const char *line3)
{
    if (!VN_standaloneRenderer)
        return VN_dialogRequest(line1, line2, line3, "Ok");

    std::string sentence = line1;
    // Empty lines are skipped, so "Cannot read", "" and "a.sts" give "Cannot read a.sts". Null
    // isn't allowed for any line.
    for (const char *line : {line2, line3})
        if (*line)
            sentence += std::string(" ") + line;
    VN_statusDisplayMessage(sentence.c_str(), kind);
}

std::string vn_andMore(int cases)
{
    // The first case is already named in the message: 4 cases give " and 3 more", 1 or fewer give
    // "".
    return cases > 1 ? " and " + std::to_string(cases - 1) + " more" : "";
}

void VN_displayStatus(const char *text)
{
    VN_statusDisplayMessage(text, VN_SEVERITY_STATUS);
}

void VN_displayStatusMessage(const char *text)
{
    VN_statusDisplayMessage(text, VN_SEVERITY_MESSAGE);
}

void displayStatusWarning(const char *text)
{
    VN_statusDisplayMessage(text, VN_SEVERITY_WARNING);
}

void VN_displayStatusError(const char *text)
{
    VN_statusDisplayMessage(text, VN_SEVERITY_ERROR);
}

void vn_printMessage(int kind, const char *format, ...)
{
    va_list arguments, again;
    va_start(arguments, format);
    // The first vsnprintf only measures and uses up its list, so the second one needs a copy.
    va_copy(again, arguments);
    const int length = vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);

    if (length >= 0) {
        // One more for the final zero: a text of 5 characters needs 6 bytes. After a format error,
        // with a negative length, no message appears.
        std::string text(static_cast<size_t>(length) + 1, 0);
        vsnprintf(text.data(), text.size(), format, again);
        VN_statusDisplayMessage(text.c_str(), kind);
    }
    va_end(again);
}
