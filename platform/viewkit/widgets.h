#pragma once

#include <Xm/Xm.h>

#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

// The widgets of panels and dialogs, each made by one call, and all shown at the end by `manage`. They get their sizes from
// their texts, so any font fits, and follow the size of what holds them. `help` says what a control does; it shows when the
// pointer rests there.
namespace vk
{

using Action = std::function<void()>;

// Whatever the toolkit calls runs in here: a failure would go through it, and end the program with all that the user has not
// saved. `tellFailure` is the program's; null: standard error
void attempt(const Action &action);
extern void (*tellFailure)(const std::string &reason);
extern void (*tellMended)(); // what was refused before has been taken, or given up; null: nobody cares

void manage(Widget widget);   // with all that it holds
bool isGround(Widget widget); // clicks there do nothing

Widget column(Widget parent, const char *name); // children one below the other, as wide as the column
Widget row(Widget parent, const char *name);    // side by side
Widget grid(Widget parent, const char *name, int columns); // of equal cells, filled column by column
Widget form(Widget parent, const char *name); // children as the functions at the end lay them out
Widget page(Widget parent, const char *name); // a form with a margin
Widget frame(Widget parent, const char *name, const char *title); // for one child; null: no title

Widget label(Widget parent, const char *name, const char *text);
Widget button(Widget parent, const char *name, const char *text, const char *help, Action pressed);
Widget toggle(Widget parent, const char *name, const char *text, const char *help, Action changed);
Widget list(Widget parent, const char *name, int lines, const char *help); // with scroll bars
void setLines(Widget list, const std::vector<std::string> &lines,
              size_t selected); // counts from 0; beyond: none
std::vector<size_t> selected(Widget list);
void setLabel(Widget widget, const char *text);
// As high as its lines need at the label's width, and no lower than so many lines
void setWrapped(Widget label, const std::string &text, int leastLines = 0);

// Calls `changed` for the user's changes, and not when the program sets the toggle.
bool isOn(Widget toggle);
void setOn(Widget toggle, bool on);

// One of several titles above sheets of which one is seen
Widget tab(Widget parent, const char *name, const char *title, Action chosen);

// One of several of which one is on. `chosen` sets all of them by what is chosen now.
Widget choice(Widget parent, const char *name, const char *text, const char *help, Action chosen);

// What is typed is taken with Return, when the user leaves the field, and by `takeTyped`. Until then, and when it was
// refused, the field has an orange border, and Escape brings back what stood there before. `taken` answers whether it took
// the text.
Widget textField(Widget parent, const char *name, int columns, const char *help, std::function<bool()> taken);
bool takeTyped(Widget container);   // of all fields in it that can be used; false: one has refused
bool isTyping(Widget container);    // somebody, in one of these fields
void forgetTyped(Widget container); // what was typed there is shown no longer than the program wants

Widget shownText(Widget parent, const char *name, int columns, const char *help); // can be copied only
std::string text(Widget field);
void setText(Widget field, const std::string &text); // holds; what somebody is typing stays
void selectAll(Widget field);                        // typing replaces it
void addKeys(Widget field); // Ctrl with A, C, V and X, as in the fields above, for one that the toolkit made

std::optional<int> wholeNumber(Widget field); // when all that stands there is one
std::optional<float> fraction(Widget field);

struct Entry {
    const char *name, *text;
    Action chosen;
};
Widget optionMenu(Widget parent, const char *name, std::vector<Entry> entries);
void setChosen(Widget optionMenu, const char *entry); // by its name

// What the controls in a form are attached to. The first stands at the left edge and the last at the right one, the
// one at place `grows` takes the room that is left.
void layOutRow(std::initializer_list<Widget> widgets, int grows);
void stack(std::initializer_list<Widget> widgets, int grows); // lays them out from top to bottom
void layOutHalves(Widget left, Widget right);                 // alone in their form
void indent(std::initializer_list<Widget> labels);            // what belongs to the toggle above
void alignWidths(std::initializer_list<Widget> widgets);      // all as wide as the widest

void on(Widget widget, const char *callback, Action action); // of any widget

// A text of the toolkit's own kind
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
