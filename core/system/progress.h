#pragma once

#include <stdint.h>

// Tells the user how far the program's work has come

// "..., please wait": stands in the status area until the program waits for the user
void vn_statusWork(const char *text);

void VN_showActivity(); // the work goes on; cheap enough for inner loops

// For work whose length is known
void VN_dialogInProgressOpen(const char *title);
void VN_dialogInProgressSet(const char *label, float percent);          // 0 to 100
void VN_dialogInProgressSetTexts(const char *title, const char *label); // shown with the next percentage
void VN_dialogInProgressRedraw();
int VN_dialogInProgressIsOpen();
void VN_dialogInProgressClose();

// = 1. Bit 0 set: progress with a known length is shown, and lists. Use VN_cusDsoGetRefreshFlag and
// VN_cusDsoSetRefreshFlag (core/opensyst/custom_dso.h)
extern int32_t vn_cusRefreshFlags;
