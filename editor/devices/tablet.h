#pragma once

#include <stdint.h>

// The digitising tablet on a serial port, which can replace the mouse: its pen moves the pointer and presses the mouse
// buttons. The file Tablet.rsrc in the current or in the resource directory describes the tablet:
//
//     NAME WACOM          or HITACHI, UNKNOWN
//     MODEL SD-420
//     MODE WACOMIV        or WACOMII, HITACHI, BITPAD1
//     PORT /dev/ttyS0
//     PRESSURE 1
//
// For other tablets, UNKNOWN_X, UNKNOWN_Y, RESOLUTION and BUTTON set the width, height, length of a count and number of
// buttons.

extern int32_t VN_tabletActive; // file descriptor of the port; 0: not in use

// GL device of the pressed button, such as gl::LEFTMOUSE; 0: none. Written by VN_tabletGetData()
extern int32_t VN_tabletButton;

int VN_tabletInit(); // 1: in use; 0: no file, or the user was told why not
void VN_tabletClose();

void VN_tabletGetData(); // reads what is there, without waiting; does nothing without a tablet

// Takes a release out of the GL queue. To be called in each round of a drag loop
void VN_tabletGetButtonUpEvent();
