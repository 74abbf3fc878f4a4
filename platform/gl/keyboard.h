#pragma once

#include <stdint.h>

#include <memory>

struct xcb_connection_t;
struct xkb_compose_state;
struct xkb_context;
struct xkb_keymap;
struct xkb_state;

namespace gl
{

struct Key;

// The keyboard of a display, by the display's own rules. It may have several layouts, among which its user changes.
class Keyboard
{
  public:
    void read(xcb_connection_t *display);
    bool isChange(int event) const; // by its type: the keyboard has to be read again

    // Each press and release, with the modifiers and the layout that the event tells
    void take(int code, bool down, uint16_t state);
    void letGo() { third = 0; } // its releases aren't told

    // Of a key that was pressed
    const Key *key(int code) const; // null: none that has a device
    int typed(int code,
              const Key *key) const; // a character of Latin-1; 0: none, or not yet, as after a dead key

  private:
    struct Release {
        void operator()(xkb_keymap *map) const;
        void operator()(xkb_state *state) const;
        void operator()(xkb_compose_state *state) const;
    };
    void readSimple(xkb_context *context, xcb_connection_t *display);

    int changeEvent = -1;
    bool isSimple = false; // the display tells symbols alone, as through `ssh -X`
    int third = 0;         // the key that is held as AltGr
    std::unique_ptr<xkb_keymap, Release> map;
    std::unique_ptr<xkb_state, Release> state;
    std::unique_ptr<xkb_compose_state, Release> marks; // dead keys and Compose
};

} // namespace gl
