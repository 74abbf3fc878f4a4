#pragma once

// Dialogs for line files in the Tools module

int vn_dialogLinShow(int sequence); // plays a file or a sequence; 0: cancelled or refused
int vn_dialogLinInfo();             // shows the content of a file; 0: nothing was shown
void vn_dialogLaserWriter();        // prints
