#pragma once

#include <span>

#include "core/model/active_module.h"
#include "core/model/current_scene.h"

// A module consists of two tables: the functions of its commands, and the meaning of clicks in views for each of its
// modes. All modules share the event loop. rsrc/ui/menus.txt and panels.txt give menu entries and buttons the names of
// their commands; an entry is greyed if no table has its command.

using VN_ClientFunc = void (*)(VN_Event **event);

// Makes a table function that calls Function(Arguments...). If Function takes an event or a graph list, the present one
// is passed as the first argument
template <auto Function, auto... Arguments>
void vn_call(VN_Event **event)
{
    using F = decltype(Function);
    if constexpr (std::is_invocable_v<F, VN_Event **, decltype(Arguments)...>)
        Function(event, Arguments...);
    else if constexpr (std::is_invocable_v<F, VN_Event *, decltype(Arguments)...>)
        Function(*event, Arguments...);
    else if constexpr (std::is_invocable_v<F, VN_GrafList *, decltype(Arguments)...>)
        Function(vn_currentGrafList(), Arguments...);
    else
        Function(Arguments...);
}

bool vn_requireSelection(); // shows a warning if nothing is selected

// For commands that need a selection
template <auto Function, auto... Arguments>
void vn_onSelected(VN_Event **event)
{
    if (vn_requireSelection())
        vn_call<Function, Arguments...>(event);
}

struct VN_ModuleCommand {
    const char *name;
    VN_ClientFunc run = nullptr; // null: the command enters `mode`
    int mode = 0;
    void (*after)() = nullptr;

    constexpr VN_ModuleCommand(const char *command, VN_ClientFunc does, void (*then)() = nullptr)
        : name(command), run(does), after(then)
    {
    }
    constexpr VN_ModuleCommand(const char *command, int entered) : name(command), mode(entered) {}
};

struct VN_ModuleMode {
    int mode;
    const char *text;                  // null: no text
    const char *left, *middle, *right; // what the mouse buttons do
    VN_ClientFunc click;               // null: clicks do nothing
    void (*end)() = nullptr;          // called by the right button and Escape; null: the button calls `click`
    void (*whenFollowed)() = nullptr; // called when another mode begins
    void (*whenEscaped)(VN_Event *) = nullptr; // called before `end` if a key ends the mode
    const char *leftWithShift = nullptr; // help for the left button with Shift; null: the same as `left`
    int button = 0;                      // panel group that is lit while the mode is on
};

inline void vn_noCleanup() {} // for modes that need no cleaning up

struct VN_ModuleClient {
    VN_ModuleKind module;
    std::span<const VN_ModuleCommand> commands; // besides vn_sharedCommands
    std::span<const VN_ModuleMode> modes;
    int32_t *mode;
    void (*runCustomEffect)(int menuId, int entry);
    void (*mark)() = nullptr;        // sets the check marks, whenever the module begins
    void (*updateMarks)() = nullptr; // updates check marks that depend on the selection, after each event
};

// True: another module follows; false: clean up, or no more events can come
bool vn_clientRun(const VN_ModuleClient &client, VN_Event **event);
enum : int { VN_NO_MODE };
void vn_clientSetMode(const VN_ModuleClient &client, int mode, bool refresh = true);
void vn_enterMode(int mode); // in the running module
void vn_endMode();           // called by `click` to end its mode
bool vn_rightButtonEndsMode();
void vn_clientShowMode(const VN_ModuleClient &client);
// Runs the command of a toggle while its menu stays open
void vn_clientToggle(int menuId, int entry);

extern const VN_ModuleClient vn_modelModule, vn_motionModule, vn_actorModule, vn_matterModule, vn_toolsModule;

// Shared by the modules that work on the scene: selecting, viewing, showing and hiding, primitives, files, settings
extern const std::span<const VN_ModuleCommand> vn_sharedCommands;
extern const std::span<const VN_ModuleMode> vn_sharedModes;
void vn_showSelectionButtons(); // single or multiple selection, by the current graph list
