#pragma once

#include <stdint.h>

// The digitising tablet on a serial port, which can stand in for the mouse: its pen moves the pointer and presses the
// mouse's buttons. The file Tablet.rsrc says which one it is, in the current directory or in the resource directory:
//
//     NAME WACOM          or HITACHI, UNKNOWN
//     MODEL SD-420
//     MODE WACOMIV        or WACOMII, HITACHI, BITPAD1
//     PORT /dev/ttyS0
//     PRESSURE 1
//
// and for others UNKNOWN_X, UNKNOWN_Y, RESOLUTION and BUTTON: width, height, the length of one count, and how many buttons.

extern int32_t VN_tabletActive; // the port's descriptor, 0 = not in use

// GL device held: 103 left, 102 middle, 101 right, 0 none; written by VN_tabletGetData
extern int32_t VN_tabletButton;

int VN_tabletInit(); // 1 in use; 0 no such file, or the port can't be used, and that is told
void VN_tabletClose();

void VN_tabletGetData(); // one poll, without waiting; does nothing without a tablet

// takes a release out of the GL queue: in every round of a drag loop
void VN_tabletGetButtonUpEvent();
