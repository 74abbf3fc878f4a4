#pragma once

#include <atomic>
#include <stdint.h>
#include <stdio.h>
#include <string>
#include <string_view>

// The text of a scene for the external ray tracer: where it goes, and the functions by which all writers add to it.
// There is one text at a time in the process.

// The state of the writers
struct vn_MiText {

    // Where the text goes, set by VN_mrpipeSet
    int32_t outputFd;               // = -1: to `out`
    std::atomic<int32_t> *stopFlag; // the run's
    char **bufferSlot;              // the run's buffer field; the run frees it
    int32_t count;                  // bytes in the buffer, at most 16383

    int32_t debug_flag;                // whether VN_MI_DEBUG was set when the process started
    int32_t optimizeDefeat, localMaps; // the same for VN_MI_OPTIMIZE_DEFEAT and VN_MI_LCL_MAPS
    const char *progname;              // messages begin with it
    const char *vant_prefix;           // the names of the tracer's own shaders begin with it
    const char *model_name;            // model being written, for messages
    FILE *out;                         // gets the text while outputFd is -1; null: the text is dropped
};
extern vn_MiText vn_miText;

// The state of a run or of one of its threads, or how it ended
enum VN_TracerStatus : int32_t {
    VN_TRACER_DONE,
    VN_TRACER_TRANSLATING,
    VN_TRACER_STOPPED,
    VN_TRACER_BROKEN_PIPE, // or its data couldn't be read
    VN_TRACER_LOST,        // a pipe delivers records that make no sense
    VN_TRACER_FAULT = 6,
    VN_TRACER_NO_MEMORY
};

// Thrown when a translation can't go on: the run was stopped, the tracer has ended, or sfatal has printed the reason.
// The function that starts a translation catches it; the writers release their locks and memory.
struct vn_TranslationEnd {
    int32_t status; // VN_TracerStatus: stopped, broken pipe or fault
};

// ---- Where the text goes

// Sets the output, and drops text that is still in the buffer. 0: no memory for a buffer, so nothing can be written
int VN_mrpipeSet(int descriptor, std::atomic<int32_t> *stopFlag, char **bufferSlot);
int VN_mrpipeFlush(); // 0: the descriptor takes no more, or the run was stopped

// Sends the text to a descriptor for as long as the object lives
class vn_TextOutput
{
  public:
    // The other arguments are those of VN_mrpipeSet. Throws vn_TranslationEnd if there is no memory
    vn_TextOutput(int descriptor, std::atomic<int32_t> *stopFlag, char **bufferSlot);
    ~vn_TextOutput();
    vn_TextOutput(const vn_TextOutput &) = delete;

    static void flush(); // throws vn_TranslationEnd if the text can't be written
};

// ---- Writing. All of these throw vn_TranslationEnd if the text can't be written

// Like printf, with a decimal point in any locale
void VN_mrpipeFPRINTF(const char *format, ...);
void VN_mrpipeFPUTC(int character);
void vn_mrpipeWrite(std::string_view text); // writes the text unchanged

// Values come from scenes and shader files. Whatever they contain, these functions keep them values of the scene text,
// so that they never become statements.
// In double quotes; quotes and line ends inside are replaced
std::string vn_sceneQuoted(std::string_view text);
std::string vn_sceneWord(std::string_view text); // one bare word; other characters become "_"
bool vn_isSceneWord(std::string_view text);      // true: vn_sceneWord would change nothing
std::string vn_sceneNumber(float value);         // six decimals

// Kinds of shaders whose default parameters a shader of the user can take over from the tracer
enum VN_miDefParmType : int32_t {
    VN_MIPARM_MATERIAL,
    VN_MIPARM_LIGHT,
    VN_MIPARM_LENS,
    VN_MIPARM_VOLUME,
    VN_MIPARM_TEXTURE_LIST,
    VN_MIPARM_TEXTURE2D, // a picture on a surface
    VN_MIPARM_TEXTURE3D,
    VN_MIPARM_DISPLACEMENT_LIST
};
void VN_mentalPrintDefaultDeclare(VN_miDefParmType kind); // writes their declaration, without a line end

// Copies a path as a file name, cut to `size`; the target may be the source. Always returns 1
int VN_mrfileConvertToUnix(const char *source, char *target, int size);

// ---- Messages, with the name of the model being written

[[noreturn]] void sfatal(const char *format, ...); // ends the translation
void swarning(const char *format, ...);
void sdebug(const char *format, ...); // only with debug_flag; the text must end with its own newline
