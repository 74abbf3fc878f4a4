#pragma once

// Before something is deleted or lost. Escape is "Cancel" or "No" in every question, here Return is it, too. The button from
// 0, -1 not shown
int vn_dialogAskLoss(const char *line1, const char *line2, const char *line3, const char *button1,
                     const char *button2, const char *button3 = nullptr, const char *button4 = nullptr);
