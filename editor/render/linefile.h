#pragma once

// Line files, as the Tools module handles them

int vn_dialogLinShow(int sequence); // plays one file, or a sequence; 0 cancelled or refused
int vn_dialogLinInfo();             // tells what a file holds; 0 nothing shown
void vn_dialogLaserWriter();        // prints
