/*
 * Collects the text of a scene in a buffer, sends it to a pipe, and prints the messages of a
 * translation. A vn_TextOutput puts the descriptor, stop flag and buffer into vn_miText; the
 * writers then end in vn_mrpipeWrite, which fills the buffer and empties it through
 * VN_mrpipeFlush. The lower functions report failure by their result, and endTranslation turns it
 * into an exception. Call flush before the vn_TextOutput dies, since its destructor discards text
 * that still waits.
 */
#include "core/matter/scene_text.h"

#include <algorithm>
#include <charconv>
#include <ctype.h>
#include <span>
#include <stdarg.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <string_view>
#include <utility>

#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/pipeio.h"
#include "core/system/plain_numbers.h"
#include "core/system/process.h"
#include "core/system/status.h"

// Only presence counts: a variable set to 0 or to nothing is on as well.
static bool isSet(const char *variable)
{
    return getenv(variable) != nullptr;
}

vn_MiText vn_miText = {
    .outputFd = -1,
    .stopFlag = nullptr,
    .bufferSlot = nullptr,
    .count = 0,
    .debug_flag = isSet("VN_MI_DEBUG"),
    .optimizeDefeat = isSet("VN_MI_OPTIMIZE_DEFEAT"),
    .localMaps = isSet("VN_MI_LCL_MAPS"),
    .progname = "mental ray",
    .vant_prefix = "vant",
    .model_name = nullptr,
    .out = nullptr,
};

// ---- Where the text goes

static constexpr int bufferSize = 16384;

int VN_mrpipeSet(int descriptor, std::atomic<int32_t> *stopFlag, char **bufferSlot)
{
    vn_miText.outputFd = descriptor;
    vn_miText.stopFlag = stopFlag;
    vn_miText.bufferSlot = bufferSlot;
    vn_miText.count = 0;

    *bufferSlot = static_cast<char *>(VN_malloc(bufferSize));
    return *bufferSlot != nullptr;
}

static bool isStopped()
{
    return vn_miText.stopFlag && *vn_miText.stopFlag;
}

static bool writeAll(const char *bytes, size_t size)
{
    // A write may take only part of a batch, so the loop goes on from nbWritten. Batches of at
    // most 1 MiB let a stop take effect between them: 2.5 MiB needs at least three calls.
    while (size > 0) {
        int nbWritten = 0;
        const int batchSize = int(std::min<size_t>(size, 1 << 20));
        if (VN_pipeioWrite(vn_miText.outputFd, bytes, batchSize, &nbWritten) != 0)
            return false;
        bytes += nbWritten;
        size -= size_t(nbWritten);
        if (isStopped())
            return false;
    }
    return true;
}

int VN_mrpipeFlush()
{
    // The count is cleared before the write, so text that fails to go out isn't sent again by the
    // next flush.
    const int waiting = std::exchange(vn_miText.count, 0);
    return waiting == 0 || writeAll(*vn_miText.bufferSlot, size_t(waiting));
}

[[noreturn]] static void endTranslation()
{
    throw vn_TranslationEnd{isStopped() ? VN_TRACER_STOPPED : VN_TRACER_BROKEN_PIPE};
}

vn_TextOutput::vn_TextOutput(int descriptor, std::atomic<int32_t> *stopFlag, char **bufferSlot)
{
    if (!VN_mrpipeSet(descriptor, stopFlag, bufferSlot))
        throw vn_TranslationEnd{VN_TRACER_NO_MEMORY};
}

vn_TextOutput::~vn_TextOutput()
{
    free(std::exchange(*vn_miText.bufferSlot, nullptr));
    vn_miText.outputFd = -1;
    vn_miText.stopFlag = nullptr;
    vn_miText.bufferSlot = nullptr;
    vn_miText.count = 0;
}

void vn_TextOutput::flush()
{
    if (!VN_mrpipeFlush())
        endTranslation();
}

// ---- Writing

void vn_mrpipeWrite(std::string_view text)
{
    if (vn_miText.outputFd < 0) {
        if (vn_miText.out)
            fwrite(text.data(), 1, text.size(), vn_miText.out);
        return;
    }

    char *buffer = vn_miText.bufferSlot ? *vn_miText.bufferSlot : nullptr;
    if (!buffer)
        endTranslation();
    // Text that would bring the count to 16384 first empties the buffer: with 16000 bytes waiting,
    // 383 more still fit, while 384 cause a flush. This also comes before the direct write of a
    // text too long for the buffer, which keeps the order.
    if (vn_miText.count + text.size() >= bufferSize && !VN_mrpipeFlush())
        endTranslation();
    if (text.size() >= bufferSize) {
        if (!writeAll(text.data(), text.size()))
            endTranslation();
        return;
    }

    memcpy(buffer + vn_miText.count, text.data(), text.size());
    vn_miText.count += int(text.size());
}

void VN_mrpipeFPUTC(int character)
{
    const char byte = static_cast<char>(character);
    vn_mrpipeWrite({&byte, 1});
}

static std::string formatted(const char *format, va_list arguments)
{
    const PlainNumbers plain;
    char text[1024];
    va_list argumentsAgain;
    // The first vsnprintf uses up the arguments, so the second needs this copy. Up to 1023
    // characters fit at once; a text of 2000 is first cut to 1023, then resized and formatted
    // again in full. A negative length, which means an error, gives an empty text.
    va_copy(argumentsAgain, arguments);
    const int length = vsnprintf(text, sizeof text, format, arguments);
    std::string result(text, size_t(std::clamp(length, 0, int(sizeof text) - 1)));
    if (length >= int(sizeof text)) {
        result.resize(size_t(length));
        vsnprintf(result.data(), size_t(length) + 1, format, argumentsAgain);
    }
    va_end(argumentsAgain);
    return result;
}

void VN_mrpipeFPRINTF(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const std::string text = formatted(format, arguments);
    va_end(arguments);

    vn_mrpipeWrite(text);
}

// ---- Values

std::string vn_sceneQuoted(std::string_view text)
{
    std::string quoted = "\"" + std::string(text) + "\"";
    // The subspan leaves out the outer quotes: a"b becomes "a'b", two characters longer than the
    // input.
    for (char &c : std::span(quoted).subspan(1, text.size()))
        c = c == '"' ? '\'' : c == '\n' || c == '\r' ? ' ' : c;
    return quoted;
}

static bool isWordCharacter(char c)
{
    // isalnum is undefined for most negative values, hence the cast. Bytes from 0x80 pass, which
    // keeps UTF-8 letters whole, and c itself is tested because strchr also finds the terminating
    // null.
    return isalnum(static_cast<unsigned char>(c)) || static_cast<unsigned char>(c) >= 0x80 ||
           (c && strchr("_.-+:/", c));
}

bool vn_isSceneWord(std::string_view text)
{
    return !text.empty() && std::all_of(text.begin(), text.end(), isWordCharacter);
}

std::string vn_sceneWord(std::string_view text)
{
    std::string word(text);
    for (char &c : word)
        if (!isWordCharacter(c))
            c = '_';
    return word;
}

std::string vn_sceneNumber(float value)
{
    char text[64];
    // to_chars ignores the locale. The largest float has 39 digits before the point, so with sign,
    // point and six decimals 47 characters are enough.
    const auto end = std::to_chars(text, text + sizeof text, double(value), std::chars_format::fixed, 6).ptr;
    return {text, end};
}

// ---- Messages

// The message may come from the translator's thread, so this function never draws on a screen.
static void tell(int severity, const char *kind, const char *beforeModel, const std::string &text)
{
    std::string message = std::string(vn_miText.progname) + ": " + kind;
    if (vn_miText.model_name)
        message += std::string(beforeModel) + vn_miText.model_name;
    message += ": " + text;

    if (VN_standaloneRenderer) {
        VN_statusDisplayMessage(message.c_str(), severity);
    } else {
        fprintf(stderr, "%s\n", message.c_str());
        fflush(stderr);
    }
}

void sfatal(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const std::string text = formatted(format, arguments);
    va_end(arguments);

    tell(VN_SEVERITY_ERROR, "ERROR", " in model ", text);
    throw vn_TranslationEnd{VN_TRACER_FAULT};
}

void swarning(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const std::string text = formatted(format, arguments);
    va_end(arguments);

    tell(VN_SEVERITY_WARNING, "WARNING", ", model ", text);
}

void sdebug(const char *format, ...)
{
    if (!vn_miText.debug_flag)
        return;

    va_list arguments;
    va_start(arguments, format);
    const std::string text = formatted(format, arguments);
    va_end(arguments);

    fprintf(stderr, "%s: ", vn_miText.progname);
    if (vn_miText.model_name)
        fprintf(stderr, "model %s: ", vn_miText.model_name);
    fputs(text.c_str(), stderr);
}

int VN_mrfileConvertToUnix(const char *source, char *target, int size)
{
    if (source != target && size > 0) {
        // One byte is kept for the null: size 8 copies at most 7 characters. Equal pointers skip
        // the copy, since memcpy forbids overlap.
        const size_t length = strnlen(source, size_t(size) - 1);
        memcpy(target, source, length);
        target[length] = 0;
    }
    return 1;
}
