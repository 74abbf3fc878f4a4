/*
 * Keeps fill patterns and cursor shapes in tables of the screen, under numbers, while a window
 * stores only the number that it uses. Definitions therefore lock the screen, and choices lock a
 * window. A cursor takes the size that curstype set last, so that call must come before defcursor.
 */
#include <algorithm>

#include "platform/gl/call.h"
#include "platform/gl/input.h"

// Fill patterns and cursors.
namespace gl
{

void defpattern(int number, int size, const uint16_t *rows)
{
    logCall(__func__, number, size);
    const auto lock = lockScreen();
    if (size != 16 || !rows)
        return wrongUse("a pattern that is not 16 x 16");
    if (!number) // 0 stays solid
        return;
    std::copy_n(rows, 16, screen().patterns[number].begin());
    // Windows refer to a pattern by number, so any of them may look different now; which ones use
    // it isn't checked.
    for (auto &[other, window] : screen().windows)
        window->stale = true;
}

void setpattern(int number)
{
    if (recorded<setpattern>(__func__, number)) // into an open object, which will call it
        return;
    if (const RestyledWindow window; window)
        window->pattern = number;
}

void curstype(int type)
{
    logCall(__func__, type);
    const auto lock = lockScreen();
    screen().cursorSize = type == CURSOR_32 ? 32 : 16;
}

void defcursor(int number, const uint16_t *rows)
{
    logCall(__func__, number);
    const auto lock = lockScreen();
    if (!rows)
        return;
    CursorShape &cursor = screen().cursors[number];
    cursor.size = screen().cursorSize;
    // A row takes size / 16 words, so 16 rows need 16 words and 32 rows need 64; the caller's
    // array must hold that many.
    cursor.rows.assign(rows, rows + cursor.size * cursor.size / 16);
    cursorChanged();
}

void curorigin(int number, int x, int y)
{
    logCall(__func__, number, x, y);
    const auto lock = lockScreen();
    screen().cursors[number].x = x;
    screen().cursors[number].y = y;
    cursorChanged();
}

void setcursor(int number, int unused1, int unused2)
{
    logCall(__func__, number, unused1, unused2);
    if (const LockedWindow window; window) {
        window->cursor = number;
        cursorChanged();
    }
}

static void showCursor(bool on)
{
    if (const LockedWindow window; window) {
        window->cursorShown = on;
        cursorChanged();
    }
}

void curson()
{
    logCall(__func__);
    showCursor(true);
}

void cursoff()
{
    logCall(__func__);
    showCursor(false);
}

} // namespace gl
