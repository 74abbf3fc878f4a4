#pragma once

// Questions and notices: a few lines and the buttons that the caller names. Without a screen no question is answered, and
// notices are told as messages.

// Waits for the button
void VN_dialogRequest(const char *line1, const char *line2, const char *line3, const char *button);
void VN_dialogRequestLong(const char *line1, const char *line2, const char *line3, const char *line4,
                          const char *line5, const char *button);

// The button that was pressed, from 0; -1 not shown: test == 0 or == 1, never truth
int VN_dialogRequest2(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2);
int VN_dialogRequest3(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2, const char *button3);
int VN_dialogRequest34(const char *line1, const char *line2, const char *line3, const char *button1,
                       const char *button2, const char *button3, const char *button4);

// 1 the first button, 0 the second or not shown
int request2states(const char *line1, const char *line2, const char *line3, const char *button1,
                   const char *button2);

// 1 "Ok", 0 "Cancel" or not shown
int VN_systemWarning(const char *line1, const char *line2, const char *line3);
void VN_systemNotice(const char *line1, const char *line2, const char *line3);

// Before something is deleted or lost. Escape is "Cancel" or "No" in every question, here Return is it, too. The button from
// 0, -1 not shown
int vn_dialogAskLoss(const char *line1, const char *line2, const char *line3, const char *button1,
                     const char *button2, const char *button3 = nullptr, const char *button4 = nullptr);
