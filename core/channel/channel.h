#pragma once

#include <stdint.h>
#include <stdio.h>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/expression.h"

struct __VN_GrafNode;
struct _vn_Chns;
struct custom_effect_list_struct;

// Input channels: devices move objects of the scene, and objects drive devices. Each device has a driver program, which
// offers its channels (degrees of freedom, DOFs): numbers that are read from the device or sent to it. The channel
// setup of a scene holds the drivers and the connections: a target, which is a parameter of an object or a channel, and
// the formula that gives its value, "ball.etrnx = 2 * CHN mouse.x". A run carries the values step by step, and into keys
// or a take too, until the user ends it.
//
// Driver programs lie beside their descriptions, in the folder of the installed ones or where the user has chosen one. A
// scene names them by their file names alone. What they share with a run stands in chn_comm.h; their authors include
// driver_program.h.

enum VN_ChnDofType : int32_t { VN_CHN_UNUSED, VN_CHN_INPUT, VN_CHN_OUTPUT };

constexpr int vn_mostChannels = 1000; // of all drivers together
constexpr int vn_mostDrivers = 32;

// value = raw x scale + offset, clamped
struct _vn_ChnDof {
    std::string name;
    int32_t type = VN_CHN_INPUT;
    bool on = true;
    float offset = 0, scale = 1, min = -9999, max = 9999;

    // Of the run: raw, as the device gave it or shall get it
    float value = 0;
    float time = 0;      // seconds since recording began
    bool fresh = false;  // it has come in this step
    bool silent = false; // none has come since its driver began
};

enum VN_ChnRunMode : int32_t { VN_CHN_SYNCED, VN_CHN_FREE, VN_CHN_FREQUENCY };
enum VN_ChnRemote : int32_t { VN_CHN_LOCAL, VN_CHN_OTHER_MACHINE, VN_CHN_BROADCAST = 4 };

struct _vn_ChnDrv {
    std::string name;   // file name of its program
    std::string folder; // where that was found; "": it is looked for
    std::vector<_vn_ChnDof> dofs;
    std::vector<std::string> errors; // what its error numbers mean
    bool on = true;
    VN_ChnRunMode runMode = VN_CHN_SYNCED;
    float frequency = 10; // Hz
    VN_ChnRemote remote = VN_CHN_LOCAL;
    std::string remoteHost, remoteDirectory;
    std::string
        parameters; // of its dialog, as the data section of a file; kept where the dialog isn't installed
};

// Data of an element of CHANNEL_DRIVERS during a run; VN_chnGetValue takes it
struct _vn_ChnDrvRef {
    _vn_Chns *setup;
    int32_t driver;
};

// A formula, copied and freed with what holds it
class vn_ChnFormula
{
  public:
    explicit vn_ChnFormula(VN_Expression *parsed = nullptr) : expression(parsed) {}
    vn_ChnFormula(const vn_ChnFormula &other) : expression(VN_expDataCopy(other.expression)) {}
    vn_ChnFormula(vn_ChnFormula &&other) noexcept : expression(other.release()) {}
    vn_ChnFormula &operator=(vn_ChnFormula other) noexcept
    {
        std::swap(expression, other.expression);
        return *this;
    }
    ~vn_ChnFormula();

    VN_Expression *get() const { return expression; }
    VN_Expression *release() { return std::exchange(expression, nullptr); }
    std::string text(const expr_node *node) const;
    expr_node *target() const; // null before it is parsed
    expr_node *source() const;

  private:
    VN_Expression *expression;
};

// A connection
struct channel_item_strct {
    vn_ChnFormula formula;
    std::string text; // of the file, until VN_chnUpdateItems parses it
    bool active = true;
    bool valid = false; // all that it names exists
    bool calibrated = false;
    float calibration[3] = {}; // kept for other programs
};

struct _vn_Chns {
    std::vector<_vn_ChnDrv> drivers;
    std::vector<channel_item_strct> items; // no two of one target
    bool capture = true, control = true;   // inputs run, outputs run; never both off
    bool showFrameRate = false;
    bool viewTools = true; // may be used during a run
    bool fastInput = false;
    bool tracesValues = false;       // what passes between drivers and runs, on standard error
    std::string takeDirectory = "."; // takes lie in "DIRECTORY/NAME.CHD/TAKE.0001", a file for each driver
    std::string takeName = "default";
    int32_t takeNumber = 1, lastTake = -1; // the next one, the last one made here
    bool loadsLastTake = false;            // as the dialog was left; a run that ends in a take sets it
    std::string takePath;                  // else the take loaded last
    float takeFrom = 0, takeTo = 30;       // seconds of it
};

extern _vn_Chns *vn_vantChn;      // the current setup; may be null
extern _vn_Chns *vn_chnPrevSetup; // the one before a load, until the merge

_vn_Chns *VN_chnGetChannelSetup();
void VN_chnSetChannelSetup(_vn_Chns *setup); // the former is not freed
void VN_chnInitialisation();                 // makes the setup, if there is none
void vn_chnDispose(_vn_Chns *setup);
int VN_chnSetupDefault(); // 1 nothing worth saving

// ---- With the scene

void VN_chnSetupGet(const char *path); // reads one, keeps the former for VN_chnSetupMerge
void VN_chnUpdateItems(int newOnly);   // parses the connections read; 1: names mean objects of this load
int VN_chnSetupMerge();                // 1 merged; call in this order
int VN_chnSetupSave(const char *path); // 1: the file is whole
void VN_chnGrafNodeDelete(__VN_GrafNode *node); // connections of a node that goes

// ---- Channels by name and value

int VN_chnMatchNames(const char *driverName, const char *dofName, int *driver, int *dof); // 0 unknown
int VN_chnGetDofType(int driver, int dof);                                                // VN_ChnDofType
void VN_chnGetDriverAndDofNames(int driver, int dof, char **driverName, char **dofName);  // new texts
float VN_chnGetValue(_vn_ChnDrvRef *driver, int dof, float time); // driver: the element's data
void VN_chnSetValue(_vn_ChnDrvRef *driver, int dof, float value);

// ---- Commands

void VN_chnActivateSelection(int on);      // connections of the selected objects
void vn_chnCalibrateReset(int selectedOnly);

// makes a missing setup
void VN_getChnMenuState(int *capture, int *control, int *frameRate, int *viewTools);
void VN_setChnMenuState(int capture, int control, int frameRate, int viewTools);

enum VN_ChannelOperations : int32_t {
    VN_CHN_RUN_KEYFRAME = 1, // keys of single frames, when the user asks
    VN_CHN_RUN_RECORD = 3,   // of all the time that the user records
    VN_CHN_RUN_LIVE = 9,     // nothing is kept
    VN_CHN_RUN_TAKE = 17     // as KEYFRAME; what the devices give can be recorded as takes
};

// Of driver programs with a dialog, which tell themselves what they offer (custom_effect.h)
void VN_chnDrvDialogUpd(_vn_ChnDrv *driver); // its dialog, before it shows
void VN_chnDrvCusRead(custom_effect_list_struct *effect, FILE *file,
                      _vn_ChnDrv *driver); // null: into the setup
void VN_chnDrvCusOK(_vn_ChnDrv *driver);   // after its commands
