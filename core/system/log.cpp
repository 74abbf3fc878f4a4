// The log of the user's input

#include "core/system/log.h"

#include <stdarg.h>
#include <stdio.h>
#include <stdlib.h>
#include <string>
#include <time.h>
#include <unistd.h>

// Bits of the environment variable VN_LOG
enum : int { LOG_KEYS = 2, LOG_MOUSE = 4, LOG_ECHO = 8 };

// Null while the log is off; the logging functions test it first.
static FILE *file = nullptr;
static int loggedKinds = 0;

void VN_logOpen()
{
    const char *wanted = getenv("VN_LOG");
    // A second call keeps the log that is already open.
    if (!wanted || file)
        return;
    // A value of 6 logs keys and mouse. Text that isn't a number gives 0: the file is still
    // opened, but gets only the messages of VN_log.
    loggedKinds = atoi(wanted);
    file = fopen(("VN_LOG." + std::to_string(getpid())).c_str(), "a");
    if (!file)
        fprintf(stderr, "Could not open Log file\n");
}

void VN_logClose()
{
    if (file)
        fclose(file);
    // Lets later calls do nothing instead of writing to a closed file, and lets VN_logOpen open it
    // again.
    file = nullptr;
}

// Flushes each line, so that the log is complete if the process dies
static void writeLine(const std::string &text)
{
    const time_t now = time(nullptr);
    tm local;
    char stamp[32];
    strftime(stamp, sizeof stamp, "%a %b %e %H:%M:%S  ", localtime_r(&now, &local));
    for (FILE *out : {file, loggedKinds & LOG_ECHO ? stdout : nullptr})
        if (out) {
            fprintf(out, "%s%s\n", stamp, text.c_str());
            fflush(out);
        }
}

// Doesn't depend on the bits for keys and mouse, just on an open file.
void VN_log(int type, const char *format, ...)
{
    if (!file)
        return;
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    // Cuts messages after 1023 characters.
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    // The tags have equal width, so the texts line up; an unknown type gets blanks.
    const char *tag = type == VN_LOGTYPE_SYSTEM ? "SYS  " : type == VN_LOGTYPE_USER ? "USER " : "     ";
    writeLine(tag + std::string(text));
}

void VN_mouseLog(int device, int value, int x, int y)
{
    if (file && loggedKinds & LOG_MOUSE)
        writeLine("M[" + std::to_string(device) + "," + std::to_string(value) + "," + std::to_string(x) +
                  "," + std::to_string(y) + "]");
}

void VN_keyLog(int device, int value)
{
    if (file && loggedKinds & LOG_KEYS)
        writeLine("K[" + std::to_string(device) + "," + std::to_string(value) + "]");
}
