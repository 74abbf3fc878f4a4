/*
 * Holds the fixed table that links a device number, the characters of a key and its symbol on the
 * display, and searches it in three ways. The lookups share a linear search that returns the first
 * match or null, so where rows have a character in common, their order decides. The pointers they
 * return lead into the static table and stay valid as long as the program runs.
 */
#include <X11/keysym.h>

#include "platform/gl/gl.h"
#include "platform/gl/input.h"
#include "platform/gl/text_keys.h"

// The keys: their device, the characters they type and, where it isn't the character's code, their symbol on the
// display.
namespace gl
{

// The main keys come before the number pad, so '0' finds ZEROKEY and not PAD0, and 13 finds
// RETKEY. Pad keys are listed with the symbols they have without Num Lock, which is what
// Keyboard::key asks for. A row with symbol 0 must have a plain character, or it would match an
// empty symbol.
static const Key keys[] = {
    {AKEY, 'a', 'A', 0},
    {BKEY, 'b', 'B', 0},
    {CKEY, 'c', 'C', 0},
    {DKEY, 'd', 'D', 0},
    {EKEY, 'e', 'E', 0},
    {FKEY, 'f', 'F', 0},
    {GKEY, 'g', 'G', 0},
    {HKEY, 'h', 'H', 0},
    {IKEY, 'i', 'I', 0},
    {JKEY, 'j', 'J', 0},
    {KKEY, 'k', 'K', 0},
    {LKEY, 'l', 'L', 0},
    {MKEY, 'm', 'M', 0},
    {NKEY, 'n', 'N', 0},
    {OKEY, 'o', 'O', 0},
    {PKEY, 'p', 'P', 0},
    {QKEY, 'q', 'Q', 0},
    {RKEY, 'r', 'R', 0},
    {SKEY, 's', 'S', 0},
    {TKEY, 't', 'T', 0},
    {UKEY, 'u', 'U', 0},
    {VKEY, 'v', 'V', 0},
    {WKEY, 'w', 'W', 0},
    {XKEY, 'x', 'X', 0},
    {YKEY, 'y', 'Y', 0},
    {ZKEY, 'z', 'Z', 0},
    {ZEROKEY, '0', ')', 0},
    {ONEKEY, '1', '!', 0},
    {TWOKEY, '2', '@', 0},
    {THREEKEY, '3', '#', 0},
    {FOURKEY, '4', '$', 0},
    {FIVEKEY, '5', '%', 0},
    {SIXKEY, '6', '^', 0},
    {SEVENKEY, '7', '&', 0},
    {EIGHTKEY, '8', '*', 0},
    {NINEKEY, '9', '(', 0},
    {SPACEKEY, ' ', ' ', 0},
    {SEMICOLONKEY, ';', ':', 0},
    {COMMAKEY, ',', '<', 0},
    {MINUSKEY, '-', '_', 0},
    {LEFTBRACKETKEY, '[', '{', 0},
    {QUOTEKEY, '\'', '"', 0},
    {PERIODKEY, '.', '>', 0},
    {VIRGULEKEY, '/', '?', 0},
    {EQUALKEY, '=', '+', 0},
    {ACCENTGRAVEKEY, '`', '~', 0},
    {RIGHTBRACKETKEY, ']', '}', 0},
    {BACKSLASHKEY, '\\', '|', 0},
    {RETKEY, 13, 13, XK_Return},
    {TABKEY, 9, 9, XK_Tab},
    {ESCKEY, 27, 27, XK_Escape},
    {BACKSPACEKEY, 8, 8, XK_BackSpace},
    {DELKEY, 127, 127, XK_Delete},
    {PAD0, '0', '0', XK_KP_Insert},
    {PAD1, '1', '1', XK_KP_End},
    {PAD2, '2', '2', XK_KP_Down},
    {PAD3, '3', '3', XK_KP_Next},
    {PAD4, '4', '4', XK_KP_Left},
    {PAD5, '5', '5', XK_KP_Begin},
    {PAD6, '6', '6', XK_KP_Right},
    {PAD7, '7', '7', XK_KP_Home},
    {PAD8, '8', '8', XK_KP_Up},
    {PAD9, '9', '9', XK_KP_Prior},
    {PADPERIOD, '.', '.', XK_KP_Delete},
    {PADMINUS, '-', '-', XK_KP_Subtract},
    {PADENTER, 13, 13, XK_KP_Enter},
    {PADVIRGULEKEY, '/', '/', XK_KP_Divide},
    {PADASTERKEY, '*', '*', XK_KP_Multiply},
    {PADPLUSKEY, '+', '+', XK_KP_Add},
    {BREAKKEY, 0, 0, XK_Pause},
    {CAPSLOCKKEY, 0, 0, XK_Caps_Lock},
    {LEFTSHIFTKEY, 0, 0, XK_Shift_L},
    {RIGHTSHIFTKEY, 0, 0, XK_Shift_R},
    {LEFTCTRLKEY, 0, 0, XK_Control_L},
    {RIGHTCTRLKEY, 0, 0, XK_Control_R},
    {LEFTALTKEY, 0, 0, XK_Alt_L},
    {RIGHTALTKEY, 0, 0, XK_Alt_R},
    {LEFTARROWKEY, 0, 0, XK_Left},
    {DOWNARROWKEY, 0, 0, XK_Down},
    {RIGHTARROWKEY, 0, 0, XK_Right},
    {UPARROWKEY, 0, 0, XK_Up},
    {HOMEKEY, 0, 0, XK_Home},
    {ENDKEY, 0, 0, XK_End},
    {F1KEY, 0, 0, XK_F1},
    {F2KEY, 0, 0, XK_F2},
    {F3KEY, 0, 0, XK_F3},
    {F4KEY, 0, 0, XK_F4},
    {F5KEY, 0, 0, XK_F5},
    {F6KEY, 0, 0, XK_F6},
    {F7KEY, 0, 0, XK_F7},
    {F8KEY, 0, 0, XK_F8},
    {F9KEY, 0, 0, XK_F9},
    {F10KEY, 0, 0, XK_F10},
    {F11KEY, 0, 0, XK_F11},
    {F12KEY, 0, 0, XK_F12},
};

// Takes a test on a row, so the lookups differ in nothing but their condition.
template <class Test>
static const Key *find(const Test &test)
{
    for (const Key &key : keys)
        if (test(key))
            return &key;
    return nullptr;
}

const Key *keyOfDevice(int device)
{
    return find([device](const Key &key) { return key.device == device; });
}

const Key *keyOfSymbol(uint32_t symbol)
{
    // Symbols of ASCII characters equal their codes, so 'a' matches 0x61 without an entry of its
    // own. Shifted characters aren't compared: the symbol of 'A' finds no key.
    return find([symbol](const Key &key) {
        return key.symbol ? key.symbol == symbol : static_cast<uint32_t>(key.plain) == symbol;
    });
}

const Key *keyOfCharacter(char character)
{
    // Both '1' and '!' lead to ONEKEY, and the caller has to compare with shifted to learn whether
    // Shift is needed. '*' finds EIGHTKEY, which comes before the pad's key.
    return find([character](const Key &key) { return key.plain == character || key.shifted == character; });
}

} // namespace gl
