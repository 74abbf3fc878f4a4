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

// The keyboard of a display, with the display's own key map. It may have several layouts, which the user can switch.
class Keyboard
{
  public:
    void read(xcb_connection_t *display);
    bool isChange(int event) const; // event: the event's type. True: the keyboard has to be read again

    // Call for each press and release, with the modifiers and the layout of the event
    void update(int code, bool down, uint16_t state);
    void forgetHeldKeys() { heldAltGr = 0; } // call when the releases of held keys won't be reported

    // For a key that was pressed
    const Key *key(int code) const; // null: the key has no device
    int typed(int code, const Key *key) const; // of Latin-1; 0: none, or none yet after a dead key

  private:
    struct Release {
        void operator()(xkb_keymap *map) const;
        void operator()(xkb_state *state) const;
        void operator()(xkb_compose_state *state) const;
    };
    void readSimple(xkb_context *context, xcb_connection_t *display);

    int changeEvent = -1;
    bool isSimple = false; // the display reports only key symbols, as through `ssh -X`
    int heldAltGr = 0;     // code of the key that is held as AltGr, or 0
    std::unique_ptr<xkb_keymap, Release> map;
    std::unique_ptr<xkb_state, Release> state;
    std::unique_ptr<xkb_compose_state, Release> marks; // dead keys and Compose
};

} // namespace gl
