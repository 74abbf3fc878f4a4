#pragma once

#include <stdint.h>

// Autosave writes a copy of the scene into the database "BACKUP", replacing it at every period. If that database holds
// another user's scene, the copy goes into a folder beside it.

extern int32_t VN_backupActive;    // autosave is on
extern int32_t VN_autosaveperiode; // seconds
extern int64_t VN_autosavetime;    // of the last save

void vn_autosaveWhenDue(); // to be called after each event

int vn_saveUnderWay(); // the number of the save, also while it asks the user something; 0: none is under way
