#pragma once

#include <stdint.h>

#include <functional>
#include <memory>
#include <span>
#include <string>

#include "core/model/graflist/former_selection.h"

struct __VN_CustomStatus;
struct __VN_Model;
struct _vn_ChnDrv;
struct custom_command_list_struct;
struct custom_effect_list_struct;
struct QLN_Elem;

// What a run of an effect needs before it can go on
enum vn_CusNeed : int32_t {
    VN_CUS_NEEDS_NOTHING, // it is over
    VN_CUS_NEEDS_COMMAND, // `command` is for the user: carry it out, and call commandDone
    VN_CUS_NEEDS_ELEMENT  // an element as `wanted` says: call addElement or endElements
};

struct vn_CusWanted {
    std::string prompt;
    bool takesSeveral = false;
    bool mayEnd = false; // there are enough already
};

// The run of an effect that is applied to the current scene. It works until it needs its dialog or an object, and goes
// on with the answer:
//     while (const vn_CusNeed need = run->goOn()) ...
class vn_EffectRun
{
  public:
    virtual ~vn_EffectRun() = default;
    vn_EffectRun(const vn_EffectRun &) = delete;

    vn_CusNeed goOn();
    void commandDone(int answer); // 1, 0 with a warning, or negative on failure
    // Returns false if the element can't be used, which was reported. Then another one is needed
    virtual bool addElement(const QLN_Elem &picked);
    virtual void endElements(bool hasEnough); // false: the user gives up

    // Without the user: picks these elements, in the order in which the effect asks for them, and cancels its dialog.
    // An elemid of -1 ends a list. Returns the result
    int runAlone(std::span<const QLN_Elem> picked);

    custom_command_list_struct *command;
    vn_CusWanted wanted;
    int result = 1; // 1, 0 with a warning, or negative on failure, which was reported
    custom_effect_list_struct *instance = nullptr; // made by the run; null: the effect runs only once

  protected:
    vn_EffectRun(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time, int update,
                 _vn_ChnDrv *driver);
    virtual vn_CusNeed work() = 0; // what goOn does, and at the end of a failed run, the cleaning up
    vn_CusNeed runCommands(const std::function<bool(int type)> &isWanted); // from `command` on
    void abandonIcon(__VN_Model *icon); // deletes it, and restores the former selection

    __VN_CustomStatus *const module;
    custom_effect_list_struct *const effect;
    const float time;
    const int update;
    _vn_ChnDrv *const driver;

  private:
    const vn_FormerSelection selection; // which the icon replaces
    const custom_effect_list_struct *const formerInstance;
};

struct vn_EffectStart {
    float time = 0;
    bool update = false;          // evaluates an instance again
    bool hasDialog = false;       // lets the user change the values
    _vn_ChnDrv *driver = nullptr; // the channel driver that the effect sets up
};
std::unique_ptr<vn_EffectRun> vn_cusBeginRun(__VN_CustomStatus *module, custom_effect_list_struct *effect,
                                             const vn_EffectStart &start); // the effect must be loaded
