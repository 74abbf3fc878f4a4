/*
 * Holds what a tool does unless its class overrides it, the list of its inputs, and a stack of
 * running work that all tools in the process share. The host connects a source to a leg that was
 * created before, and getChildImage() calls that source for the wanted time. Progress calls act on
 * the top of the stack, so each push needs its pop, in the order of nesting.
 */
#include "platform/hostkit/tool.h"

DK_Tool::~DK_Tool() = default;

void DK_Tool::copy(const DK_Tool *) {}

void DK_Tool::init() {}

int DK_Tool::willChange(float, float)
{
    return 1;
}

int DK_Tool::isAttachable() const
{
    return 1;
}

int DK_Tool::isPackageable() const
{
    return 1;
}

DK_IRect2 DK_Tool::defaultRect(float)
{
    return {{0, 0}, kit.camera};
}

void DK_Tool::write(FILE *) {}

void DK_Tool::read(FILE *) {}

void DK_Tool::getFrameRange(int &start, int &end) const
{
    start = kit.frameStart;
    end = kit.frameEnd;
}

int DK_Tool::getFrameStep() const
{
    return 1;
}

int DK_Tool::set(const char *, const char *)
{
    return 0;
}

std::string DK_Tool::whyUseless(const char *) const
{
    return "";
}

int DK_Tool::open()
{
    return 1;
}

std::string DK_Tool::depthsFile() const
{
    return "";
}

std::vector<std::string> DK_Tool::inputNames() const
{
    return {};
}

void DK_Tool::followContent() {}

std::vector<std::string> DK_Tool::picturesInUse() const
{
    return {};
}

std::string DK_Tool::chosen()
{
    return "";
}

// The source stays empty, so the leg counts as unconnected until connect() gives it one.
void DK_Tool::createLeg(const char *name, DK_LegColour colour, int, int)
{
    legs.push_back({name, colour, {}});
}

void DK_Tool::deleteAllLegs()
{
    legs.clear();
}

// A number without a leg is ignored: with two legs, 2 changes nothing. An empty source makes
// isConnected() return 0 again.
void DK_Tool::connect(unsigned leg, Source source)
{
    if (leg < legs.size())
        legs[leg].source = std::move(source);
}

int DK_Tool::isConnected(unsigned leg) const
{
    return leg < legs.size() && legs[leg].source;
}

DK_Image DK_Tool::getChildImage(float time, unsigned leg) const
{
    return isConnected(leg) ? legs[leg].source(time) : DK_Image();
}

static std::vector<DK_Tool::Progress> work;
void (*DK_Tool::progressShown)(float done);
bool (*DK_Tool::isUnwanted)();

void DK_Tool::pushProgress(const char *text)
{
    work.push_back({text, 0});
}

// The host is told even if no work is on the stack.
void DK_Tool::updateProgress(float done)
{
    if (!work.empty())
        work.back().done = done;
    if (progressShown)
        progressShown(done);
}

void DK_Tool::popProgress()
{
    if (!work.empty())
        work.pop_back();
}

const std::vector<DK_Tool::Progress> &DK_Tool::progress()
{
    return work;
}
