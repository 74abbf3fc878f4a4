/*
 * Makes, fills, reads and arranges Motif controls. Actions given to `on` live on the heap until
 * their widget is destroyed, and run through `attempt`, which turns exceptions into a report. A
 * field made by textField keeps a Typing record in its user data: keys, Return, Esc, loss of focus
 * and takeTyped change its state, and setText leaves the field alone while typing is under way.
 * The container functions return widgets that aren't shown yet; `manage` shows them with their
 * contents once these exist.
 */
#include "platform/viewkit/widgets.h"

#include <X11/keysym.h>
#include <Xm/DrawingA.h>
#include <Xm/Form.h>
#include <Xm/Frame.h>
#include <Xm/Label.h>
#include <Xm/List.h>
#include <Xm/PushB.h>
#include <Xm/RowColumn.h>
#include <Xm/ScrolledW.h>
#include <Xm/TextF.h>
#include <Xm/ToggleB.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <exception>
#include <sstream>

#include "platform/irix/plain_floats.h"
#include "platform/viewkit/help.h"

namespace vk
{

Text::Text(const std::string &text) : string(XmStringCreateLocalized(const_cast<char *>(text.c_str()))) {}

// ---- Callbacks

void (*tellFailure)(const std::string &reason);
// Called after typed text is accepted or Esc has restored the former text. May be null.
void (*tellMended)();

// Exceptions must not pass through the toolkit's C code, which calls the actions. After success
// the function returns inside the try block, so the report below is reached only after a failure.
void attempt(const Action &action)
{
    std::string reason;
    try {
        return action();
    } catch (const std::exception &failure) {
        reason = failure.what();
    } catch (...) {
        reason = "That has failed";
    }
    if (tellFailure)
        tellFailure(reason);
    else
        fprintf(stderr, "%s\n", reason.c_str());
}

static void call(Widget, XtPointer action, XtPointer)
{
    const irix::PlainFloats plain;
    attempt(*static_cast<Action *>(action));
}

static void release(Widget, XtPointer action, XtPointer)
{
    delete static_cast<Action *>(action);
}

void on(Widget widget, const char *callback, Action action)
{
    Action *kept = new Action(std::move(action));
    // The order matters if `callback` is XmNdestroyCallback itself: callbacks run in the order
    // they were added, so the action runs before it is deleted.
    XtAddCallback(widget, callback, call, kept);
    XtAddCallback(widget, XmNdestroyCallback, release, kept);
}

// ---- Containers

static bool isContainer(Widget widget)
{
    // Form and Frame keep this default. Menus are row columns of other kinds and don't count as
    // containers; otherwise manageChildren would show the label again that optionMenu hides.
    unsigned char kind = XmWORK_AREA;
    if (XmIsRowColumn(widget))
        XtVaGetValues(widget, XmNrowColumnType, &kind, nullptr);
    return kind == XmWORK_AREA && (XmIsRowColumn(widget) || XmIsForm(widget) || XmIsFrame(widget));
}

bool isGround(Widget widget)
{
    // The class of a label is compared exactly, since buttons and toggles are derived from it and
    // do react to clicks. Insensitive controls count as ground, whatever their kind.
    return isContainer(widget) || XmIsDrawingArea(widget) || XmIsScrolledWindow(widget) ||
           XtIsShell(widget) || XtClass(widget) == xmLabelWidgetClass || !XtIsSensitive(widget);
}

// Shows the innermost widgets first, and all children of a widget at once: a form takes its size from its children at
// the moment when they are shown.
static void manageChildren(Widget parent)
{
    if (!isContainer(parent))
        return;
    WidgetList children;
    Cardinal count;
    XtVaGetValues(parent, XmNchildren, &children, XmNnumChildren, &count, nullptr);
    // Shells are windows of their own and aren't shown with the page. All other children are
    // shown, even those hidden before, so whatever is to stay hidden must be hidden after manage.
    std::vector<Widget> own;
    for (Cardinal i = 0; i < count; i++)
        if (!XtIsShell(children[i]))
            own.push_back(children[i]);
    for (const Widget child : own)
        manageChildren(child);
    XtManageChildren(own.data(), own.size());
}

void manage(Widget widget)
{
    manageChildren(widget);
    XtManageChild(widget);
}

Widget column(Widget parent, const char *name)
{
    return XtVaCreateWidget(name, xmRowColumnWidgetClass, parent, XmNorientation, XmVERTICAL, nullptr);
}

Widget row(Widget parent, const char *name)
{
    return XtVaCreateWidget(name, xmRowColumnWidgetClass, parent, XmNorientation, XmHORIZONTAL, nullptr);
}

Widget grid(Widget parent, const char *name, int columns)
{
    // Children fill the columns from top to bottom in cells of equal size: with 6 children and 2
    // columns, the first three stand on the left.
    return XtVaCreateWidget(name, xmRowColumnWidgetClass, parent, XmNorientation, XmVERTICAL, XmNpacking,
                            XmPACK_COLUMN, XmNnumColumns, columns, nullptr);
}

Widget form(Widget parent, const char *name)
{
    return XtVaCreateWidget(name, xmFormWidgetClass, parent, nullptr);
}

Widget page(Widget parent, const char *name)
{
    constexpr int margin = 5;
    return XtVaCreateWidget(name, xmFormWidgetClass, parent, XmNmarginWidth, margin, XmNmarginHeight, margin,
                            nullptr);
}

Widget frame(Widget parent, const char *name, const char *title)
{
    const Widget frame = XtVaCreateWidget(name, xmFrameWidgetClass, parent, nullptr);
    if (title)
        XtVaSetValues(label(frame, "title", title), XmNframeChildType, XmFRAME_TITLE_CHILD, nullptr);
    return frame;
}

// ---- Labels and buttons

static Widget makeLabelled(Widget parent, const char *name, WidgetClass kind, const char *text,
                           const char *help)
{
    const Text shown(text);
    const Widget widget =
        XtVaCreateWidget(name, kind, parent, XmNlabelString, static_cast<XmString>(shown), nullptr);
    if (help)
        setHelp(widget, help);
    return widget;
}

Widget label(Widget parent, const char *name, const char *text)
{
    const Widget label = makeLabelled(parent, name, xmLabelWidgetClass, text, /*help=*/nullptr);
    // Shows once a label is wider than its text, as after alignWidths.
    XtVaSetValues(label, XmNalignment, XmALIGNMENT_BEGINNING, nullptr);
    return label;
}

void setLabel(Widget widget, const char *text)
{
    XtVaSetValues(widget, XmNlabelString, static_cast<XmString>(Text(text)), nullptr);
}

// Breaks lines at blanks if possible, and anywhere in long paths.
void setWrapped(Widget label, const std::string &text, int leastLines)
{
    // The label must have its final width already, because lines are broken by it.
    XmRenderTable fonts;
    Dimension width, height, marginWidth, marginHeight;
    XtVaGetValues(label, XmNrenderTable, &fonts, XmNwidth, &width, XmNheight, &height, XmNmarginWidth,
                  &marginWidth, XmNmarginHeight, &marginHeight, nullptr);
    // In a label of 184 pixels with margins of 2, a line of 180 pixels just fits.
    const auto fits = [&](const std::string &line) {
        return XmStringWidth(fonts, Text(line)) + 2 * marginWidth <= width;
    };

    std::string lines;
    std::istringstream sentences(text);
    for (std::string rest; std::getline(sentences, rest);) {
        while (!rest.empty() && !fits(rest)) {
            // Starts at 1, so that each pass takes at least one character and the loop ends even
            // in a very narrow label.
            size_t end = 1;
            while (end < rest.size() && fits(rest.substr(0, end + 1)))
                end++;
            // If 10 characters of "open the file" fit, the blank at 8 is found, and the line
            // becomes "open the" with "file" left over. The search includes the character at
            // `end`, so a word that just fits isn't moved to the next line. A blank at 0 is no
            // place to break, as it would give an empty line.
            const size_t blank = rest.rfind(' ', end);
            const bool atBlank = blank != std::string::npos && blank > 0;
            lines += rest.substr(0, atBlank ? blank : end) + "\n";
            rest.erase(0, atBlank ? blank + 1 : end);
        }
        lines += rest + "\n";
    }
    // Lines with a blank keep the height steady: a text of one line with `leastLines` 2 gets a
    // second, blank line.
    for (auto count = std::ranges::count(lines, '\n'); count < leastLines; count++)
        lines += " \n";
    // Drops the last line break, which would add an empty line. The test keeps 0 - 1 from wrapping
    // round to a huge size.
    lines.resize(lines.empty() ? 0 : lines.size() - 1);

    setLabel(label, lines.c_str());
    // An empty label shrinks to one pixel, since a window can't have a height of 0. The height is
    // set here because the label may have XmNrecomputeSize off, as in dialogs.
    const int needed = lines.empty() ? 1 : XmStringHeight(fonts, Text(lines)) + 2 * marginHeight;
    if (needed != height)
        XtVaSetValues(label, XmNheight, needed, nullptr);
}

Widget button(Widget parent, const char *name, const char *text, const char *help, Action pressed)
{
    const Widget button = makeLabelled(parent, name, xmPushButtonWidgetClass, text, help);
    on(button, XmNactivateCallback, std::move(pressed));
    return button;
}

Widget toggle(Widget parent, const char *name, const char *text, const char *help, Action changed)
{
    const Widget toggle = makeLabelled(parent, name, xmToggleButtonWidgetClass, text, help);
    XtVaSetValues(toggle, XmNalignment, XmALIGNMENT_BEGINNING, nullptr);
    on(toggle, XmNvalueChangedCallback, std::move(changed));
    return toggle;
}

Widget choice(Widget parent, const char *name, const char *text, const char *help, Action chosen)
{
    const Widget choice = toggle(parent, name, text, help, std::move(chosen));
    // Changes only the look. Nothing here turns the other choices off when one is chosen.
    XtVaSetValues(choice, XmNindicatorType, XmONE_OF_MANY_ROUND, nullptr);
    return choice;
}

Widget tab(Widget parent, const char *name, const char *title, Action chosen)
{
    const Widget tab = makeLabelled(parent, name, xmToggleButtonWidgetClass, title, /*help=*/nullptr);
    Pixel background;
    XtVaGetValues(parent, XmNbackground, &background, nullptr);
    // An unselected tab has the colour of its parent and blends in; a selected one is filled with
    // white.
    XtVaSetValues(tab, XmNindicatorOn, XmINDICATOR_NONE, XmNfillOnSelect, True, XmNunselectColor, background,
                  XmNshadowThickness, 2, XmNmarginWidth, 12, XmNmarginHeight, 4, nullptr);
    // The size of a typed argument includes the ending null: 5 letters and 1. Change it together
    // with the colour.
    XtVaSetValues(tab, XtVaTypedArg, XmNselectColor, XmRString, "white", 6, nullptr);
    on(tab, XmNvalueChangedCallback, std::move(chosen));
    return tab;
}

bool isOn(Widget toggle)
{
    return XmToggleButtonGetState(toggle);
}

void setOn(Widget toggle, bool on)
{
    // False: the action of the toggle runs only for changes by the user, not for this one.
    XmToggleButtonSetState(toggle, on, False);
}

Widget list(Widget parent, const char *name, int lines, const char *help)
{
    // With a constant size, long lines don't widen the list.
    Arg arguments[] = {{const_cast<char *>(XmNvisibleItemCount), lines},
                       {const_cast<char *>(XmNlistSizePolicy), XmCONSTANT}};
    const Widget list =
        XmCreateScrolledList(parent, const_cast<char *>(name), arguments, XtNumber(arguments));
    setHelp(list, help);
    // manage doesn't look inside scrolled windows, so the list is managed here. The result is the
    // list itself; to place it in a form, use its parent, the scrolled window.
    XtManageChild(list);
    return list;
}

void setLines(Widget list, const std::vector<std::string> &lines, size_t selected)
{
    XmListDeleteAllItems(list);
    for (const std::string &line : lines)
        XmListAddItemUnselected(list, Text(line), 0);
    // An index past the end selects nothing; this also covers an empty list.
    if (selected >= lines.size())
        return;
    // The toolkit counts positions from 1, `selected` from 0.
    const int position = static_cast<int>(selected) + 1;
    XmListSelectPos(list, position, False);
    int seen;
    XtVaGetValues(list, XmNvisibleItemCount, &seen, nullptr);
    const int below = std::clamp(seen - 1, 0, 3); // following lines show that the list goes on
    XmListSetBottomPos(list, std::min<int>(position + below, lines.size()));
}

std::vector<size_t> selected(Widget list)
{
    int *positions = nullptr, count = 0;
    // False means that nothing is selected, and then there is no array to free.
    if (!XmListGetSelectedPos(list, &positions, &count))
        return {};
    std::vector<size_t> lines(positions, positions + count);
    XtFree(reinterpret_cast<char *>(positions));
    for (size_t &line : lines)
        line--;

    return lines;
}

// ---- Text fields

// The state of a field that takes typed text
struct Typing {
    // Checks the text of the field and takes it over; false refuses it.
    std::function<bool()> taken;
    // UNDER_WAY protects the text from setText. In LEFT the program may replace it, but takeTyped
    // still tries it again.
    enum { DONE, UNDER_WAY, LEFT } state = DONE; // LEFT: refused, and the user has left the field
    std::string former = {};                     // the last text that was accepted or set
};

static Typing *typingOf(Widget field)
{
    void *typing = nullptr;
    // Only fields made by textField store a Typing here. Other editable fields, such as those of
    // the file dialog, have no user data and give null.
    if (XmIsTextField(field) && XmTextFieldGetEditable(field))
        XtVaGetValues(field, XmNuserData, &typing, nullptr);
    return static_cast<Typing *>(typing);
}

// Shows by the border whether the text is accepted. Changing the background would also change other widgets, since
// the toolkit shares drawing data between text fields.
static void mark(Widget field, bool isAccepted)
{
    // A border in the colour of the parent can't be seen, so an accepted field seems to have none.
    Pixel background;
    XtVaGetValues(XtParent(field), XmNbackground, &background, nullptr);
    if (isAccepted)
        XtVaSetValues(field, XmNborderColor, background, nullptr);
    else
        XtVaSetValues(field, XtVaTypedArg, XmNborderColor, XmRString, "#f08c00", 8, nullptr);
}

static bool acceptTyped(Widget field, Typing &typing)
{
    typing.state = Typing::DONE; // before `taken`, which may set the text in another format
    const bool taken = typing.taken();
    // After a refusal the typing goes on. Callers may change the state afterwards: losing the
    // focus makes it LEFT, and takeTyped puts the former state back.
    if (!taken)
        typing.state = Typing::UNDER_WAY;
    else
        typing.former = text(field);
    mark(field, taken);
    if (taken && tellMended)
        tellMended();
    return taken;
}

static void restoreOnEscape(Widget field, XtPointer own, XEvent *event, Boolean *)
{
    Typing &typing = *static_cast<Typing *>(own);
    if (typing.state == Typing::DONE || XLookupKeysym(&event->xkey, 0) != XK_Escape)
        return;
    // Setting the text calls the value-changed callback, which makes the state UNDER_WAY and marks
    // the field. Hence state and mark are set only afterwards.
    XmTextFieldSetString(field, typing.former.data());
    typing.state = Typing::DONE;
    mark(field, /*isAccepted=*/true);
    if (tellMended)
        tellMended();
}

// Removes control characters: the toolkit inserts them for keys without a function, such as Ctrl with a letter.
static void leaveOutControls(Widget, XtPointer, XtPointer call)
{
    auto &change = *static_cast<XmTextVerifyCallbackStruct *>(call);
    // Deletions insert nothing and pass unchanged.
    if (!change.text || !change.text->ptr || change.text->length <= 0)
        return;
    char *const start = change.text->ptr, *const end = start + change.text->length;
    // Moves the kept bytes together in place: "a", tab, "b" becomes "ab" with length 2. As signed
    // characters, the bytes of umlauts in UTF-8 would be negative and would be removed too.
    change.text->length = static_cast<int>(
        std::remove_if(start, end, [](unsigned char c) { return c < ' ' || c == 127; }) - start);
    // If nothing is left, the change is refused; otherwise a control key would replace the
    // selected text with nothing.
    change.doit = change.text->length > 0;
}

void addKeys(Widget field)
{
    // Parsed once and shared by all fields. "~Shift" leaves the toolkit's own bindings for these
    // keys with Shift in place.
    static const XtTranslations keys =
        XtParseTranslationTable("Ctrl<Key>a: select-all()\n"
                                "Ctrl<Key>c: copy-clipboard()\n"
                                "Ctrl<Key>v: paste-clipboard()\n"
                                "Ctrl<Key>x: cut-clipboard()\n"
                                "~Shift<Key>osfBeginLine: beginning-of-line()\n"
                                "~Shift<Key>osfEndLine: end-of-line()\n");
    XtOverrideTranslations(field, keys);
    // Refused changes, as in leaveOutControls, would otherwise beep.
    XtVaSetValues(field, XmNverifyBell, False, nullptr);
    XtAddCallback(field, XmNmodifyVerifyCallback, leaveOutControls, nullptr);
}

Widget textField(Widget parent, const char *name, int columns, const char *help, std::function<bool()> taken)
{
    // Shared by the callbacks below and the handler for Esc, so it is deleted only when the field
    // is destroyed.
    Typing *const typing = new Typing{std::move(taken)};
    const Widget field =
        XtVaCreateWidget(name, xmTextFieldWidgetClass, parent, XmNcolumns, columns, XmNuserData, typing,
                         XmNcursorPositionVisible, False, XmNborderWidth, 2, nullptr);
    setHelp(field, help);
    addKeys(field);
    mark(field, /*isAccepted=*/true);
    on(field, XmNfocusCallback, [=] {
        XtVaSetValues(field, XmNcursorPositionVisible, True, nullptr);
        const XEvent *const reason = XtLastEventProcessed(XtDisplay(field));
        if (reason && reason->type == KeyPress) // a click sets the cursor instead
            selectAll(field);
    });
    // Text that is refused here becomes LEFT, so that setText may show the current value again.
    on(field, XmNlosingFocusCallback, [=] {
        XtVaSetValues(field, XmNcursorPositionVisible, False, nullptr);
        if (typing->state == Typing::UNDER_WAY && !acceptTyped(field, *typing))
            typing->state = Typing::LEFT;
    });
    // Also called when the program sets the text; setText and restoreOnEscape therefore correct
    // the state afterwards.
    on(field, XmNvalueChangedCallback, [=] {
        typing->state = Typing::UNDER_WAY;
        mark(field, /*isAccepted=*/false);
    });
    on(field, XmNactivateCallback, [=] { acceptTyped(field, *typing); });
    XtAddEventHandler(field, KeyPressMask, False, restoreOnEscape, typing);
    on(field, XmNdestroyCallback, [=] { delete typing; });
    return field;
}

static void forEachField(Widget container, const std::function<void(Widget, Typing &)> &act)
{
    if (Typing *const typing = typingOf(container))
        act(container, *typing);
    if (!XtIsComposite(container))
        return;
    WidgetList children;
    Cardinal count;
    XtVaGetValues(container, XmNchildren, &children, XmNnumChildren, &count, nullptr);
    // Goes through a copy, since `act` may run code of the program that changes the children.
    for (const Widget child : std::vector<Widget>(children, children + count))
        forEachField(child, act);
}

bool takeTyped(Widget container)
{
    bool areAllAccepted = true;
    forEachField(container, [&areAllAccepted](Widget field, Typing &typing) {
        const auto former = typing.state;
        // Insensitive fields are skipped and don't count as refused. The others are tried even
        // after a refusal, so each wrong field gets its mark.
        if (former == Typing::DONE || !XtIsSensitive(field) || acceptTyped(field, typing))
            return;
        // acceptTyped has made the state UNDER_WAY; a field that was LEFT must stay so, or setText
        // could no longer replace its text.
        typing.state = former;
        areAllAccepted = false;
    });
    return areAllAccepted;
}

bool isTyping(Widget container)
{
    bool isUnderWay = false;
    forEachField(container,
                 [&isUnderWay](Widget, Typing &typing) { isUnderWay |= typing.state == Typing::UNDER_WAY; });
    // Fields in the state LEFT don't count, since losing the focus again takes nothing from them.
    return isUnderWay;
}

void forgetTyped(Widget container)
{
    // Text and border stay as they are. Only the state changes, so that losing the focus no longer
    // takes the text and setText may replace it.
    forEachField(container, [](Widget, Typing &typing) {
        if (typing.state == Typing::UNDER_WAY)
            typing.state = Typing::LEFT;
    });
}

Widget readOnlyField(Widget parent, const char *name, int columns, const char *help)
{
    const Widget field = XtVaCreateWidget(name, xmTextFieldWidgetClass, parent, XmNcolumns, columns,
                                          XmNeditable, False, XmNcursorPositionVisible, False, nullptr);
    setHelp(field, help);
    // Gives the field the key for copying; it has no Typing, so setText always writes to it.
    addKeys(field);
    return field;
}

std::string text(Widget field)
{
    char *typed = XmTextFieldGetString(field);
    const std::string text = typed ? typed : "";
    // The toolkit returns a copy that the caller must free; XtFree accepts null.
    XtFree(typed);
    return text;
}

// The user is about to replace the selected text.
static bool isSelected(Widget field)
{
    XmTextPosition left, right;
    return XmGetFocusWidget(field) == field && XmTextFieldGetSelectionPosition(field, &left, &right) &&
           left < right;
}

void setText(Widget field, const std::string &shown)
{
    Typing *const typing = typingOf(field);
    // Text that the user is typing, or has selected to replace, wins over the program's value,
    // which is dropped and not shown later by itself.
    if (typing && (typing->state == Typing::UNDER_WAY || isSelected(field)))
        return;
    // Setting the text moves the cursor to the start, so an equal text is left alone.
    if (text(field) != shown)
        XmTextFieldSetString(field, const_cast<char *>(shown.c_str()));
    if (typing) {
        // Only after the text is set, since that calls the value-changed callback, which makes the
        // state UNDER_WAY.
        typing->state = Typing::DONE;
        typing->former = shown;
        mark(field, /*isAccepted=*/true);
    }
}

void selectAll(Widget field)
{
    XmTextFieldSetSelection(field, 0, XmTextFieldGetLastPosition(field),
                            XtLastTimestampProcessed(XtDisplay(field)));
}

template <class Number>
static std::optional<Number> numberIn(Widget field)
{
    std::string typed = text(field);
    std::ranges::replace(typed, ',', '.'); // many keypads type a comma
    // std::from_chars accepts neither leading blanks nor a plus sign, so " +3,5 " is read as
    // "3.5".
    const size_t first = typed.find_first_not_of(" +"), last = typed.find_last_not_of(' ');
    if (first == std::string::npos)
        return {};
    Number number;
    const char *const end = typed.data() + last + 1;
    const auto [rest, error] = std::from_chars(typed.data() + first, end, number);
    // The whole text must be a number within range: "3,5" is no whole number, since reading stops
    // at the point, and "12a" or a number too large for the type gives no value either.
    if (error != std::errc() || rest != end)
        return {};
    return number;
}

std::optional<int> wholeNumber(Widget field)
{
    return numberIn<int>(field);
}

std::optional<float> fraction(Widget field)
{
    const std::optional<float> number = numberIn<float>(field);
    // std::from_chars also reads "inf" and "nan", which are refused here.
    return number && std::isfinite(*number) ? number : std::nullopt;
}

// ---- Option menus

Widget optionMenu(Widget parent, const char *name, std::vector<Entry> entries)
{
    const Widget pulldown = XmCreatePulldownMenu(parent, const_cast<char *>("entries"), nullptr, 0);
    // The name of each button is what setChosen looks for later, so names must differ within a
    // menu.
    for (Entry &entry : entries)
        XtManageChild(button(pulldown, entry.name, entry.text, /*help=*/nullptr, std::move(entry.chosen)));

    const Widget menu = XtVaCreateWidget(name, xmRowColumnWidgetClass, parent, XmNrowColumnType,
                                         XmMENU_OPTION, XmNsubMenuId, pulldown, XmNmarginHeight, 0, nullptr);
    XtVaSetValues(XmOptionButtonGadget(menu), XmNalignment, XmALIGNMENT_BEGINNING, nullptr);
    XtUnmanageChild(XmOptionLabelGadget(menu));
    return menu;
}

void setChosen(Widget optionMenu, const char *entry)
{
    Widget pulldown = nullptr;
    XtVaGetValues(optionMenu, XmNsubMenuId, &pulldown, nullptr);
    // An unknown name leaves the choice as it was.
    if (const Widget chosen = XtNameToWidget(pulldown, entry))
        XtVaSetValues(optionMenu, XmNmenuHistory, chosen, nullptr);
}

// ---- Layout

// Names of a form's resources along the layout direction, and across it
struct Direction {
    const char *begin, *beginWidget, *beginOffset, *end, *endWidget, *endOffset, *side1, *side2;
};

// Chains the controls from both ends towards the one at index `grows`, which alone is attached on
// both sides and stretches with the form. There must be at least one widget, and `grows` must be a
// valid index. With 4 widgets and `grows` 1, widget 0 holds to the beginning and 1 to 0; from the
// other end, 3 holds to the edge, 2 to 3 and 1 to 2.
static void layOut(std::initializer_list<Widget> widgets, int grows, const Direction &along)
{
    constexpr int gap = 6;
    const Widget *controls = widgets.begin();
    const int last = static_cast<int>(widgets.size()) - 1;
    for (int i = 0; i <= last; i++)
        XtVaSetValues(controls[i], along.side1, XmATTACH_FORM, along.side2, XmATTACH_FORM, nullptr);

    XtVaSetValues(controls[0], along.begin, XmATTACH_FORM, nullptr);
    for (int i = 1; i <= grows; i++)
        XtVaSetValues(controls[i], along.begin, XmATTACH_WIDGET, along.beginWidget, controls[i - 1],
                      along.beginOffset, gap, nullptr);
    XtVaSetValues(controls[last], along.end, XmATTACH_FORM, nullptr);
    for (int i = last - 1; i >= grows; i--)
        XtVaSetValues(controls[i], along.end, XmATTACH_WIDGET, along.endWidget, controls[i + 1],
                      along.endOffset, gap, nullptr);
}

void layOutRow(std::initializer_list<Widget> widgets, int grows)
{
    layOut(widgets, grows,
           {XmNleftAttachment, XmNleftWidget, XmNleftOffset, XmNrightAttachment, XmNrightWidget,
            XmNrightOffset, XmNtopAttachment, XmNbottomAttachment});
}

void stack(std::initializer_list<Widget> widgets, int grows)
{
    layOut(widgets, grows,
           {XmNtopAttachment, XmNtopWidget, XmNtopOffset, XmNbottomAttachment, XmNbottomWidget,
            XmNbottomOffset, XmNleftAttachment, XmNrightAttachment});
}

void layOutHalves(Widget left, Widget right)
{
    // Each half stays 3 pixels away from the middle, which gives the same gap of 6 as in layOut.
    XtVaSetValues(left, XmNtopAttachment, XmATTACH_FORM, XmNbottomAttachment, XmATTACH_FORM,
                  XmNleftAttachment, XmATTACH_FORM, XmNrightAttachment, XmATTACH_POSITION, XmNrightPosition,
                  50, XmNrightOffset, 3, nullptr);
    XtVaSetValues(right, XmNtopAttachment, XmATTACH_FORM, XmNbottomAttachment, XmATTACH_FORM,
                  XmNrightAttachment, XmATTACH_FORM, XmNleftAttachment, XmATTACH_POSITION, XmNleftPosition,
                  50, XmNleftOffset, 3, nullptr);
}

void indent(std::initializer_list<Widget> labels)
{
    constexpr int depth = 22;
    for (const Widget label : labels) {
        Dimension width;
        XtVaGetValues(label, XmNwidth, &width, nullptr);
        // A label of 100 pixels becomes 122 wide, so its text keeps its room. A second call would
        // widen it again.
        XtVaSetValues(label, XmNmarginLeft, depth, XmNwidth, width + depth, nullptr);
    }
}

void alignWidths(std::initializer_list<Widget> widgets)
{
    // Widths of 80, 120 and 95 all become 120. The texts must be set before, and indent must come
    // first, since the present widths count.
    Dimension widest = 0;
    for (const Widget widget : widgets) {
        Dimension width = 0;
        XtVaGetValues(widget, XmNwidth, &width, nullptr);
        widest = std::max(widest, width);
    }
    // XmNrecomputeSize is off so that a later setLabel doesn't change the common width.
    for (const Widget widget : widgets)
        XtVaSetValues(widget, XmNrecomputeSize, False, XmNwidth, widest, nullptr);
}

} // namespace vk
