#pragma once

// Modules and dialogs call this before they wait for the user. Saves if it is time, and ends the wait when the next
// save is due
void vn_autosaveWhileIdle();
