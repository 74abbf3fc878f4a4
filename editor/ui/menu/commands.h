#pragma once

#include <span>

// Which command an entry of the modules' menus or a button of their panels stands for. Commands have names: rsrc/ui/menus.txt
// and panels.txt give them to entries and buttons, from which the build makes these tables, and the modules' tables have the
// function for each (editor/ui/module/client.h). Several entries may do the same.

struct VN_CommandPlace {
    int group;       // of the panel, with the button that opens the menu
    int menu, entry; // menu 0: the button acts at once
    const char *command;
};

extern const std::span<const VN_CommandPlace> vn_commandPlaces[]; // by module

// Null: none
const char *vn_commandOfEntry(int module, int menu, int entry);
const char *vn_commandOfButton(int module, int group);

// Where module `to` has in the same menu what this entry does in module `from`: some entries aren't in all of them. -1:
// nowhere
int vn_entryInModule(int menu, int entry, int from, int to);

// Their check marks are set by vn_markCommand (core/editor_calls.h).
bool vn_commandIsMarked(const char *command); // in the running module

// Shows the keys of a held-key mode beside all entries that do this. heldFor: what the mouse does meanwhile; null: the keys
// act by themselves
void vn_showCommandKeys(const char *command, const char *keys, const char *heldFor);
