// What a new view starts with

#include <algorithm>
#include <string.h>

#include "core/graphic/fastplay.h"
#include "core/view/view.h"

void VN_ghostSetDefault(__VN_Grafport *view)
{
    VN_Ghost &ghost = view->ghost;
    ghost.ghAfter = ghost.ghBefore = ghost.ghStaticCount = 0;
    ghost.ghKeysAfter = ghost.ghKeysBefore = 2;
    // Before and after mirror each other: the first and third components change places, for the
    // keys too.
    static constexpr float after[] = {0, 0, 255}, before[] = {255, 0, 0}, keysAfter[] = {51, 0, 168},
                           keysBefore[] = {168, 0, 51};
    std::copy_n(after, 3, ghost.ghAfterColour);
    std::copy_n(before, 3, ghost.ghBeforeColour);
    std::copy_n(keysAfter, 3, ghost.ghKeysAfterColour);
    std::copy_n(keysBefore, 3, ghost.ghKeysBeforeColour);
}

void vn_ghostRelease(__VN_Grafport *view)
{
    // The deletion is skipped while this view's fast play is on, but ghActive is cleared and
    // VN_fastPlaySet(0) runs either way.
    if (!view->fastPlay.on)
        VN_fastPlayDeleteAll(view);
    view->ghost.ghActive = 0;
    VN_fastPlaySet(0);
}
