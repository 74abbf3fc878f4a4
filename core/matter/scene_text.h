#pragma once

#include <atomic>
#include <stdint.h>
#include <stdio.h>
#include <string>
#include <string_view>

// The text of a scene for the external ray tracer: where it goes, and the functions by which all writers add to it.
// There is one text at a time in the process.

// state of the writers
struct vn_MiText {

    // Where the text goes, set by VN_mrpipeSet
    int32_t outputFd;               // = -1: to `out`
    std::atomic<int32_t> *stopFlag; // the run's
    char **bufferSlot;              // the run's buffer field; the run frees it
    int32_t count;                  // bytes waiting, at most 16383

    int32_t debug_flag;                // VN_MI_DEBUG is set; these three are read at start-up
    int32_t optimizeDefeat, localMaps; // VN_MI_OPTIMIZE_DEFEAT, VN_MI_LCL_MAPS are
    const char *progname;              // begins the messages
    const char *vant_prefix;           // begins the names of the tracer's own shaders
    const char *model_name;            // model being written, for messages
    FILE *out;                         // takes the text while outputFd is -1; null: nobody does
};
extern vn_MiText vn_miText;

// How runs and their threads stand or ended
enum VN_TracerStatus : int32_t {
    VN_TRACER_DONE,
    VN_TRACER_TRANSLATING,
    VN_TRACER_STOPPED,
    VN_TRACER_BROKEN_PIPE, // or what came through it couldn't be read
    VN_TRACER_LOST,        // the records of a pipe make no sense any more
    VN_TRACER_FAULT = 6,
    VN_TRACER_NO_MEMORY
};

// Thrown where a translation can't go on: the run was stopped, the tracer has gone, or sfatal has told why. Whoever
// starts a translation catches it; the writers leave no lock and no block behind.
struct vn_TranslationEnd {
    int32_t status; // VN_TracerStatus: stopped, broken pipe or fault
};

// ---- Where the text goes

// Drops what waits. 0: no memory for the buffer, and nothing can be written
int VN_mrpipeSet(int descriptor, std::atomic<int32_t> *stopFlag, char **bufferSlot);
int VN_mrpipeFlush(); // 0: the descriptor takes no more, or the run was stopped

// The text goes to a descriptor for as long as this lives
class vn_TextOutput
{
  public:
    // The rest as for VN_mrpipeSet. Throws vn_TranslationEnd when there is no memory
    vn_TextOutput(int descriptor, std::atomic<int32_t> *stopFlag, char **bufferSlot);
    ~vn_TextOutput();
    vn_TextOutput(const vn_TextOutput &) = delete;

    static void flush(); // throws it when the text can't go out
};

// ---- Writing. All of these throw vn_TranslationEnd when the text can't go out

void VN_mrpipeFPRINTF(const char *format,
                      ...); // as printf, with a decimal point whatever the host's language
void VN_mrpipeFPUTC(int character);
void vn_mrpipeWrite(std::string_view text); // as it stands

// Values come from scenes and shader files: whatever stands in them, they must stay values in the text and never
// become statements.
std::string
vn_sceneQuoted(std::string_view text);           // in double quotes; quotes and line ends inside are replaced
std::string vn_sceneWord(std::string_view text); // one bare word; other characters become "_"
bool vn_isSceneWord(std::string_view text);      // it is one as it stands
std::string vn_sceneNumber(float value);         // six decimals

// The parameters that a shader of the user takes over from the tracer's own one of its kind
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
void VN_mentalPrintDefaultDeclare(VN_miDefParmType kind); // their declaration, without a line end

// A path as a name of a file: bounded copy, target may be source; always 1
int VN_mrfileConvertToUnix(const char *source, char *target, int size);

// ---- Messages, with the name of the model being written

[[noreturn]] void sfatal(const char *format, ...); // ends the translation
void swarning(const char *format, ...);
void sdebug(const char *format, ...); // only with debug_flag; the text brings its own line end
