#pragma once

#include <string>

struct __VN_Dialog;

// What the simulated user of a test sees in dialogs, and does there. It is compared as a whole when the test ends
// (tests/accepted.h):
//
//     dialog cleanup: DISTANCE "0.010", MERGE_VERTICES on
//     COMPARE_ALL: DISTANCE grey
//     OK
//     dialog cleanup again: DISTANCE usable
//
// `drawn GRAPH 3f2a60c1` is the checksum of a picture that code draws into a dialog.
//
// When a dialog opens first, this tells what the program has changed in its definition. Later it tells what has changed
// since the user saw it last.

void transcriptBegin(); // after the dialogs were read, and before any of them opens
void transcriptShow(const __VN_Dialog &dialog, bool isNew);
void transcriptDo(const std::string &action);    // the next lines tell what followed
void transcriptTell(const std::string &message); // shown to the user
void transcriptEnd();
// Adds a checksum of all that is on the screen. To see it, set LUMACAST_PICTURES to a folder for the pictures
void transcriptScreen();
void keepScreen(std::string name); // as a picture in the folder LUMACAST_PICTURES, if that is set
std::string quotedText(const std::string &text);           // without what differs from run to run
std::string itemName(const __VN_Dialog &dialog, int item); // as in the dialog's table; 0: the dialog itself
