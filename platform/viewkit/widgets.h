#pragma once

#include <Xm/Xm.h>

#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

// Functions that make the widgets of panels and dialogs. `manage` shows them all at the end. Widgets get their size
// from their texts, so any font fits, and follow the size of their container. `help` is the text that appears when the
// pointer rests on a control.
namespace vk
{

using Action = std::function<void()>;

// Runs an action for a callback of the toolkit. An exception must not pass through the toolkit, or the program would
// end and lose the user's work. The program sets tellFailure, which gets the reason; null: standard error
void attempt(const Action &action);
extern void (*tellFailure)(const std::string &reason);
extern void (*tellMended)(); // called when refused input was accepted or given up; may be null

void manage(Widget widget);   // shows the widget and everything in it
bool isGround(Widget widget); // whether clicks on the widget do nothing

Widget column(Widget parent, const char *name); // children one below the other, as wide as the column
Widget row(Widget parent, const char *name);    // children side by side
Widget grid(Widget parent, const char *name, int columns);        // equal cells, filled column by column
Widget form(Widget parent, const char *name);                     // laid out by the functions at the end
Widget page(Widget parent, const char *name);                     // a form with a margin
Widget frame(Widget parent, const char *name, const char *title); // for one child; title may be null

Widget label(Widget parent, const char *name, const char *text);
Widget button(Widget parent, const char *name, const char *text, const char *help, Action pressed);
Widget toggle(Widget parent, const char *name, const char *text, const char *help, Action changed);
Widget list(Widget parent, const char *name, int lines, const char *help); // with scroll bars
// selected: a line from 0; beyond the end: none
void setLines(Widget list, const std::vector<std::string> &lines, size_t selected);
std::vector<size_t> selected(Widget list);
void setLabel(Widget widget, const char *text);
// Wraps a text to the label's width, and sets the height for its lines, but for `leastLines` at least
void setWrapped(Widget label, const std::string &text, int leastLines = 0);

// `changed` of a toggle is called for changes by the user only, not for setOn.
bool isOn(Widget toggle);
void setOn(Widget toggle, bool on);

// A tab above sheets, of which one is visible
Widget tab(Widget parent, const char *name, const char *title, Action chosen);

// A radio button. `chosen` must set all buttons of the group.
Widget choice(Widget parent, const char *name, const char *text, const char *help, Action chosen);

// `taken` gets what was typed when the user presses Return or leaves the field, and from `takeTyped`; it returns
// whether it accepts the text. Until then, and after a refusal, the field has an orange border, and Escape restores the
// former text.
Widget textField(Widget parent, const char *name, int columns, const char *help, std::function<bool()> taken);
bool takeTyped(Widget container);   // from all enabled fields inside; false: one was refused
bool isTyping(Widget container);    // whether the user is typing in one of the fields inside
void forgetTyped(Widget container); // lets setText replace what was typed in the fields inside

Widget readOnlyField(Widget parent, const char *name, int columns, const char *help); // to read and copy only
std::string text(Widget field);
void setText(Widget field, const std::string &text); // leaves the field alone while the user types there
void selectAll(Widget field);                        // so that typing replaces the text
void addKeys(Widget field); // Ctrl with A, C, V and X, for fields made by the toolkit; textField has them

std::optional<int> wholeNumber(Widget field); // empty unless the whole text is a number
std::optional<float> fraction(Widget field);

struct Entry {
    const char *name, *text;
    Action chosen;
};
Widget optionMenu(Widget parent, const char *name, std::vector<Entry> entries);
void setChosen(Widget optionMenu, const char *entry); // entry: its name

// Lay out the controls of a form. The first is attached to the left edge and the last to the right edge; the control
// with number `grows` takes the remaining room.
void layOutRow(std::initializer_list<Widget> widgets, int grows);
void stack(std::initializer_list<Widget> widgets, int grows); // the same from top to bottom
void layOutHalves(Widget left, Widget right);                 // must be the only children of their form
void indent(std::initializer_list<Widget> labels);            // for labels that belong to the toggle above
void alignWidths(std::initializer_list<Widget> widgets);      // makes all as wide as the widest

void on(Widget widget, const char *callback, Action action); // adds any callback

// A string in the toolkit's own format
class Text
{
  public:
    explicit Text(const std::string &text);
    Text(const Text &) = delete;
    Text &operator=(const Text &) = delete;
    ~Text() { XmStringFree(string); }
    operator XmString() const { return string; }

  private:
    XmString string;
};

} // namespace vk
