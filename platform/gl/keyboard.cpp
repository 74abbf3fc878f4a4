/*
 * Translates the key codes of an X display into the program's keys and Latin-1 characters.
 * Keyboard::read gets the key map, either through the XKB extension or, without it, by writing a
 * map as text from the plain symbol table. The update method then brings the xkb state to the
 * modifiers and layout of an event, and key and typed look the code up in that state, so update
 * has to come first for a press. If no map could be made, the state stays null, and the lookups
 * find nothing.
 */
#include "platform/gl/keyboard.h"

#include <stdlib.h>
#include <string.h>
// The word is a keyword in C++, so the header wouldn't compile as it is. The #undef has to come
// before <string>, which needs the real keyword.
#define explicit explicitly // a field in the xkb header has this name
#include <xcb/xkb.h>
#undef explicit
#include <xkbcommon/xkbcommon-compose.h>
#include <xkbcommon/xkbcommon-x11.h>
#include <xkbcommon/xkbcommon.h>

#include <string>

#include "platform/gl/input.h"

namespace gl
{

// The deleters of the unique_ptrs. They drop one reference, as the library counts them: an
// xkb_state keeps its key map alive by itself.
void Keyboard::Release::operator()(xkb_keymap *map) const
{
    xkb_keymap_unref(map);
}

void Keyboard::Release::operator()(xkb_state *state) const
{
    xkb_state_unref(state);
}

void Keyboard::Release::operator()(xkb_compose_state *state) const
{
    xkb_compose_state_unref(state);
}

// ---- Displays that report only key symbols ----

// The symbols of a key. Its columns are the first layout without and with shift, the second layout likewise, then
// AltGr.
static std::string symbolsOf(const xcb_keysym_t *columns, int count)
{
    // Columns that are absent or 0 keep the text "NoSymbol", the key map format's name for an
    // empty level.
    const auto name = [=](int column) {
        char text[64] = "NoSymbol";
        if (column < count && columns[column])
            xkb_keysym_get_name(columns[column], text, sizeof text);
        return std::string(text);
    };
    const bool hasThird = count > 4 && (columns[4] || (count > 5 && columns[5]));
    const std::string third = hasThird ? "," + name(4) + "," + name(5) : "";
    // Without a second layout the first is repeated, so that a switch of layouts doesn't silence
    // the key. The columns q, Q, 0, 0, at give "[q,Q,at,NoSymbol], [q,Q,at,NoSymbol]".
    const int second = count > 2 && columns[2] ? 2 : 0;
    return "[" + name(0) + "," + name(1) + third + "], [" + name(second) + "," + name(second + 1) + third +
           "]";
}

// Builds a key map from the symbols, with the modifiers that nearly all displays have.
void Keyboard::readSimple(xkb_context *context, xcb_connection_t *display)
{
    const xcb_setup_t *setup = xcb_get_setup(display);
    const int first = setup->min_keycode, count = setup->max_keycode - first + 1;
    const auto cookie = xcb_get_keyboard_mapping(display, setup->min_keycode, uint8_t(count));
    const std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(&free)> reply(
        xcb_get_keyboard_mapping_reply(display, cookie, nullptr), free);
    // The display's reply has only numbers for keys. This default map supplies names such as AD01,
    // which keyAt needs later.
    const std::unique_ptr<xkb_keymap, Release> usual(
        xkb_keymap_new_from_names(context, nullptr, XKB_KEYMAP_COMPILE_NO_FLAGS)); // has all key positions
    if (!reply || !usual)
        return;

    std::string codes, keys;
    const int columns = reply->keysyms_per_keycode;
    for (int i = 0; i < count; i++) {
        const char *keyName = xkb_keymap_key_get_name(usual.get(), xkb_keycode_t(first + i));
        const std::string name = "<" + (keyName ? keyName : std::to_string(first + i)) + ">";
        codes += name + "=" + std::to_string(first + i) + ";";
        keys += "key " + name + "{" +
                symbolsOf(xcb_get_keyboard_mapping_keysyms(reply.get()) + i * columns, columns) + "};";
    }
    // Key codes from the display end at 255, so 256 and 257 are free for two invented keys. They
    // tie AltGr to Mod5 and Num Lock to Mod2, whatever the display's own keys are.
    const std::string text = "xkb_keymap { xkb_keycodes { minimum=8; maximum=257; <third>=256; <num>=257;" +
                             codes +
                             "}; xkb_types { include \"complete\" }; xkb_compat { include \"complete\" };"
                             "xkb_symbols { key <third>{[ISO_Level3_Shift]}; modifier_map Mod5 {<third>};"
                             "key <num>{[Num_Lock]}; modifier_map Mod2 {<num>};" +
                             keys + "}; };";
    map.reset(xkb_keymap_new_from_string(context, text.c_str(), XKB_KEYMAP_FORMAT_TEXT_V1,
                                         XKB_KEYMAP_COMPILE_NO_FLAGS));
}

// ---- Reading ----

static xkb_compose_state *newComposeState(xkb_context *context)
{
    const char *language = nullptr;
    // Takes the first variable that isn't empty, in the order of precedence that locales have.
    for (const char *name : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (!language || !*language)
            language = getenv(name);
    xkb_compose_table *table = nullptr;
    for (const char *locale : {language, "C"}) // some locales have no compose table
        if (!table && locale && *locale)
            table = xkb_compose_table_new_from_locale(context, locale, XKB_COMPOSE_COMPILE_NO_FLAGS);
    xkb_compose_state *marks = table ? xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS) : nullptr;
    // The compose state holds its own reference to the table.
    xkb_compose_table_unref(table);
    return marks;
}

void Keyboard::read(xcb_connection_t *display)
{
    xkb_context *context = xkb_context_new(XKB_CONTEXT_NO_FLAGS);
    xkb_context_set_log_level(context, XKB_LOG_LEVEL_CRITICAL);
    uint8_t firstEvent;
    state.reset();
    map.reset();
    isSimple = !xkb_x11_setup_xkb_extension(
        display, XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
        XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, &firstEvent, nullptr);
    if (isSimple) {
        changeEvent = XCB_MAPPING_NOTIFY;
        readSimple(context, display);
    } else {
        constexpr uint16_t CHANGES = XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY,
                           ALL_PARTS = 0xff;
        // All XKB events share this one number, so it covers both kinds selected below. They are
        // selected before the map is fetched, so a change in between is still reported.
        changeEvent = firstEvent;
        xcb_xkb_select_events(display, XCB_XKB_ID_USE_CORE_KBD, CHANGES, 0, CHANGES, ALL_PARTS, ALL_PARTS,
                              nullptr);
        const int32_t device = xkb_x11_get_core_keyboard_device_id(display);
        map.reset(xkb_x11_keymap_new_from_device(context, display, device, XKB_KEYMAP_COMPILE_NO_FLAGS));
    }
    if (map)
        state.reset(xkb_state_new(map.get()));
    // Made once and kept when the keyboard is read again, as it depends on the locale and not on
    // the key map.
    if (!marks)
        marks.reset(newComposeState(context));
    xkb_context_unref(context);
}

bool Keyboard::isChange(int event) const
{
    return event == changeEvent;
}

// ---- Keys ----

void Keyboard::update(int code, bool down, uint16_t now)
{
    constexpr uint16_t MODIFIERS = 0xff, LAYOUT = 13; // the layout has two bits
    if (!state)
        return;
    // Bits 0 to 7 are modifiers, bits 13 and 14 the layout: 0x2001 means Shift in layout 1.
    uint32_t layout = now >> LAYOUT & 3;
    if (isSimple && now & XCB_MOD_MASK_5 && !heldAltGr) { // this modifier means AltGr or the second layout
        // With the modifier left in, the AltGr column would be chosen. So 0x80 without a held
        // AltGr becomes no modifier and layout 1.
        now &= uint16_t(~XCB_MOD_MASK_5);
        layout = 1;
    }
    xkb_state_update_mask(state.get(), now & MODIFIERS, 0, 0, 0, 0, layout);
    // Noted after the state is set, because an event carries the modifiers from before it: AltGr's
    // own press doesn't have Mod5 yet.
    if (down && xkb_state_key_get_one_sym(state.get(), xkb_keycode_t(code)) == XKB_KEY_ISO_Level3_Shift)
        heldAltGr = code;
    if (!down && heldAltGr == code)
        heldAltGr = 0;
}

// Letters that Latin-1 doesn't have lose their marks. Otherwise users who write Turkish or Polish couldn't type some
// letters of their names.
static int latinLetter(uint32_t letter)
{
    static constexpr uint32_t FIRST = 0x100; // first code of Latin Extended-A
    static constexpr char PLAIN[] = "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlLl"
                                    "LlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";
    if (letter < FIRST)
        return int(letter);
    // U+011F, a g with a breve, has index 31 and gives 'g'. Letters past the table give 0.
    return letter - FIRST < sizeof PLAIN - 1 ? PLAIN[letter - FIRST] : 0;
}

// Call once per press: it feeds the symbol to the compose state, so a second call would count as
// another key.
int Keyboard::typed(int code, const Key *key) const
{
    if (!state)
        return 0;
    const xkb_keysym_t symbol = xkb_state_key_get_one_sym(state.get(), xkb_keycode_t(code));
    if (marks && xkb_compose_state_feed(marks.get(), symbol) == XKB_COMPOSE_FEED_ACCEPTED) {
        const xkb_compose_status status = xkb_compose_state_get_status(marks.get());
        if (status == XKB_COMPOSE_COMPOSING)
            return 0;
        if (status == XKB_COMPOSE_COMPOSED) {
            return latinLetter(xkb_keysym_to_utf32(xkb_compose_state_get_one_sym(marks.get())));
        }
    }
    // If a dead key doesn't combine with the next key, the dead key is ignored.
    if (key && key->symbol && key->plain)
        return key->plain;
    // Keys like Return and those of the number pad were answered from the key table above, so
    // control codes can be dropped here.
    const uint32_t letter = xkb_keysym_to_utf32(symbol);
    return letter >= ' ' ? latinLetter(letter) : 0;
}

// If no layout gives the key a known letter or digit, its position on the keyboard decides. The name of a position
// consists of row and column: AD01 is the key Q.
static const Key *keyAt(const char *keyName)
{
    static constexpr struct {
        const char *row, *keys;
    } ROWS[] = {{"AE", "1234567890"}, {"AD", "qwertyuiop"}, {"AC", "asdfghjkl"}, {"AB", "zxcvbnm"}};
    for (const auto &[row, keys] : ROWS)
        if (keyName && strlen(keyName) == 4 && strncmp(keyName, row, 2) == 0) {
            // AD01 gives column 0 and AE10 gives 9. AD11 gives 10, past the end of its row, so it
            // has no key.
            const int column = (keyName[2] - '0') * 10 + keyName[3] - '1';
            return column >= 0 && column < int(strlen(keys)) ? keyOfCharacter(keys[column]) : nullptr;
        }
    return nullptr;
}

const Key *Keyboard::key(int code) const
{
    const auto number = xkb_keycode_t(code);
    const xkb_layout_index_t count = state ? xkb_keymap_num_layouts_for_key(map.get(), number) : 0;
    const xkb_layout_index_t present = count ? xkb_state_key_get_layout(state.get(), number) : 0;
    // With two layouts and the second active, the order is 1, 0, so a Cyrillic layout falls back
    // to the Latin letters of the other.
    for (xkb_layout_index_t i = 0; i < count; i++) { // starts with the present layout
        const xkb_keysym_t *symbols;
        // Level 0 is the key without Shift or Num Lock, so the device doesn't depend on held
        // modifiers.
        const int nbSymbols =
            xkb_keymap_key_get_syms_by_level(map.get(), number, (present + i) % count, 0, &symbols);
        if (const Key *key = nbSymbols == 1 ? keyOfSymbol(*symbols) : nullptr)
            return key;
    }
    return count ? keyAt(xkb_keymap_key_get_name(map.get(), number)) : nullptr;
}

} // namespace gl
