/*
 * Declares the patch zip command, which is called with an event.
 */
#pragma once

struct VN_Event;

void vn_patchZip(VN_Event *event);
