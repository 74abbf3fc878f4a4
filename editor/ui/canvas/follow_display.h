#pragma once

// While the program runs, its window on the display can get another size. For who waits for the user's next step: pages, views
// and dialogs follow, and all is drawn anew. False: nothing has changed.
bool vn_followDisplay();
