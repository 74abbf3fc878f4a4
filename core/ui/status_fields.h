#pragma once

// The status area of the main window, as status.cpp fills it.

// The message field: label and colour of the kind, a mark when the log holds news, and the end of the text
// where it is too long.
void vn_statusDrawMessage(const char *text, int kind, int unread);
