#pragma once

// Adapts the program to a new size of its window on the display. For loops that wait for the user: pages, views and
// dialogs are resized, and everything is redrawn. Returns false if the size hasn't changed.
bool vn_followDisplay();
