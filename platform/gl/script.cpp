/*
 * Feeds prepared input to the program in place of a user, and gives tests ways to record calls and
 * to look at pixels. Steps wait in a queue that play or simulateUser fills. The functions that are
 * told of the program's questions count them, and call takeStep once the program seems to wait for
 * input. takeStep performs a step through the feed functions, then prepareNextStep clears the
 * counts for the next one. When the queue is empty, a simulated person may supply more steps. All
 * of this shares the single `script`.
 */
#include <algorithm>
#include <cstring>
#include <deque>
#include <utility>

#include "platform/gl/call.h"
#include "platform/gl/gl_test.h"
#include "platform/gl/input.h"
#include "platform/gl/raster.h"

// Scripted input, and other helpers of tests.
namespace gl
{

static struct Script {
    bool played = false;
    std::deque<Step> steps;
    Person person;
    int heldBack = 0;         // queries that are left until the next step, after polls()
    bool pointerRead = false; // since the last step, as for the two counters below
    int downQuestions = 0, emptyAnswers = 0;
} script;

Step pointer(int x, int y)
{
    return {Step::POINTER, x, y};
}
Step press(int device)
{
    return {Step::PRESS, device};
}
Step release(int device)
{
    return {Step::RELEASE, device};
}
Step type(char character)
{
    return {Step::TYPE, character};
}
Step post(int device, int value)
{
    return {Step::POST, device, value};
}
Step polls(int questions)
{
    return {Step::POLLS, questions};
}
Step atOnce(int steps)
{
    return {Step::AT_ONCE, steps};
}

// Adds up the POLLS steps at the front: polls(3) followed by polls(2) sets heldBack to 5.
static void prepareNextStep()
{
    script.pointerRead = false;
    script.downQuestions = script.emptyAnswers = script.heldBack = 0;
    while (!script.steps.empty() && script.steps.front().kind == Step::POLLS) {
        script.heldBack += script.steps.front().a;
        script.steps.pop_front();
    }
    // A script that ends with a button down gets a release as its last step. With several buttons
    // down, each release leads back here and adds the next one.
    if (script.steps.empty() && firstDown())
        script.steps.push_back(release(firstDown()));
}

void play(std::vector<Step> steps)
{
    const auto lock = lockScreen();
    script = Script();
    script.played = true;
    // Buttons still down from earlier input would change the meaning of the new steps. The loop
    // ends because each release makes firstDown move on to another device.
    while (const int device = firstDown())
        feedButton(device, /*down=*/false);
    handleReports();
    script.steps.assign(steps.begin(), steps.end());
    prepareNextStep();
}

void simulateUser(Person person, std::vector<Step> first)
{
    // play takes the lock itself and the mutex is not recursive, so the lock below must wait until
    // play returns. play also replaces the whole script, so a person set earlier would be lost.
    play(std::move(first));
    const auto lock = lockScreen();
    script.person = std::move(person);
}

size_t stepsLeft()
{
    const auto lock = lockScreen();
    return script.steps.size();
}

static void pressKey(const Key &key, char character)
{
    feedButton(key.device, /*down=*/true);
    if (character)
        feedCharacter(static_cast<unsigned char>(character));
}

static void perform(const Step &step)
{
    // Used by PRESS and TYPE alone; for the other kinds `a` may be no device at all, and the
    // result is ignored.
    const Key *key =
        step.kind == Step::TYPE ? keyOfCharacter(static_cast<char>(step.a)) : keyOfDevice(step.a);
    const bool shift = isDown(LEFTSHIFTKEY) || isDown(RIGHTSHIFTKEY);
    switch (step.kind) {
    case Step::POINTER:
        return feedPointer(step.a, step.b);
    case Step::PRESS:
        // A press gives the character that the present shift state selects, but a device without a
        // key gives a button and no character.
        return key ? pressKey(*key, shift ? key->shifted : key->plain) : feedButton(step.a, /*down=*/true);
    case Step::RELEASE:
        return feedButton(step.a, /*down=*/false);
    case Step::TYPE:
        if (!key)
            return feedCharacter(static_cast<unsigned char>(step.a));
        pressKey(*key, static_cast<char>(step.a));
        return feedButton(key->device, /*down=*/false);
    case Step::POST:
        return postEntry(step.a, step.b);
    // These act elsewhere: prepareNextStep turns POLLS into heldBack, and takeStep reads the count
    // of AT_ONCE.
    case Step::POLLS:
    case Step::AT_ONCE:
        return;
    }
}

static bool personIsThere()
{
    // Tests the function first, since calling an empty std::function throws.
    return script.person.isThere && script.person.isThere();
}

bool takeStep()
{
    // The person acts only after the earlier steps are used up, and so can react to their effects.
    if (script.steps.empty() && personIsThere()) {
        const std::vector<Step> steps = script.person.act();
        script.steps.assign(steps.begin(), steps.end());
        prepareNextStep();
    }
    if (script.steps.empty())
        return false;
    const auto takeNext = [] {
        const Step step = script.steps.front();
        script.steps.pop_front();
        perform(step);
        return step;
    };
    // After a single step the reports are handled at once. atOnce(3) instead performs the next
    // three steps with no handleReports between them, or fewer if the queue ends first.
    if (const Step step = takeNext(); step.kind != Step::AT_ONCE)
        handleReports();
    else
        for (int i = 0; i < step.a && !script.steps.empty(); ++i)
            takeNext();
    prepareNextStep();
    return true;
}

bool scripted()
{
    // Stays true after the last step, until resetScript.
    return script.played;
}

bool scriptOver()
{
    return script.steps.empty() && !personIsThere();
}

void questionAsked()
{
    // With heldBack at 3, the third question takes the step; at 0, questions of this kind take
    // none.
    if (script.heldBack && !--script.heldBack)
        takeStep();
}

void downAsked()
{
    // Reading the pointer and then asking for a button looks like a loop that follows the mouse,
    // so the step comes at once. Without a pointer reading it comes at the 16th question.
    if (!script.heldBack && (script.pointerRead || ++script.downQuestions >= 16))
        takeStep();
}

void pointerAsked()
{
    script.pointerRead = true;
}

void emptyAnswered()
{
    // Empty answers count only while a mouse button is down; the second one takes the step.
    if (!script.heldBack && anyMouseButton() && ++script.emptyAnswers >= 2)
        takeStep();
}

void resetScript()
{
    script = Script();
}

// ---- Other helpers of tests ----

std::vector<std::string> record(const std::function<void()> &work)
{
    Thread &own = thread();
    std::vector<std::string> calls;
    // Keeps the outer log, so that recordings can be nested; the inner one gets the calls
    // meanwhile.
    std::vector<std::string> *before = std::exchange(own.log, &calls);
    own.watched = true;
    // A destructor restores the log even if the work throws. Watching goes on if an outer log or
    // an object being recorded still needs it.
    struct Restore {
        Thread &own;
        std::vector<std::string> *before;
        ~Restore()
        {
            own.log = before;
            own.watched = own.log || own.object;
        }
    } restore{own, before};
    work();
    // Runs while the log is still in place, so that calls made here are recorded too.
    catchUp();
    return calls;
}

void resetAll()
{
    // Must come before the lock, which public functions take themselves.
    gexit();
    const auto lock = lockScreen();
    thread() = Thread();
    screen() = Screen();
    resetScript();
    resetInput();
}

void leaveUnpainted()
{
    const auto lock = lockScreen();
    screen().isPainted = false;
}

Image displayed()
{
    const auto lock = lockScreen();
    // Triangles may still wait in a window, and composing reads just the stored pixels.
    for (auto &[number, window] : screen().windows)
        drawWaiting(*window);
    const int detail = screen().detail;
    Image image;
    image.width = screen().width * detail;
    image.height = screen().height * detail;
    image.pixels.resize(static_cast<size_t>(image.width) * image.height);
    // With a detail of 2, image row 5 is display row 1 of screen row 2.
    for (int y = 0; y < image.height; y++)
        composeScreen(y / detail, image.pixels.data() + static_cast<size_t>(y) * image.width,
                      {detail, y % detail});
    return image;
}

static uint32_t checksum(uint32_t sum, const uint32_t *pixels, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        sum = (sum ^ pixels[i]) * 16777619u;
    return sum;
}

uint32_t checksum(const Image &image)
{
    // Starting from the width gives the same pixels another sum if they are arranged in rows of
    // another length.
    return checksum(uint32_t(image.width), image.pixels.data(), image.pixels.size());
}

// Both corners belong to the part, which is cut to the screen; if nothing is left, the sum is 0.
// It reads screen pixels, even where the display has finer ones.
uint32_t checksumOfPart(int x1, int y1, int x2, int y2)
{
    for (auto &[number, window] : screen().windows)
        drawWaiting(*window);
    std::vector<uint32_t> row(size_t(screen().width));
    x1 = std::max(x1, 0);
    x2 = std::min(x2, screen().width - 1);
    uint32_t sum = 0;
    for (int y = std::max(y1, 0); x1 <= x2 && y <= std::min(y2, screen().height - 1); ++y) {
        composeScreen(y, row.data());
        sum = checksum(sum, row.data() + x1, size_t(x2 - x1 + 1));
    }
    return sum;
}

} // namespace gl
