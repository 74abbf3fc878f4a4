#pragma once

#include <span>

#include "core/model/active_module.h"
#include "core/model/current_scene.h"

// A module is two tables: what its commands do, and what a click in a view means in each of its modes. The loop that reads
// its events is the same for all. Entries of menus and buttons have the names of their commands from rsrc/ui/menus.txt and
// panels.txt; an entry whose command no table has is grey.

using VN_ClientFunc = void (*)(VN_Event **event);

// The function that a row is for, called with the row's arguments, and where it takes one, behind the event or the current
// graph list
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

bool vn_anySelected(); // tells the user when nothing is

// For commands that have nothing to do without a selection
template <auto Function, auto... Arguments>
void vn_onSelected(VN_Event **event)
{
    if (vn_anySelected())
        vn_call<Function, Arguments...>(event);
}

struct VN_ModuleCommand {
    const char *name;
    VN_ClientFunc run = nullptr; // null: enters the mode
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
    const char *text;                      // null: no status
    const char *left, *middle, *right;     // what the mouse buttons do
    VN_ClientFunc click;                   // null: nothing
    void (*end)() = nullptr;               // the right button ends it, as Escape does; null: it is the click's
    void (*followed)() = nullptr;          // whenever another mode follows
    void (*escaped)(VN_Event *) = nullptr; // before, when a key ends it
    const char *leftWithShift = nullptr;   // what the left button does while Shift is held; null: the same
    int button = 0;                        // group of the panel that is lit as long as the mode lasts
};

inline void vn_justEnd() {} // for modes that leave nothing to clear up

struct VN_ModuleClient {
    VN_ModuleKind module;
    std::span<const VN_ModuleCommand> commands; // beside those that all modules share
    std::span<const VN_ModuleMode> modes;
    int32_t *mode;
    void (*customEffect)(int menuId, int entry);
    void (*mark)() = nullptr;          // its check marks, whenever it begins
    void (*markSelection)() = nullptr; // those that tell of what is selected, after each event
};

int vn_clientRun(const VN_ModuleClient &client,
                 VN_Event **event); // 1 left, 0 cleaned up, or no event can come
void vn_clientSetMode(const VN_ModuleClient &client, int mode, int refresh = 1);
void vn_enterMode(int mode); // of the running module
void vn_endMode();           // called by a click: it was the last of its mode
void vn_clientShowMode(const VN_ModuleClient &client);
void vn_clientToggle(int menuId,
                     int entry); // while the menu stays open: the running module does what it says

extern const VN_ModuleClient vn_modelModule, vn_motionModule, vn_actorModule, vn_matterModule, vn_toolsModule;

// What the scene's modules share: selecting, looking, showing and hiding, primitives, files, settings
extern const std::span<const VN_ModuleCommand> vn_sharedCommands;
extern const std::span<const VN_ModuleMode> vn_sharedModes;
void vn_showSelectionButtons(); // single or multiple, as the current graph list has it
