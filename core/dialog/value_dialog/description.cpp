// Shared by the description files of effects and shaders

#include <stdarg.h>
#include <stdlib.h>

#include <string>

#include "core/dialog/value_dialog.h"
#include "core/system/line_reader.h"
#include "core/system/text.h"

// Either this variable or the mere presence of VN_CUSTOM_SHADER_DEBUG in the environment, whatever
// its value, turns the trace on.
int32_t vn_cusDebug = 0;

void vn_cusTrace(const char *format, ...)
{
    if (!vn_cusDebug && !getenv("VN_CUSTOM_SHADER_DEBUG"))
        return;

    va_list arguments;
    va_start(arguments, format);
    vfprintf(stderr, format, arguments);
    va_end(arguments);
}

// Returns 1 only if a line starting with _END was found; that line isn't part of the text. A *text
// that is already set is refused and stays.
int vn_cusReadDescription(FILE *file, char **text)
{
    if (!file || *text)
        return 0;

    std::string description;
    LineReader lines(file);
    std::string_view line;
    while (lines.next(&line)) {
        if (line.starts_with("_END")) {
            *text = stringCopy(description.c_str());
            return *text != nullptr;
        }
        description += std::string(line) + "\n";
    }

    vn_cusTrace("\tError: EOF reached without _END\n");
    return 0;
}
