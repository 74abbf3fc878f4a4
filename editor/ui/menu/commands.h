#pragma once

#include <span>

// The commands behind the entries of module menus and the buttons of panels. rsrc/ui/menus.txt and panels.txt give each
// entry and button the name of its command, and the build makes these tables from them. The modules' tables have a
// function for each name (editor/ui/module/client.h). Several entries may have the same command.

struct VN_CommandEntry {
    int group;       // of the panel; its button opens the menu
    int menu, entry; // menu 0: the button runs the command itself
    const char *command;
};

extern const std::span<const VN_CommandEntry> vn_commandEntries[]; // indexed by module

// Return null if there is no command
const char *vn_commandOfEntry(int module, int menu, int entry);
const char *vn_commandOfButton(int module, int group);

// Returns the entry of the same menu in module `to` that has the command of this entry in module `from`; -1: there is
// none, since some entries are missing in some modules
int vn_entryInModule(int menu, int entry, int from, int to);

// Sets the check marks of all entries for this command, in every module. Commands that switch a setting of
// vn_isSwitchedOn need no call: their marks are read from the setting
void vn_markCommand(const char *command, bool on);

// Shows the keys of a held-key mode beside all entries with this command. heldFor: what the mouse does while the keys
// are held; null: the keys act by themselves
void vn_showCommandKeys(const char *command, const char *keys, const char *heldFor);
