#pragma once

#include <atomic>
#include <stdint.h>
#include <string>
#include <vector>

#include "core/matter/render/rencontrol.h"
#include "core/matter/scene_text.h"
#include "core/system/thread.h"

class ChildProcess;
struct VN_Camera;
struct VN_ElemDict;
struct vn_FinishedPicture;
struct VN_ProcData;
struct VN_RenControl;

// A render with the external ray tracer: the scene is written as text into a pipe, the tracer program reads it there,
// and its messages and finished rectangles come back through two more, each read by a thread.

// one run of the external tracer. On the caller's stack, which fills the first ten fields
struct VN_renderExecuteParms {
    VN_ElemDict *renderDict; // scene items to write
    VN_ElemDict *sceneDict;  // the scene's own, for its evaluation
    int32_t status;          // VN_TracerStatus
    VN_RenControl control;   // a copy
    // 1 all shown models; anything else (previews pass 0 or 2) only elements of selection state 1, 2,
    // 3 with their children: test == 1
    int32_t modelChoice;
    int32_t batch;       // on the caller's thread; no window, message thread or mutex
    VN_Camera **cameras; // copied from there before each frame
    int32_t nbCameras;   // = 1
    int32_t verbose;
    const char *sceneName;
    int32_t sceneOutput;  // = -1; the scene pipe; the translation closes it at its end
    int32_t mutex;        // = -1; id of VN_mutexCreate; guards GL, status line, window
    VN_ProcData procData; // installed in the translator thread
    int32_t mutexHeld;
    std::atomic<int32_t> stop; // set by the driver, polled by every thread and by the text writer
    int32_t mode;              // VN_TracerMode; sets the next five
    int32_t runTracer, tileWindow, dimFrames, frameLabel, waitAtEnd;
    int32_t catchFaults;       // = 1
    char *buffer;              // of the text, while it is written
    const char *tracerSetting; // value of VN_MI_TRACER
    const char *programName;   // VN_programName
    char *commandLine;         // also written into the scene header
    ChildProcess *tracer;      // in batch, while it runs; else null
    // of the pictures that this run has the tracer make; may be null
    std::vector<vn_FinishedPicture> *pictures;
};

enum VN_TracerMode : int32_t {
    VN_TRACER_PREVIEW,
    VN_TRACER_IN_WINDOW, // a sequence whose pictures are shown as they are traced
    VN_TRACER_TO_FILES,  // a sequence without a window
    VN_TRACER_SCENE_FILE // the text alone; no tracer runs
};

// Image pipe record, FIXED, host byte order: int32_t type, x min, x max, y min, y max; type 2 =
// rectangle, followed by its pixels (bytes red, green, blue, alpha; rows upward), 4 = frame or
// field done, 3 and 5 ignored. The preview's record is another: int32_t block size n, x min, y min,
// x max, y max, then one row of x max - x min + 1 pixels.

// 1 when the highlighted view can be rendered, else an error message; first step of a run
int VN_checkHighlightedWindow();

// marks the shaders in use; 0 only elements of selection state 1 to 3
void VN_mentalShaderScan(VN_ElemDict *render, VN_RenControl *control, int wholeScene);

// translates and traces; 0 refused or failed
int VN_mentalRunTracer(VN_renderExecuteParms *parms, int preview);
void VN_cleanupTranslator(VN_renderExecuteParms *parms); // after every run, failed ones too

// Writes the scene for all frames of a run, to its pipe or its scene files. `mode` and all that the caller fills stand.
// Throws vn_TranslationEnd (scene_text.h) when it can't go on; no lock, file or buffer is left behind then
void sequence_mental(VN_renderExecuteParms *parms);

// new: base.mi, base.frame.mi, or with field (-1 none); null out of memory
char *VN_generateMIPerFrameFileName(const char *base, int perFrame, int frame, int field);

// ---- Parts of a run

// the mode and the five switches that follow from it; `control` and `batch` stand
void vn_mrChooseMode(VN_renderExecuteParms *parms, int preview);

// 1 and a new path: `name` itself when it begins with "/", else found in VN_cwd or on PATH
int VN_mrfileGetExecFullpath(const char *name, char **fullPath);

// The program and its options that VN_MI_TRACER names; false: it names no program
bool vn_mrTracerWords(const char *setting, std::vector<std::string> *words);

// What the shaders in use give its compiler and linker. They come last: nobody can tell where a list of such words ends
void vn_mrAddShaderWords(std::vector<std::string> *words);

// A tracer with these words, one of which is its scene file, from start to end. Its exit status; -1: killed, or never started
int vn_mrRunOnFile(const std::vector<std::string> &words);
int VN_mrfileIsValidExec(const char *path); // a regular file that may be executed
