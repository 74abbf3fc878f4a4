#pragma once

#include <stdint.h>

// The digitising tablet on a serial port, which can stand in for the mouse.

extern int32_t VN_tabletActive; // the port's descriptor, 0 = not in use

// GL device held: 103 left, 102 middle, 101 right, 0 none; written by VN_tabletGetData
extern int32_t VN_tabletButton;

void VN_tabletGetData(); // one poll, without waiting; does nothing without a tablet

// the same, and takes a release out of the GL queue: in every round of a drag loop
void VN_tabletGetButtonUpEvent();
