#pragma once

// Before the user is waited for, by modules and dialogs: saves when it is time, and ends the wait when the next save is due
void vn_autosaveWhileIdle();
