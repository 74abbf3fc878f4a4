#pragma once

#include <stdint.h>

// The copy of the scene in the database "BACKUP", which is saved anew at every period. Where that holds another user's scene, it
// goes into a folder beside it.

extern int32_t VN_backupActive;    // autosave is on
extern int32_t VN_autosaveperiode; // seconds
extern int64_t VN_autosavetime;    // of the last save

void vn_autosaveWhenDue(); // after each event

int vn_saveUnderWay(); // its number, also while it asks the user something; 0: there is none
