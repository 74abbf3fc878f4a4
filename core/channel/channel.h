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
// setup of a scene holds the drivers and the connections. A connection is a formula that gives a value to its target, a
// parameter of an object or a channel: "ball.etrnx = 2 * CHN mouse.x". A channel run computes the formulas step by step
// until the user ends the run, and can record the values as keys or as a take.
//
// Driver programs lie beside their descriptions, in the folders of installed drivers or in one that the user has
// chosen. A scene names a driver by its file name alone. chn_comm.h declares the memory that drivers share with a run;
// programs of drivers include driver_program.h. A run goes on without a driver that crashes or hangs.
//
// During a run (editor/devices/run.cpp), the connections are expressions of the scene (live_connections.cpp there), so
// that the update list evaluates them in the right order. Takes are played through the same connections, and so are the
// values that drivers have stored for times between the steps, when the user refines a recording (track.h).

enum VN_ChnDofType : int32_t { VN_CHN_UNUSED, VN_CHN_INPUT, VN_CHN_OUTPUT };

constexpr int vn_mostChannels = 1000; // of all drivers together
constexpr int vn_mostDrivers = 32;

// value = raw x scale + offset, clamped
struct _vn_ChnDof {
    std::string name;
    int32_t type = VN_CHN_INPUT;
    bool on = true;
    float offset = 0, scale = 1, min = -9999, max = 9999;

    // During a run: the raw value, read from the device or to be sent to it
    float value = 0;
    float time = 0;      // seconds since recording began
    bool fresh = false;  // the value was written in this step
    bool silent = false; // an input that has given no value since its driver started
};

enum VN_ChnRunMode : int32_t { VN_CHN_SYNCED, VN_CHN_FREE, VN_CHN_FREQUENCY };
enum VN_ChnRemote : int32_t { VN_CHN_LOCAL, VN_CHN_OTHER_MACHINE, VN_CHN_BROADCAST = 4 };

struct _vn_ChnDrv {
    std::string name;   // file name of the program
    std::string folder; // where the program was found; "": not looked for yet
    std::vector<_vn_ChnDof> dofs;
    std::vector<std::string> errors; // message of each error number
    bool on = true;
    VN_ChnRunMode runMode = VN_CHN_SYNCED;
    float frequency = 10; // Hz
    VN_ChnRemote remote = VN_CHN_LOCAL;
    std::string remoteHost, remoteDirectory;
    // Values of the driver's dialog, as a file's data section; kept if the dialog is missing
    std::string parameters;
};

// Data of an element of CHANNEL_DRIVERS during a run; passed to VN_chnGetValue and VN_chnSetValue
struct _vn_ChnDrvRef {
    _vn_Chns *setup;
    int32_t driver;
};

// Owns a parsed formula; copies are deep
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

// A connection: a formula "target = source"
struct channel_item_strct {
    vn_ChnFormula formula;
    std::string text; // as read from a file, until VN_chnUpdateItems parses it
    bool active = true;
    bool valid = false; // all objects and channels of the formula exist
    bool calibrated = false;
    float calibration[3] = {}; // not used here, but kept in files for other programs
};

struct _vn_Chns {
    std::vector<_vn_ChnDrv> drivers;
    std::vector<channel_item_strct> items; // connections; each has a target of its own
    bool capture = true, control = true;   // whether inputs and outputs are active; never both off
    bool showFrameRate = false;
    bool viewTools = true; // view tools may be used during a run
    bool fastInput = false;
    bool tracesValues = false;       // prints the values that drivers and runs exchange, on standard error
    std::string takeDirectory = "."; // takes lie in "DIRECTORY/NAME.CHD/TAKE.0001", a file for each driver
    std::string takeName = "default";
    int32_t takeNumber = 1, lastTake = -1; // of the next take, and of the last one recorded here
    bool loadsLastTake = false;            // switch of the dialog; a run that records a take sets it
    std::string takePath;                  // the take that was loaded last, used if loadsLastTake is off
    float takeFrom = 0, takeTo = 30;       // the part of the take that is used, in seconds
};

extern _vn_Chns *vn_vantChn;      // the current setup; may be null
extern _vn_Chns *vn_chnPrevSetup; // the setup from before a load, until VN_chnSetupMerge

_vn_Chns *VN_chnGetChannelSetup();
void VN_chnSetChannelSetup(_vn_Chns *setup); // doesn't free the former setup
void VN_chnInitialisation();                 // creates the setup if there is none
void vn_chnDispose(_vn_Chns *setup);
int VN_chnSetupDefault(); // 1: no connections and no driver but the mouse, so there is nothing to save

// ---- With the scene. A load calls VN_chnSetupGet, VN_chnUpdateItems and VN_chnSetupMerge in this order

void VN_chnSetupGet(const char *path); // reads a setup, and keeps the former one for VN_chnSetupMerge
void VN_chnUpdateItems(int newOnly);   // parses the formulas; 1: names mean only objects of this load
int VN_chnSetupMerge();                // adds the loaded setup to the former one; 0: one of them is missing
int VN_chnSetupSave(const char *path); // 1: the file was written completely
void VN_chnGrafNodeDelete(__VN_GrafNode *node); // removes the connections that use the node's object

// ---- Channels by name and value

int VN_chnMatchNames(const char *driverName, const char *dofName, int *driver, int *dof); // 0: unknown names
int VN_chnGetDofType(int driver, int dof);                                                // VN_ChnDofType
void VN_chnGetDriverAndDofNames(int driver, int dof, char **driverName, char **dofName);  // new strings
float VN_chnGetValue(_vn_ChnDrvRef *driver, int dof, float time); // calibrated; 0 if the channel is no input
void VN_chnSetValue(_vn_ChnDrvRef *driver, int dof, float value);

// ---- Commands

void VN_chnActivateSelection(int on); // switches the connections of the selected objects on or off
void vn_chnCalibrateReset(int selectedOnly);

// Reading creates the setup if there is none; without one, writing does nothing
void VN_getChnMenuState(int *capture, int *control, int *frameRate, int *viewTools);
void VN_setChnMenuState(int capture, int control, int frameRate, int viewTools);

enum VN_ChannelOperations : int32_t {
    VN_CHN_RUN_KEYFRAME = 1, // sets keys at single frames, when the user asks for them
    VN_CHN_RUN_RECORD = 3,   // sets keys for all the time that the user records
    VN_CHN_RUN_LIVE = 9,     // records nothing
    VN_CHN_RUN_TAKE = 17     // like KEYFRAME, and input can be recorded as takes
};

// For driver programs with a dialog, which describe their channels themselves (custom_effect.h)
void VN_chnDrvDialogUpd(_vn_ChnDrv *driver); // fills the dialog before it is shown
// Reads the channels of `driver`. driver null: adds one to the setup, or replaces the one of this name
void VN_chnDrvCusRead(custom_effect_list_struct *effect, FILE *file, _vn_ChnDrv *driver);
void VN_chnDrvCusOK(_vn_ChnDrv *driver); // reads the driver's values from its dialog
