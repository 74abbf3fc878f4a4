// The dialog for the place, date and time that set the direction of a sun

#include <time.h>

#include <algorithm>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/light.h"
#include "core/matter/light/locations.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/text.h"
#include "dialogs/date_presets.h"
#include "dialogs/locations.h"
#include "dialogs/sun_position.h"
#include "editor/matter/light.h"
#include "editor/ui/dialog.h"
#include "editor/ui/text_rows.h"

using enum dialogs::sun_position::Item;

static void showNumber(__VN_Dialog *dialog, int item, int value)
{
    VN_setTexed(dialog, item, std::to_string(value).c_str());
}

// A tm counts months from 0 and years from 1900: tm_mon 2 and tm_year 124 are shown as 3 and 2024.
// typedTime takes the same offsets off again.
static void showDate(__VN_Dialog *dialog, const tm &date)
{
    showNumber(dialog, HOUR, date.tm_hour);
    showNumber(dialog, MINUTE, date.tm_min);
    showNumber(dialog, DAY, date.tm_mday);
    showNumber(dialog, MONTH, date.tm_mon + 1);
    showNumber(dialog, YEAR, date.tm_year + 1900);
}

void VN_sunPutTime(__VN_Dialog *dialog, light *lig)
{
    // Without sun data this is time 0 in local time, which is still 31 December 1969 to the west
    // of Greenwich.
    const time_t seconds = lig->sun ? lig->sun->time : 0;
    tm date;
    if (localtime_r(&seconds, &date))
        showDate(dialog, date);
}

// OK parses these texts again, even if the user changed nothing, so vn_angleFormat must write what
// vn_angleParse can read.
static void showLocation(__VN_Dialog *dialog, const vn_Location &location)
{
    VN_setTexed(dialog, NAME, location.name.c_str());
    VN_setTexed(dialog, LATITUDE, vn_angleFormat(location.latitude, VN_LATITUDE).c_str());
    VN_setTexed(dialog, LONGITUDE, vn_angleFormat(location.longitude, VN_LONGITUDE).c_str());
}

// ---- Typed numbers

// Corrects numbers that no date can have. A day after the end of the month means a day of the next month.
static void correctNumber(__VN_Dialog *dialog, int item)
{
    // Both limits are included. Items that aren't in the table are left alone, so the event loop
    // can pass whichever item was typed in.
    static constexpr struct {
        int item, min, max;
    } limits[] = {{HOUR, 0, 23}, {MINUTE, 0, 59}, {DAY, 0, 31}, {MONTH, 1, 12}, {YEAR, 1970, 9999}};
    for (const auto &limit : limits)
        if (limit.item == item) {
            // The number is read as a float so that a fraction is noticed too: 12.5 hours becomes
            // 12, and 75 minutes become 59. A correct field isn't rewritten.
            const float typed = VN_getTexedFloat(dialog, item);
            const int value = int(std::clamp(typed, float(limit.min), float(limit.max)));
            if (float(value) != typed)
                showNumber(dialog, item, value);
        }
}

static bool readAngle(__VN_Dialog *dialog, int item, int32_t *minutes)
{
    return vn_angleParse(vn_typedText(dialog, item).c_str(), item == LATITUDE, minutes);
}

// Returns the typed location. If it is incomplete, returns nothing and tells the user.
static std::optional<vn_Location> typedLocation(__VN_Dialog *dialog)
{
    // The tests stop at the first fault, so the user gets one message at a time. The zeros are
    // placeholders until both angles are parsed.
    vn_Location location = {vn_typedText(dialog, NAME), 0, 0};
    if (location.name.empty()) {
        // With this name in the field, the next OK gets past this test.
        VN_setTexed(dialog, NAME, "Location");
        VN_dialogRequest("The location needs a name.", "", "", "Ok");
    } else if (!readAngle(dialog, LATITUDE, &location.latitude)) {
        VN_dialogRequest("The latitude is incorrect.", "It is written like 45 30 N", "", "Ok");
    } else if (!readAngle(dialog, LONGITUDE, &location.longitude)) {
        VN_dialogRequest("The longitude is incorrect.", "It is written like 73 30 W", "", "Ok");
    } else {
        return location;
    }
    // Only incomplete input gets here. The empty result keeps the sun dialog open, as its loop
    // waits for an accepted location.
    VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    return {};
}

// Returns the typed time. The hour is local time, with daylight saving time if it applies on that day.
static int64_t typedTime(__VN_Dialog *dialog, int64_t former)
{
    const time_t seconds = former;
    tm formerDate = {};
    localtime_r(&seconds, &formerDate);
    tm date = {};
    // The dialog has no field for seconds, so they are taken from the former time.
    date.tm_sec = formerDate.tm_sec;
    date.tm_min = VN_getTexedLong(dialog, MINUTE);
    date.tm_hour = VN_getTexedLong(dialog, HOUR);
    date.tm_mday = VN_getTexedLong(dialog, DAY);
    date.tm_mon = VN_getTexedLong(dialog, MONTH) - 1;
    date.tm_year = VN_getTexedLong(dialog, YEAR) - 1900;
    date.tm_isdst = -1;
    // If no field differs, the former time is returned as it is. When clocks are set back, one
    // hour occurs twice, and mktime could pick the other one and shift an unchanged time by an
    // hour.
    if (date.tm_min == formerDate.tm_min && date.tm_hour == formerDate.tm_hour &&
        date.tm_mday == formerDate.tm_mday && date.tm_mon == formerDate.tm_mon &&
        date.tm_year == formerDate.tm_year)
        return former;
    // mktime also carries over days: 31 April, with tm_mon 3 and tm_mday 31, becomes 1 May.
    return mktime(&date);
}

// ---- Lists

// Returns the row that the user chooses, by OK or a double click; -1: none. clicked(item, &rows, &row) is called for
// the other buttons.
template <class Clicked>
static int chooseRow(int number, const std::vector<std::string> &texts, const Clicked &clicked)
{
    using enum dialogs::date_presets::Item; // the dialog for locations has the same items
    __VN_Dialog *dialog = VN_dialogOpen(number);
    if (!dialog)
        return -1;
    int row = -1;
    {
        // The inner block ends the life of rows before the dialog is closed, since rows works on a
        // list in that dialog.
        vn_TextRows rows(dialog, LIST);
        rows.set(texts);
        VN_dialogDraw(dialog);
        for (int item = 0; item != OK && item != CANCEL;) {
            const VN_Event *event = VN_dialogHandleEvent(dialog);
            // No event, or an event of no kind, gives item 0, which keeps the loop going without a
            // call to clicked.
            item = event && event->type != VN_EVENT_DIALOG_NONE ? event->code : 0;
            if (item == LIST) {
                row = rows.clicked();
                rows.mark([=](int i) { return i == row; });
                // A double click ends the loop here without a call to clicked, which hears of the
                // OK button only. That is why chooseLocation also tests the row.
                if (event->type == VN_EVENT_DIALOG_DOUBLE && row >= 0)
                    item = OK;
            } else if (item == CANCEL) {
                row = -1;
            } else if (item > 0) {
                // clicked gets the row by pointer, so it can drop the choice when it changes the
                // list.
                clicked(item, &rows, &row);
            }
        }
    }
    VN_dialogClose(dialog);
    return row;
}

// Text i belongs to location i, so a chosen row can be used as an index into the list.
static std::vector<std::string> rowsOf(const std::vector<vn_Location> &list)
{
    std::vector<std::string> texts(list.size());
    std::transform(list.begin(), list.end(), texts.begin(), vn_locationRow);
    return texts;
}

// The user chooses a location, and can also delete some from the list. Returns true if the list was changed.
static bool chooseLocation(__VN_Dialog *dialog, std::vector<vn_Location> *list)
{
    using enum dialogs::locations::Item;
    // Deletions are made in a copy, so Cancel drops them.
    std::vector<vn_Location> remaining = *list;
    bool accepted = false;
    const int row = chooseRow(DIALOG, rowsOf(remaining), [&](int item, vn_TextRows *rows, int *selected) {
        // Without a chosen row, OK and Cancel both return -1, and this flag tells them apart. It
        // lets the user delete locations and press OK without choosing one.
        accepted = item == OK;
        if (item == DELETE && *selected >= 0) {
            // The later locations move up by one, so the old row would now mean the next location.
            // The choice is therefore reset and the rows are set anew.
            remaining.erase(remaining.begin() + *selected);
            *selected = -1;
            rows->set(rowsOf(remaining));
        }
    });
    // The row counts in the shortened copy. If A is deleted from A, B, C, row 0 is B, while the
    // former list would still give A.
    if (row >= 0)
        showLocation(dialog, remaining[row]);
    // Locations can only be removed here, so comparing the sizes is enough to find a change.
    const bool isChanged = (accepted || row >= 0) && remaining.size() != list->size();
    if (isChanged)
        *list = remaining;
    return isChanged;
}

static void choosePresetDate(__VN_Dialog *dialog)
{
    // The months count from 1, as in the MONTH field. The texts are passed on in this order, so
    // the chosen row is also the index of the preset.
    static constexpr struct {
        const char *row;
        int month;
    } presets[] = {{"Vernal Equinox       March      21", 3},
                   {"Summer Solstice      June       21", 6},
                   {"Autumnal Equinox     September  21", 9},
                   {"Winter Solstice      December   21", 12}};
    std::vector<std::string> rows;
    for (const auto &preset : presets)
        rows.push_back(preset.row);
    const int row = chooseRow(dialogs::date_presets::DIALOG, rows, [](int, vn_TextRows *, int *) {});
    if (row < 0)
        return;
    // Each preset is on the 21st. The year, hour and minute stay as typed.
    showNumber(dialog, DAY, 21);
    showNumber(dialog, MONTH, presets[row].month);
}

// ---- The dialog

static bool saveLocation(__VN_Dialog *dialog, std::vector<vn_Location> *list)
{
    // An incomplete location leaves the list as it was. A complete one goes only into the list in
    // memory, which vn_askSunPosition writes when its loop has ended.
    const std::optional<vn_Location> location = typedLocation(dialog);
    if (!location)
        return false;
    if (location->name.size() > 25)
        VN_dialogRequest("The name of the location has more than 25",
                         "characters. It will be truncate at 25.", "", "Ok");
    vn_locationListPut(list, *location);
    return true;
}

static void store(__VN_Dialog *dialog, light *lig, const vn_Location &location)
{
    // The loop needs the items from HOUR to YEAR to be numbered in one run.
    for (int item = HOUR; item <= YEAR; ++item)
        correctNumber(dialog, item);
    // The time is worked out before vn_initSunDefault creates the sun data, so a new sun starts
    // from 0 here and not from a default time.
    const int64_t time = typedTime(dialog, lig->sun ? lig->sun->time : 0);
    if (!lig->sun)
        vn_initSunDefault(lig);
    VN_strSet(&lig->sun->location, location.name.c_str());
    lig->sun->latitude = location.latitude;
    lig->sun->longitude = location.longitude;
    lig->sun->time = time;
    // This comes last, so that it sees the new place and time together.
    VN_lightSunValidateDateTime(lig);
}

void VN_displaySunPositionDialog(light *lig, int canChangeLocation)
{
    vn_askSunPosition(lig, canChangeLocation);
}

bool vn_askSunPosition(light *lig, bool canChangeLocation)
{
    __VN_Dialog *dialog = lig ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return true; // without a dialog, the sun isn't changed
    dialog->source = lig;
    dialog->sourceKind = VN_SOURCE_SUN;

    if (const VN_SunData *sun = lig->sun) {
        // A null name and an empty one are both shown as "Location", because typedLocation refuses
        // an empty name.
        const bool isNamed = sun->location && *sun->location;
        showLocation(dialog, {isNamed ? sun->location : "Location", sun->latitude, sun->longitude});
        VN_sunPutTime(dialog, lig);
    } else {
        // These fields show 1 January 1970, 0:00 in every time zone, as they are filled in
        // directly and not converted from time 0.
        tm first = {};
        first.tm_mday = 1;
        first.tm_year = 70;
        showLocation(dialog, {"Location", 0, 0});
        showDate(dialog, first);
    }
    // The greyed texts are still read on OK, so the location is stored again as it was shown. The
    // date and time can be changed in either case.
    for (const int item : {NAME, LATITUDE, LONGITUDE, CHOOSE_LOCATION, SAVE_LOCATION})
        VN_setStateGhost(dialog, item, !canChangeLocation);
    VN_dialogDraw(dialog);

    std::vector<vn_Location> list = vn_locationListRead();
    bool isListChanged = false;
    std::optional<vn_Location> accepted;
    for (int item = 0; item != CANCEL && !accepted;) {
        item = VN_dialogGetEvent(dialog);
        // The correction comes before the item is handled, so the branches below find valid
        // numbers in the fields.
        correctNumber(dialog, vn_dialogTypedItem(dialog));
        if (item == OK) {
            // If this returns nothing, the loop goes on and the user can correct the input.
            accepted = typedLocation(dialog);
        } else if (item == CHOOSE_LOCATION) {
            isListChanged |= chooseLocation(dialog, &list);
        } else if (item == SAVE_LOCATION) {
            isListChanged |= saveLocation(dialog, &list);
        } else if (item == PRESET_DATE) {
            choosePresetDate(dialog);
        }
        // This needs the buttons from CHOOSE_LOCATION to PRESET_DATE to be numbered in one run.
        // They may have opened another dialog or changed fields.
        if (item >= CHOOSE_LOCATION && item <= PRESET_DATE)
            VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    }
    // store reads the date from the fields, so it must run before the dialog is closed.
    if (accepted)
        store(dialog, lig, *accepted);
    // The list is kept apart from the sun: saved and deleted locations are written even if the
    // user then cancels the sun dialog.
    if (isListChanged)
        vn_locationListWrite(list);
    dialog->source = nullptr;
    dialog->sourceKind = VN_SOURCE_NONE;
    VN_dialogClose(dialog);
    return accepted.has_value();
}
