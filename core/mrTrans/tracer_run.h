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

// A render with the external ray tracer. The scene is written as text into a pipe, from which the tracer program reads
// it. Its messages and finished rectangles come back through two more pipes, each read by a thread. The tracer writes
// the pictures as files.
//
// translation/sequence.cpp writes the scene, frame by frame. For each frame it first collects the objects to write and
// gives them names (traced_scene.h), so that no statement refers to an object that isn't defined. Each kind of
// statement has its own file: pictures.cpp, lights.cpp, textures.cpp, view.cpp, materials.cpp, and objects.cpp with a
// _group.cpp file for each kind of geometry. samples/flat_tracer.cpp is a strict reader of these statements.

// One run of the external tracer. It lies on the caller's stack, and the caller fills the first ten fields
struct VN_renderExecuteParms {
    VN_ElemDict *renderDict; // the scene's objects to be written
    VN_ElemDict *sceneDict;  // the scene's own dictionary, for evaluating it
    int32_t status;          // VN_TracerStatus
    VN_RenControl control;   // a copy
    // 1: all visible models; any other value (previews pass 0 or 2): only elements whose selection state is 1, 2 or
    // 3, and their children. So compare with 1
    int32_t modelChoice;
    int32_t batch;       // 1: runs on the caller's thread, without window, message thread and mutex
    VN_Camera **cameras; // copied before each frame
    int32_t nbCameras;   // = 1
    int32_t verbose;
    const char *sceneName;
    int32_t sceneOutput;  // = -1; the scene pipe, which the translation closes at its end
    int32_t mutex;        // = -1; id of VN_mutexCreate; protects drawing, status line and window
    VN_ProcData procData; // used by the translator thread
    int32_t mutexHeld;
    std::atomic<int32_t> stop; // set by the driver, polled by every thread and by the text writer
    int32_t mode;              // VN_TracerMode; the next five fields follow from it
    int32_t runTracer, tileWindow, frameLabel, waitAtEnd;
    int32_t catchFaults;       // = 1
    char *buffer;              // holds the text while it is written
    const char *tracerSetting; // value of the environment variable VN_MI_TRACER
    const char *programName;   // VN_programName
    char *commandLine;         // also written into the scene header
    ChildProcess *tracer;      // in batch runs while the tracer runs; else null
    // The pictures that the tracer creates in this run; may be null
    std::vector<vn_FinishedPicture> *pictures;
};

enum VN_TracerMode : int32_t {
    VN_TRACER_PREVIEW,
    VN_TRACER_IN_WINDOW, // a sequence whose pictures are shown as they are traced
    VN_TRACER_TO_FILES,  // a sequence without a window
    VN_TRACER_SCENE_FILE // only writes the text; no tracer runs
};

// Record of the image pipe. The format is FIXED, in the byte order of the host: int32_t type, x min, x max, y min, y
// max. Type 2 is a rectangle, followed by its pixels (bytes red, green, blue, alpha; rows upward), 4 the end of a frame
// or field; 3 and 5 are ignored. The preview has other records: int32_t block size n, x min, y min, x max, y max, then
// one row of x max - x min + 1 pixels.

// Checks whether the highlighted view can be rendered: returns 1, or shows an error message. First step of a run
int VN_checkHighlightedWindow();

// Marks the shaders in use; wholeScene 0: only those of elements whose selection state is 1 to 3
void VN_mentalShaderScan(VN_ElemDict *render, VN_RenControl *control, int wholeScene);

// Translates the scene and traces it; 0: refused or failed
int VN_mentalRunTracer(VN_renderExecuteParms *parms, int preview);
void VN_cleanupTranslator(VN_renderExecuteParms *parms); // call it after every run, even if it failed

// Writes the scene for all frames of a run, to its pipe or its scene files. `mode` and all fields for the caller must
// be set. Throws vn_TranslationEnd (scene_text.h) if it can't go on; locks, files and buffers are released then
void sequence_mental(VN_renderExecuteParms *parms);

// Returns a new text: base.mi, base.frame.mi, or the same with the field; field -1: none. Null: out of memory
char *VN_generateMIPerFrameFileName(const char *base, int perFrame, int frame, int field);

// ---- Steps of a run

// Sets `mode` and the five fields that follow from it; `control` and `batch` must be set
void vn_mrChooseMode(VN_renderExecuteParms *parms, bool preview);

// 1: found. *fullPath is new: `name` itself if it begins with "/", else a path in VN_cwd or on PATH
int VN_mrfileGetExecFullpath(const char *name, char **fullPath);

// Splits VN_MI_TRACER into the program and its options; false: it names no program
bool vn_mrTracerWords(const char *setting, std::vector<std::string> *words);

// Adds the options that the shaders in use have for the tracer's compiler and linker. They must come last, since the
// end of such a list can't be recognized
void vn_mrAddShaderWords(std::vector<std::string> *words);

// Runs a tracer with these words, one of which is its scene file, and waits for it. Returns its exit status; -1: killed
// or not started
int vn_mrRunOnFile(const std::vector<std::string> &words);
int VN_mrfileIsValidExec(const char *path); // whether it is a regular file that may be executed
